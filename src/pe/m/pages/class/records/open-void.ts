import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf, parseJson } from '../../../../../kit/plain-data.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { ITEM_PREFIX } from '../../../hub/outbox/storage/outbox-store.ts'

/** The number of the request to strike this score that the outbox has and the computer has not refused. */
export function findOpenVoid(
  { local }: Pick<Env, 'local'>,
  { receipt }: Pick<MHub, 'receipt'>,
  target: string,
): string | undefined {
  const strikes = (qid: string) => {
    const { data } = fieldsOf(parseJson(local.get(ITEM_PREFIX + qid)))
    return fieldsOf(fieldsOf(data)['void_score'])['target_qid'] === target
  }
  return local
    .keys()
    .filter((key) => key.startsWith(ITEM_PREFIX))
    .map((key) => key.slice(ITEM_PREFIX.length))
    .find((qid) => strikes(qid) && receipt(qid)?.state !== 'failed')
}
