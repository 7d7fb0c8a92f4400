/*
 * Sends a new display name straight over the transport and not through `apiFetch`, which would
 * clear the session on a 401. Whatever breaks on the way, from having no transport to a body that
 * is no JSON, ends as a `NETWORK_ERROR` refusal.
 */
import { dataOf, failure, failureOf } from './envelope.ts'
import { type Refused, refused } from './password-sign-in.ts'
import type { TeacherSession } from './sessions.ts'
import { chooseTransport } from './transport.ts'
import type { CloudWorld } from './world.ts'

export type RenameResult = { ok: true; name: string } | Refused

/** Changes the teacher's display name. Never rejects, and leaves the session alone whatever the cloud says. */
export async function renameProfile(
  world: CloudWorld,
  session: TeacherSession | null,
  wish: unknown,
): Promise<RenameResult> {
  if (!session) return refused(failure('AUTH_REQUIRED', '登录已失效，请重新登录'))
  try {
    const reply = await chooseTransport(world)({
      path: '/auth/password/name',
      method: 'POST',
      headers: { Authorization: `Bearer ${session.token}` },
      body: { name: String(wish ?? '') },
    })
    const body = reply.body()
    const { name } = dataOf(body)
    // The name given back is the one in the cloud's reply, which may differ from the wish.
    if (body.success === true && typeof name === 'string') return { ok: true, name }
    return refused(failureOf(body, 'RENAME_FAILED', '显示名称修改失败，请稍后重试'))
  } catch {
    return refused(failure('NETWORK_ERROR', '网络暂不可用，请稍后重试'))
  }
}
