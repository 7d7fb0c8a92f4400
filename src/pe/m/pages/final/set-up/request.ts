import type { Env } from '../../../../../kit/env/env.ts'
import { PE_M_FINAL_CONFIG } from '../../../../final/published/config.ts'
import type { SetUpClass } from '../../../../final/set-up/eligibility.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { sameOwner } from '../../../hub/transfer/target.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { sameBinding } from '../../../recording/sending/same-binding.ts'
import { newLocalId } from '../workspace/store.ts'
import type { FinalConfigBinding } from './binding.ts'
import type { FinalConfigDraft, FinalConfigSubmission } from './draft.ts'
import { syncItems } from './form.ts'

/** One step of a request, under the binding that it began with. */
export interface Step {
  env: Pick<Env, 'random'>
  hub: MHub
  life: Pick<PageLife, 'binding' | 'wait'>
  handOver: HandOver
  binding: FinalConfigBinding
  place: Pick<SetUpClass, 'classId' | 'className' | 'students'>
  draft(): FinalConfigDraft
  /** Throws when it could not be stored. */
  save(change: Partial<FinalConfigDraft>): void
  /** Waits for the work and reads the binding again; under another one it throws with these words. */
  wait<T>(work: Promise<T>, changed: string): Promise<T>
}

/** How far a request has come: words for the teacher, or the computer's new exam. */
export type Progress = { text: string } | { batchId: string }

const TYPE = 'final_config'

const MOVED = '电脑配对已变化，请重新打开页面'
const CHECK_MOVED = '核对期间电脑配对已变化'

/** Makes the form into a request, and hands it to the outbox. */
export async function submitRequest(step: Step): Promise<void> {
  const { env, hub, handOver, binding, place, wait } = step
  await wait(hub.verifyNativeAccount(true), '原电脑配对已变化，请核对当前班级后重试')
  const destination = hub.draftScope()
  if (destination === 'local') throw new Error('请先连接电脑并使用电脑同步名单')
  const config = await wait(hub.getConfig(true, true), MOVED)
  if (hub.draftScope() !== destination) throw new Error(MOVED)

  const { owner } = binding
  const { form, sourceBatchId = newLocalId(env) } = step.draft()
  const wish = { name: form.name, date: form.date, items: syncItems(form), sourceBatchId }
  const payload = PE_M_FINAL_CONFIG.makePayload({ ...place, ...wish, config, owner, destination })
  const submission = {
    state: 'sending',
    qid: null,
    destination,
    owner,
    payload,
    number: handOver.number(),
  } as const
  step.save({ submission, sourceBatchId })
  await give(step, submission)
}

/** Follows a request until the computer lists its exam. Throws, in the teacher's words, what stands in the way. */
export async function checkRequest(step: Step, asked: FinalConfigSubmission): Promise<Progress> {
  const { hub, binding, wait } = step
  await wait(hub.verifyNativeAccount(true), CHECK_MOVED)
  if (!sameOwner(binding.owner, asked.owner)) throw new Error('教师账号或学校已变化，请切回原账号核对')
  const submission = await askAbout(step, asked.qid ? asked : await recover(step, asked))
  if (!submission?.qid) return { text: '电脑还没确认保存这个项目；请勿重复创建。' }

  const { qid, destination, payload } = submission
  const stored = hub.receipt(qid)
  const receipt = stored?.type === TYPE && stored.destination === destination ? stored : undefined
  if (receipt?.state === 'failed') {
    const reason = receipt.reason || '请在电脑核对'
    step.save({ submission: { ...submission, state: 'failed', reason } })
    throw new Error(`电脑保存失败：${reason}`)
  }
  if (receipt?.state !== 'committed') return { text: '项目已记下，电脑成绩册还没确认保存。' }

  const config = await wait(hub.getConfig(true, true), CHECK_MOVED)
  if (hub.draftScope() !== destination || !sameOwner(config.owner, submission.owner)) {
    throw new Error('电脑或教师身份已变化，请连接原电脑核对')
  }
  const { batch, sourceBatchId } = payload
  const batchId = PE_M_FINAL_CONFIG.confirmed(receipt, config, qid, destination, batch.items, sourceBatchId)
  if (!batchId) return { text: '电脑项目尚未核对完成；请稍后重试，原请求仍保留。' }
  step.save({ submission: { ...submission, state: 'confirmed', batchId } })
  return { batchId }
}

/** What the outbox does not take is dropped, so that the card is never locked by a request that nobody has. */
async function give(
  step: Step,
  submission: Required<Pick<FinalConfigSubmission, 'number'>> & FinalConfigSubmission,
) {
  const { number, payload } = submission
  try {
    await step.handOver.give(TYPE, { ...number, payload })
  } catch (error) {
    if (!(error instanceof PageEnded)) step.save({ submission: null })
    throw error
  }
  await step.wait(Promise.resolve(), '原电脑配对已变化；原项目请求仍保留，切回原电脑后核对')
  return kept(step, { ...submission, state: 'pending', qid: number.qid })
}

/** The page ended before it knew whether the outbox had the request. */
async function recover(step: Step, submission: FinalConfigSubmission): Promise<FinalConfigSubmission> {
  const { hub, life, handOver } = step
  const { number, payload } = submission
  const { destination } = life.binding
  const qid =
    number && handOver.has(number) ? number.qid : hub.findFinalConfigSubmission(payload.sourceBatchId)?.qid
  if (qid) return kept(step, { ...submission, state: 'pending', qid })
  // Without a number of its own it may wait in the outbox for the computer's earlier address.
  if (!number && submission.destination !== destination) return submission
  const isOurs = number && sameBinding(number.binding, life.binding)
  const again = { ...submission, destination, number: isOurs ? number : handOver.number() }
  return give(step, kept(step, again))
}

/** Gets the computer's word into the phone's receipts; nothing while a computer that has moved has none. */
async function askAbout(
  step: Step,
  submission: FinalConfigSubmission,
): Promise<FinalConfigSubmission | undefined> {
  const { hub, binding, wait } = step
  const { qid, payload } = submission
  const destination = hub.draftScope()
  if (qid && submission.destination === destination) {
    await wait(hub.refreshReceipts([qid]), CHECK_MOVED)
    return submission
  }
  const receipt = await wait(
    hub.refreshFinalConfigReceipt(qid, payload.sourceBatchId, binding.pair),
    CHECK_MOVED,
  )
  if (hub.draftScope() !== destination) throw new Error(CHECK_MOVED)
  if (!receipt?.qid) return undefined
  if (qid && qid !== receipt.qid) throw new Error('电脑返回的项目编号与手机记录不一致')
  if (submission.destination !== destination && hub.hasStorageAlias()) {
    throw new Error('原项目存储目标与已核对电脑不一致，原件仍保留')
  }
  return kept(step, { ...submission, qid: receipt.qid, destination })
}

function kept<Submission extends FinalConfigSubmission>({ save }: Step, submission: Submission): Submission {
  save({ submission })
  return submission
}
