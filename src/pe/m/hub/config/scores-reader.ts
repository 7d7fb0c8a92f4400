/*
 * Fetches one page of scores and hands it over only while the teacher, pairing and destination it
 * was asked for still hold. The query is checked before the owner is looked up, and the owner
 * before the scores are requested. Both of those waits are followed by the same check against what
 * was noted at the start.
 */
import { confirmTeacher } from '../account/confirm-teacher.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { ScoresPage, ScoresQuery } from '../mhub-api.ts'

const QUERY = ['domain', 'classId', 'batchId', 'project', 'cursor', 'revision', 'limit'] as const
const DOMAINS: readonly unknown[] = ['fitness', 'final', 'entrance']
const MOST_ROWS = 200

type Deps = Pick<
  HubServices,
  'surroundings' | 'epochs' | 'scope' | 'account' | 'pairs' | 'trust' | 'transport' | 'connection'
>

/** One page of the scores that the computer has stored for a class. */
export async function readScores(hub: Deps, query: ScoresQuery): Promise<ScoresPage> {
  const operation = await confirmTeacher(hub)
  if (hub.scope.restrictedRole()) throw new HubError('请先切换到教师身份')
  const destination = hub.connection.destination()
  if (!hub.pairs.token() || destination === 'local') throw new HubError('连接教学电脑后即可查看已有成绩')
  if (!DOMAINS.includes(query.domain) || typeof query.classId !== 'string' || !query.classId.trim()) {
    throw new HubError('请先选择已同步的班级')
  }

  const { scope } = operation
  // Settles the account first, so that a change still under way is counted, then compares with the
  // operation and destination captured above.
  const requireSame = async () => {
    await hub.account.settled()
    if (hub.epochs.holds(operation) && hub.connection.destination() === destination) return
    throw new HubError('账号、学校或电脑连接已变化，请重新读取成绩')
  }
  const inApp = hub.surroundings.insideApp()
  const owner = await hub.trust.trustedOwner(inApp ? hub.pairs.computer() : null, scope, !inApp)
  await requireSame()
  const headers = hub.transport.authHeaders(owner.ticket ? { 'X-PE-Owner-Ticket': owner.ticket } : {})
  const reply = (await hub.transport.fetchJSON(`/__pe/hub/scores?${queryText(query)}`, {
    headers,
  })) as Partial<ScoresPage> | null
  // The fetch was another wait: without this second check, a page asked for one teacher could be
  // shown to the next.
  await requireSame()
  // A page of 200 rows passes and one of 201 is refused whole, not cut.
  if (reply?.ok !== true || !Array.isArray(reply.rows) || reply.rows.length > MOST_ROWS) {
    const code = reply?.['code']
    throw new HubError('电脑成绩暂时无法读取，请稍后重试', typeof code === 'string' ? { code } : {})
  }
  hub.pairs.verifyOwner(reply, scope)
  return reply as ScoresPage
}

function queryText(query: ScoresQuery): string {
  // Absent values turn into '' and are left out, but 0 stays: { domain: 'final', classId: 'a 1',
  // limit: 0 } gives domain=final&classId=a+1&limit=0.
  const given = QUERY.map((name) => [name, String(query[name] ?? '')] as [string, string])
  return new URLSearchParams(given.filter(([, value]) => value !== '')).toString()
}
