import { sha256Hex } from '../../../kit/bytes/text-digest.ts'
import { hasExactly } from '../../../kit/plain-data.ts'
import { canonicalText } from '../../../kit/text/canonical-text.ts'
import { SYNC_CHANGE_ITEMS, UNITS } from '../../fitness/items.ts'
import { PACKAGE_KEY } from '../../fitness/rules/rules.ts'

export interface NativeTaskRef {
  classSessionId: string
  ruleRef: string
  /** The digest of the task's roster. */
  rosterHash: string
}

export interface QueueOwner {
  accountId: string
  workspaceId: string
  /** The computer whose tasks these are, and to which the results go. */
  sourceDeviceId: string
  /** The phone that registers them. */
  targetDeviceId: string
}

/** The items of every context, in their fixed order. */
export const REGISTRATION_ITEMS = SYNC_CHANGE_ITEMS.map((item) => ({
  wireItem: item,
  businessItem: item,
  unit: UNITS[item],
  valueType: 'number',
}))

export const CONTEXT_PAGE_BYTES = 32_768

/** Any doubt about the structure refuses the whole snapshot. */
export function demand(
  holds: unknown,
  message = '本机登记资料无法核对，请保留原记录并重新读取',
): asserts holds {
  if (!holds) throw new Error(message)
}

const matching =
  (form: RegExp) =>
  (value: unknown): value is string =>
    typeof value === 'string' && form.test(value)

export const isUuid = matching(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/)
export const isDigest = matching(/^[\da-f]{64}$/)
export const isText = matching(/./s)
const isRuleRef = matching(PACKAGE_KEY)

export const digestOf = (value: unknown): string => sha256Hex(canonicalText(value))

export const byteLengthOf = (value: unknown): number => new TextEncoder().encode(canonicalText(value)).length

export function readTaskRef(task: unknown): NativeTaskRef {
  demand(hasExactly(task, ['classSessionId', 'ruleRef', 'rosterHash']))
  const { classSessionId, ruleRef, rosterHash } = task
  demand(isUuid(classSessionId) && isRuleRef(ruleRef) && isDigest(rosterHash))
  return { classSessionId, ruleRef, rosterHash }
}

/** What names a task everywhere in a snapshot. */
export const taskKey = (task: unknown): string => canonicalText(readTaskRef(task))
