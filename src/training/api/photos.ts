/*
 * Sends group and face photos straight through `sendRequest`, while deleting and reading go
 * through the API client. An upload first fixes the token, teacher and school it belongs to, then
 * compresses, sends and reads the reply, checking again after the slow steps that this scope still
 * holds. Refusals, unreadable replies and missing replies from the upload request all surface as
 * `UploadError`, with a message for the teacher and often a code for callers.
 */
import { type Fields, fieldsOf, isMap, parseJson } from '../../kit/plain-data.ts'
import type { HalfDay } from '../../kit/time/cloud-days.ts'
import type { Device } from '../runtime/device/device.ts'
import type { ClientDeps, TrainingApiClient } from './client.ts'
import type { ApiEnvelope } from './envelope.ts'
import { filledText } from './errors.ts'
import { apiPath } from './paths.ts'
import { type CloudReply, sendRequest } from './transport.ts'

/** `message` is for the teacher; `code` is the service's own or the cloud's, such as `PHOTO_ALREADY_SAVED`. */
export class UploadError extends Error {
  override readonly name = 'UploadError'
  readonly code: string | undefined

  constructor(message: string, code?: string) {
    super(message)
    this.code = code
  }
}

export interface GroupPhotoReceipt {
  photoUrl?: string
  /** Whom the cloud has checked in, of the whole school. */
  recognized?: { athleteId: string }[]
  /** The photo is saved all the same. */
  recognitionError?: string | null
}

/** The teacher's own photo of each half day, and all of today's, those of linked accounts too. */
export interface TodayPhotos extends Partial<Record<HalfDay, string | null>> {
  photos?: { session: HalfDay; photoUrl: string }[]
}

/** Group photos and faces. An upload fails when teacher or school change on its way, even if the cloud kept it. */
export interface AttendancePhotoService {
  uploadAttendancePhoto(
    picture: Blob,
    schoolId: string,
    fields: { session: HalfDay; cutoff: string },
  ): Promise<GroupPhotoReceipt>
  /** Gives the address of the new picture. */
  uploadFacePhoto(picture: Blob, athleteId: string, schoolId: string): Promise<string>
  deleteFacePhoto(athleteId: string): Promise<void>
  getTodayPhotos(): Promise<TodayPhotos>
}

interface Deps extends Omit<ClientDeps, 'onUnauthorized'> {
  client: TrainingApiClient
}

/**
 * The path carries `/api` itself, because an upload joins it to the bare origin. Everything but
 * the path goes to the compressor as its recipe.
 */
const GROUP_PHOTO = { path: '/api/photos/attendance', quality: 82, width: 1280 }
const FACE_PHOTO = { path: '/api/photos/face', quality: 75, width: 800 }
/**
 * Six times the 10 seconds that `sendRequest` allows by default; it covers sending the picture and
 * receiving the whole reply.
 */
const WAIT_MS = 60_000

