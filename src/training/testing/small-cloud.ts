import type { TestApp } from '../../kit/env/test-env.ts'
import { type Fields, listOf } from '../../kit/plain-data.ts'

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
    (book: (body: Fields) => Fields): Answer =>
    ({ headers, body }) => {
      const receipt = receipts.get(headers['X-Operation-Id']) ?? book(body)
      receipts.set(headers['X-Operation-Id'], receipt)
      return receipt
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
        cloud.records.push(...listOf(items))
        return { count: listOf(items).length }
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
