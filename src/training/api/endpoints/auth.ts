/*
 * Signs a teacher in, updates the profile and uploads the profile picture. The first two go
 * through the client; the upload sends multipart data past it, so it adds the token, the longer
 * wait and the desktop account checks itself.
 */
import { fieldsOf, parseJson } from '../../../kit/plain-data.ts'
import type { SchoolEntry, TrainingUser } from '../../identity/people.ts'
import type { ClientDeps, TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { filledText } from '../errors.ts'
import { type CloudReply, sendRequest } from '../transport.ts'

export interface SignIn {
  token: string
  user: TrainingUser
  schools: SchoolEntry[]
}

const UPLOAD_WAIT_MS = 60_000

export function createAuthApi(
  client: TrainingApiClient,
  { env, identity, desktop }: Omit<ClientDeps, 'onUnauthorized'>,
) {
  /** Gives the address of the new picture. */
  async function uploadAvatar(picture: Blob): Promise<string> {
    const origin = client.uploadBaseUrl()
    if (!origin) throw new Error('未配置头像上传地址')
    const token = identity.tokenStorage.getStorageSync('authToken')
    if (!token) throw new Error('请先登录后再上传头像')
    const { userId = '', schoolId = '' } = identity.storedTeacher() ?? {}
    // Token, ids, watch and host are all taken before the first wait, so they describe one and the
    // same identity.
    const current = identity.watch()
    const host = desktop.desktopTrainingHost()
    const body = new FormData()
    body.append('file', picture)

    if (host) await desktop.assertDesktopTrainingAccount(host, userId, schoolId, current)
    // No content type is given, because a multipart one needs the boundary that is generated with
    // the body.
    const reply = await sendRequest(env, {
      method: 'POST',
      address: `${origin}/api/auth/avatar`,
      headers: { Authorization: `Bearer ${token}` },
      body,
      waitMs: UPLOAD_WAIT_MS,
    }).catch(() => undefined)
    // Any failure to get a reply ends here. A refusal is still a reply and is judged by
    // `avatarUrlOf`.
    if (!reply) throw new Error('头像上传未完成，请检查网络后重试')
    // Asked again, as the desktop's account may have changed during the upload.
    if (host) await desktop.assertDesktopTrainingAccount(host, userId, schoolId, current)
    return avatarUrlOf(reply)
  }

  return {
    wxLogin: (payload: { code: string; name?: string | undefined }) =>
      client.post<ApiEnvelope<SignIn>>('/auth/wx-login', payload),
    updateProfile: (patch: Partial<Omit<TrainingUser, 'id'>>) => client.put('/auth/profile', patch),
    uploadAvatar,
  }
}

/**
 * Unreadable JSON fails first, whatever the status. After that, a 2xx status, `success: true` and
 * a filled address are all required, and the cloud's own message is preferred for the error.
 */
function avatarUrlOf({ ok, text }: CloudReply): string {
  const body = parseJson(text)
  if (body === undefined) throw new Error('上传响应解析失败')
  const { success, data, message } = fieldsOf(body)
  const address = filledText(fieldsOf(data)['avatarUrl'])
  if (!ok || success !== true || !address) throw new Error(filledText(message) ?? '头像上传失败')
  return address
}