export function createPhotoService(
  { env, identity, desktop, client }: Deps,
  device: Pick<Device, 'compressPicture'>,
): AttendancePhotoService {
  // Takes the token, teacher and watch together before anything is awaited, so the headers and the
  // later checks speak of the same account.
  function uploaderFor(schoolId: string) {
    const token = identity.tokenStorage.getStorageSync('authToken')
    const teacher = identity.linkedTeacher()
    const sameTeacher = identity.watch()
    // Without a linked teacher the school is undefined and equals no `schoolId`, so the upload is
    // refused.
    const current = () => teacher?.schoolId === schoolId && sameTeacher()
    const check = () => {
      if (!current()) throw new UploadError('账号或学校已变化，请重新选择照片', 'UPLOAD_SCOPE_CHANGED')
    }
    return {
      headers: { Authorization: `Bearer ${token}`, 'X-School-Id': schoolId },
      check,
      // The host is asked only when there is one. It also receives `current`, the same condition
      // that `check` tests.
      async checkWithHost() {
        check()
        const host = desktop.desktopTrainingHost()
        if (host && teacher)
          await desktop.assertDesktopTrainingAccount(host, teacher.userId, schoolId, current)
      },
    }
  }

  async function upload(
    { path, ...recipe }: typeof GROUP_PHOTO,
    picture: Blob,
    schoolId: string,
    fields: Record<string, string>,
  ): Promise<Fields> {
    const { headers, check, checkWithHost } = uploaderFor(schoolId)
    // Refuses a wrong school before any work is spent on the picture.
    check()
    // A failed compression is no reason to fail the upload: the original picture is sent instead.
    const smaller = await device.compressPicture(picture, recipe).catch(() => undefined)
    const body = new FormData()
    body.append('file', smaller ?? picture, 'photo.jpg')
    for (const [name, value] of Object.entries(fields)) body.append(name, value)

    // Compression takes time, so the scope is tested again right before the picture leaves.
    await checkWithHost()
    const origin = client.uploadBaseUrl()
    if (!origin) throw new UploadError('照片服务暂不可用，请稍后重试')
    // The headers name no content type, since fetch sets it for a form together with the boundary
    // that separates its parts.
    const request = { method: 'POST', address: origin + path, headers, body, waitMs: WAIT_MS } as const
    // Only a missing reply lands here. A status such as 409 still counts as a reply and is judged
    // by `dataOf`.
    const reply = await sendRequest(env, request).catch((error: unknown) => {
      throw transferError(error)
    })
    // Comes before the reply is read, so a changed account is reported as such, even where the
    // cloud answered 401 or saved the photo.
    check()
    const data = dataOf(reply)
    await checkWithHost()
    return data
  }

  return {
    uploadAttendancePhoto: (picture, schoolId, fields) => upload(GROUP_PHOTO, picture, schoolId, fields),
    async uploadFacePhoto(picture, athleteId, schoolId) {
      // The upload only proves that the reply holds a map of data. The address counts only if the
      // cloud names the same athlete, compared strictly, so an id sent back as a number does not
      // match.
      const told = await upload(FACE_PHOTO, picture, schoolId, { athleteId })
      const address = filledText(told['facePhotoUrl'])
      if (address && told['athleteId'] === athleteId) return address
      throw new UploadError('底片注册结果不完整，请刷新名单核对')
    },
    async deleteFacePhoto(athleteId) {
      const { success } = await client.delete(apiPath`/photos/face/${athleteId}`)
      if (success !== true) throw new UploadError('底片删除未完成，请重试')
    },
    async getTodayPhotos() {
      const { success, data } = await client.get<ApiEnvelope<TodayPhotos>>('/photos/today')
      if (success !== true || !data) throw new UploadError('照片信息读取失败')
      return data
    },
  }
}

/**
 * The 401 is handled before parsing because its body may be plain text, such as "Unauthorized".
 * After that, a 2xx status, `success` being true and a map of data are all needed. A 409 with the
 * code `PHOTO_ALREADY_SAVED` keeps that code and its message for the caller.
 */
function dataOf({ ok, status, text }: CloudReply): Fields {
  if (status === 401) throw new UploadError('登录已过期，请返回账号页重新登录', 'UPLOAD_UNAUTHORIZED')
  const body = parseJson(text)
  if (body === undefined) throw new UploadError('上传结果未能读取，请刷新核对')
  const { success, data, message, code } = fieldsOf(body)
  if (ok && success === true && isMap(data)) return data
  throw new UploadError(filledText(message) ?? '上传未完成，请刷新核对', filledText(code))
}

/**
 * A timeout gets its own code because the cloud may have saved the photo although no reply came in
 * time.
 */
function transferError(error: unknown): UploadError {
  const { kind, errMsg } = fieldsOf(error)
  return kind === 'timeout'
    ? new UploadError('上传超时，请刷新核对照片是否已保存', 'UPLOAD_TIMEOUT')
    : new UploadError(transferText(filledText(errMsg) ?? ''), 'UPLOAD_FAILED')
}

/**
 * The order matters: the two known setup failures are matched first, since their text may itself
 * contain Chinese and would otherwise be shown as it came.
 */
function transferText(said: string): string {
  if (said.includes('-606001')) {
    return '上传失败：云托管公网访问未开启，或域名未加入小程序 uploadFile 合法域名（-606001）'
  }
  if (/url not in domain list|不在以下 request/.test(said))
    return '上传域名未在小程序后台「服务器域名」白名单中'
  // A browser's own "Failed to fetch" tells the teacher nothing.
  return /[\u4e00-\u9fff]/.test(said) ? said : '上传失败，请检查网络后重试'
}
