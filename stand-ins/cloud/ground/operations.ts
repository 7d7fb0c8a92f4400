import { Refusal } from '../../common/refusal.ts'
import type { ApiRequest, Reply } from './route.ts'
import { digestOf } from './secrets.ts'
import { type Db, table } from './store.ts'

const operations = table<{ id: string; content: string; reply: Reply }>('operation')

/**
 * Carries a write out once under its operation id. A repeat gets the first reply and changes nothing, so that
 * a request which comes late cannot undo a correction.
 */
export function once(
  db: Db,
  scope: string,
  operationId: string,
  request: ApiRequest,
  work: () => Reply,
): Reply {
  const id = JSON.stringify([scope, operationId])
  const content = digestOf(JSON.stringify([request.method, request.path, request.body]))
  const earlier = db(operations).get(id)
  if (!earlier) return db(operations).put({ id, content, reply: work() }).reply
  if (earlier.content !== content) throw new Refusal(409, 'OPERATION_CONFLICT', '这个提交编号已用于其他内容')
  return { ...earlier.reply, replayed: true }
}
