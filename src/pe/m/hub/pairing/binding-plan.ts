import { DRAFT_PREFIX } from '../draft-prefix.ts'
import { HubError } from '../hub-error.ts'
import { sameComputer } from '../link/proof/computer-identity.ts'
import { isProven, RECEIPT_STATES } from '../outbox/receipts/rules.ts'
import { RECEIPT_PREFIX } from '../outbox/receipts/store.ts'
import type { BusinessReceipt, ComputerIdentity, StorageWitness } from '../records.ts'
import {
  type EarlierRecord,
  earlierRecords,
  ownValues,
  type StoredValue,
  type Texts,
} from './earlier-work.ts'

export type Recovery =
  { state: 'current' } | { state: 'retained'; destination: string } | { state: 'isolated'; message: string }

export interface PlanInput {
  texts: Texts
  scope: string
  identity: ComputerIdentity
  /** The key that a fresh pairing with this computer would file its records under. */
  ownTarget: string
  witness: StorageWitness | null
  /** The computer paired before is the same device, proven live: its key and whether its token is the new one. */
  previous: { target: string; sameToken: boolean } | undefined
}

/** Which earlier work goes on under the new pairing, and what must still be proven before it may. */
export interface BindingPlan {
  inherited: string
  recovery: Recovery
  records: EarlierRecord[]
  /** Receipts whose records have left the phone. */
  receipts: BusinessReceipt[]
}

/** Decides under which one key the new pairing files its records; refuses whatever is not plain. */
export function planBinding(input: PlanInput): BindingPlan {
  const { texts, scope, identity, ownTarget, witness, previous } = input
  const stored = ownValues(texts, scope)
  const earlier = earlierRecords(texts, { scope, identity })
  const known = witness?.logicalDestination ?? previous?.target
  let targets = new Set([...(known ? [known] : []), ...earlier.map(({ item }) => item.destination)])
  targets.delete(ownTarget)

  let recovery: Recovery | undefined
  const goesOn = !witness && previous?.target === ownTarget && previous.sameToken
  if (goesOn && targets.size > 0 && hasWorkHere(input, stored)) {
    targets = new Set([ownTarget])
    recovery = isolated(
      '已核对并保留当前电脑资料；其它历史目标的原件仍保留在原处，请人工核对，本次没有恢复或重发',
    )
  }
  if (targets.size > 1) throw new HubError('找到多个原电脑存储目标，请人工核对；所有原件仍保留')
  const [only] = targets
  const inherited = only ?? witness?.logicalDestination ?? ownTarget
  if (!only && !witness) {
    recovery = hasWorkElsewhere(input, stored)
      ? isolated('已连接电脑；其它配对的旧资料缺少可核验来源，仍保留在原处，请人工核对')
      : { state: 'current' }
  }

  requireFreeTarget(input, stored, inherited)
  const records = withoutTwins(earlier.filter(({ item }) => item.destination === inherited))
  const collected = new Set(records.map(({ item }) => item.qid))
  return {
    inherited,
    recovery: recovery ?? { state: 'retained', destination: inherited },
    records,
    receipts: standaloneReceipts(stored, inherited, collected),
  }
}

function isolated(message: string): Recovery {
  return { state: 'isolated', message }
}

function formScopeOf({ scope, ownTarget }: PlanInput): string {
  return JSON.stringify([scope, ownTarget])
}

function hasWorkHere(input: PlanInput, stored: readonly StoredValue[]): boolean {
  const formScope = `:${formScopeOf(input)}:`
  const drafts = [...input.texts.keys()].some(
    (key) => key.startsWith(DRAFT_PREFIX) && key.includes(formScope),
  )
  return drafts || stored.some(({ value }) => value.destination === input.ownTarget)
}

function hasWorkElsewhere(input: PlanInput, stored: readonly StoredValue[]): boolean {
  const scopeText = JSON.stringify(input.scope)
  // What was begun without a computer belongs to no other pairing.
  const known = [input.ownTarget, 'local'].map((target) => JSON.stringify([input.scope, target]))
  const drafts = [...input.texts.keys()].some(
    (key) =>
      key.startsWith(DRAFT_PREFIX) && key.includes(scopeText) && !known.some((scope) => key.includes(scope)),
  )
  return drafts || stored.some(({ value }) => ![input.ownTarget, 'local'].includes(value.destination))
}

function requireFreeTarget(input: PlanInput, stored: readonly StoredValue[], inherited: string): void {
  const { texts, identity, ownTarget } = input
  const taken =
    inherited !== ownTarget &&
    ([...texts.keys()].some((key) => key.includes(formScopeOf(input))) ||
      stored.some(({ value }) => value.destination === ownTarget))
  if (taken) throw new HubError('新配对目标已有资料，存在冲突，请先人工核对；原件仍保留')
  const foreign = stored.some(
    ({ value }) =>
      'data' in value && value.destination === inherited && !sameComputer(identity, value.computerIdentity),
  )
  if (foreign) throw new HubError('原目标队列设备身份不一致，请人工核对')
}

/** A points batch may stand both in the outbox and in its journal; then both must say the same. */
function withoutTwins(records: readonly EarlierRecord[]): EarlierRecord[] {
  const byQid = new Map<string, EarlierRecord>()
  const content = ({ item: { type, data, at } }: EarlierRecord) => JSON.stringify([type, data, at])
  for (const record of records) {
    const first = byQid.get(record.item.qid)
    if (!first) byQid.set(record.item.qid, record)
    else if (content(first) !== content(record)) throw new HubError('原积分批次与队列内容冲突，原件仍保留')
  }
  return [...byQid.values()]
}

function standaloneReceipts(
  stored: readonly StoredValue[],
  inherited: string,
  collected: ReadonlySet<string>,
): BusinessReceipt[] {
  return stored.flatMap(({ key, value }) => {
    if (!key.startsWith(RECEIPT_PREFIX)) return []
    const receipt = value as BusinessReceipt
    if (receipt.destination !== inherited || collected.has(receipt.qid) || wentElsewhere(receipt)) return []
    const whole =
      key === RECEIPT_PREFIX + receipt.qid &&
      Boolean(receipt.type) &&
      RECEIPT_STATES.includes(receipt.state) &&
      (receipt.state !== 'committed' || isProven(receipt))
    if (!whole) throw new HubError('原独立回执无法核验，请人工核对；原件仍保留')
    return [receipt]
  })
}

/** Confirmed by another computer, which took the record over: this one knows nothing of it. */
export function wentElsewhere({ localTransfer, reviewedDestination, destination }: BusinessReceipt): boolean {
  return localTransfer === true && reviewedDestination !== undefined && reviewedDestination !== destination
}
