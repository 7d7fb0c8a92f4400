import type { TestApp } from '../../kit/env/test-env.ts'
import { type Fields, fieldsOf, listOf } from '../../kit/plain-data.ts'
import { isSameContent, type ScoreItem } from '../records/score-attempts.ts'

export interface HeardCall {
  /** Such as `GET /teams`, without the query. */
  name: string
  query: URLSearchParams
  headers: Record<string, string>
  body: Fields
}

/** An envelope, which is a success unless it says otherwise, or a whole response. */
export type Answer = (call: HeardCall) => Fields | Response

/** As much of the cloud as a link and a score need. A test adds what else it calls to `routes`. */
export interface SmallCloud {
  readonly routes: Record<string, Answer>
  readonly heard: HeardCall[]
  /** The booked scores. */
  readonly records: unknown[]
  count(name: string): number
  /** All tokens so far get a 401. */
  endSessions(): void
  fetch(address: string, init: RequestInit): Response
}

export const refusal = (status: number, body: Fields = {}) =>
  Response.json({ success: false, ...body }, { status })

const EXCHANGE = 'POST /app-account/h5-exchange'

/** Tickets are exchanged for whoever the app has signed in. */
export function smallCloud(app: TestApp): SmallCloud {
  const live = new Set<string>()
  const receipts = new Map<string | undefined, Fields>()
  let sessions = 0

  const once =
    (book: (body: Fields) => Fields | Response): Answer =>
    ({ headers, body }) => {
      const operationId = headers['X-Operation-Id']
      const answer = receipts.get(operationId) ?? book(body)
      if (!(answer instanceof Response)) receipts.set(operationId, answer)
      return answer
    }

  const cloud: SmallCloud = {
    heard: [],
    records: [],
    routes: {
      [EXCHANGE]() {
        const { role, accountId: id, workspaceId: schoolId } = app.snapshot.account ?? {}
        const sessionToken = `token-${++sessions}`
        live.add(`Bearer ${sessionToken}`)
        return {
          data: {
            role,
            sessionToken,
            schoolId,
            [role === 'parent' ? 'parent' : 'user']: { id, name: '王老师' },
          },
        }
      },
      'GET /schools/mine': ({ headers }) => ({
        data: [{ schoolId: headers['X-School-Id'], name: '青禾小学', role: 'owner' }],
      }),
      'POST /records': once((body) => ({ id: cloud.records.push(body) })),
      'POST /records/batch': once(({ items }) => {
        const booked = bookBatch(cloud.records, listOf(items) as ScoreItem[])
        if (!booked) return refusal(409, { code: 'RECORD_CONFLICT', message: '云端这条成绩已是其他内容' })
        cloud.records.splice(0, Infinity, ...booked.records)
        return booked.counts
      }),
    },
    count: (name) => cloud.heard.filter((call) => call.name === name).length,
    endSessions: () => live.clear(),
    fetch(address, init) {
      const { pathname, searchParams } = new URL(address)
      const call: HeardCall = {
        name: `${init.method} ${pathname.slice('/api'.length)}`,
        query: searchParams,
        headers: init.headers as Record<string, string>,
        body: typeof init.body === 'string' ? JSON.parse(init.body) : {},
      }
      cloud.heard.push(call)
      const bearer = call.headers['Authorization']
      if (bearer?.startsWith('Bearer token-') && !live.has(bearer))
        return refusal(401, { message: '登录已过期' })
      const answer = cloud.routes[call.name]?.(call) ?? refusal(404)
      return answer instanceof Response ? answer : Response.json({ success: true, ...answer })
    },
  }
  return cloud
}

/** A row that is known by its id changes only when the page knows what is booked; otherwise nothing is. */
function bookBatch(
  before: readonly unknown[],
  items: readonly ScoreItem[],
): { records: unknown[]; counts: Fields } | undefined {
  const records = [...before]
  const counts = { count: 0, skipped: 0, updated: 0 }
  for (const item of items) {
    const at = records.findIndex((known) => fieldsOf(known)['clientRecordId'] === item.clientRecordId)
    const known = records[at] as ScoreItem | undefined
    if (!item.clientRecordId || !known) {
      records.push(item)
      counts.count++
    } else if (isSameContent(known, item)) counts.skipped++
    else if (item.previousContent && isSameContent(known, item.previousContent)) {
      records[at] = item
      counts.updated++
    } else return undefined
  }
  return { records, counts }
}
