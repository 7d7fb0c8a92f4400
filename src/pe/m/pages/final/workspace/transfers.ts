/*
 * Sends the shown batch to a computer in parts, and later asks whether that very version was
 * adopted there. Both actions go through one runner, which lets a single one work at a time and
 * turns errors into messages. Sending leaves a record in the store with transfer id, revision and
 * destination; checking needs that record and compares it with the batch as it is now. Since the
 * teacher or the batch can change during a wait, both are looked at again after the network calls
 * and before a result is noted.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { Clock } from '../../../../../kit/env/env.ts'
import { type Fields, fieldsOf } from '../../../../../kit/plain-data.ts'
import type { LocalFinalBatch } from '../../../../final/local-batch/batch.ts'
import { PE_M_FINAL_BATCH_TRANSFER } from '../../../../final/published/batch-transfer.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { OwnerIds } from '../../../hub/records.ts'
import { sameOwner } from '../../../hub/transfer/target.ts'
import type { Tone } from '../../../recording/messages.ts'
import { failureText } from './files.ts'
import type { BatchStore, LocalFinalTransferRecord } from './store.ts'

/** The way of the shown batch to the computer, where a teacher has to adopt it. It stays on the phone in any case. */
export interface Transfers {
  readonly busy: ReadonlySignal<boolean>
  send(): Promise<void>
  /** Asks whether the version that was sent has been adopted. */
  check(): Promise<void>
}

interface Deps {
  clock: Pick<Clock, 'now'>
  hub: Pick<
    MHub,
    | 'verifyNativeAccount'
    | 'verifiedOwner'
    | 'draftScope'
    | 'getConfig'
    | 'stageFinalBatchParts'
    | 'askFinalBatch'
  >
  store: BatchStore
  batch: ReadonlySignal<LocalFinalBatch | undefined>
  isWriting(): boolean
  say(tone: Tone | undefined, text: string): void
}

const UNREADABLE = '电脑返回的结果读不出来，请确认原来的电脑在线'

export function createTransfers({ clock, hub, store, batch: shown, isWriting, say }: Deps): Transfers {
  const busy = signal(false)
  const now = () => new Date(clock.now()).toISOString()
  const isShown = ({ id }: LocalFinalBatch) => shown.peek()?.id === id
  // Compares the whole content, not just the id, so one corrected result makes it another version.
  // A deleted batch does not match either.
  const isStored = (batch: LocalFinalBatch) =>
    isSame(
      store.read().batches.find(({ id }) => id === batch.id),
      batch,
    )
  const recordOf = ({ id }: LocalFinalBatch) => store.read().transfers?.[id]
  const note = ({ id }: LocalFinalBatch, record: LocalFinalTransferRecord) =>
    store.update((stored) => ({ ...stored, transfers: { ...stored.transfers, [id]: record } }))

  async function confirmTeacher(): Promise<void> {
    await hub.verifyNativeAccount(true)
    store.checkScope()
  }

  async function send(batch: LocalFinalBatch): Promise<void> {
    await confirmTeacher()
    if (!isShown(batch)) throw new Error('账号、学校或考试已变化')
    const { parts, revision } = await PE_M_FINAL_BATCH_TRANSFER.create(batch, hub.verifiedOwner())
    if (!isStored(batch)) throw new Error('考试已更正，请重新提交最新版本')
    const destination = hub.draftScope()
    const { transferId } = await hub.stageFinalBatchParts(parts, (done, total) =>
      say(undefined, `正在送到电脑：${done}/${total} 片；手机原考试仍保留。`),
    )
    // Sending the parts can take a while. A batch edited meanwhile ends in an error and gets no
    // record, as the record would speak of a version that is no longer stored.
    await confirmTeacher()
    if (!isStored(batch)) throw new Error('电脑已收到旧版本；手机里的考试后来改过，请重新提交')
    note(batch, { transferId, revision, destination, at: now() })
    say('ok', '这次考试已送到电脑，仍需在电脑逐人确认保存；手机记录继续保留。')
  }

  async function check(batch: LocalFinalBatch): Promise<void> {
    const [record, destination] = [recordOf(batch), hub.draftScope()]
    // A batch that was never sent has no record and ends here too.
    if (record?.destination !== destination || destination === 'local') {
      throw new Error('请连接当时提交的电脑，才能查看保存结果')
    }
    const isAsAsked = () => isShown(batch) && hub.draftScope() === destination
    await confirmTeacher()
    if (!isAsAsked()) throw new Error('账号、学校、电脑配对或考试已变化')
    const owner = hub.verifiedOwner()
    if (!sameOwner((await hub.getConfig(true, true)).owner, owner))
      throw new Error('电脑账号或学校与手机不一致')
    // Packs the batch anew, as it is now: only when that gives the noted revision and transfer id
    // again is the computer asked about it.
    const [part] = (await PE_M_FINAL_BATCH_TRANSFER.create(batch, owner)).parts
    if (part?.revision !== record.revision || part.transferId !== record.transferId) {
      throw new Error('手机里的考试已更正，请重新提交当前版本')
    }

    const reply = fieldsOf(await hub.askFinalBatch(part))
    if (reply['ok'] !== true) throw new Error(UNREADABLE)
    await confirmTeacher()
    // The answer counts only if nothing moved during the wait, the record included: a correction
    // removes it, and sending from another tab replaces it.
    if (!isAsAsked() || !isStored(batch) || !isSame(recordOf(batch), record)) {
      throw new Error('账号、配对或手机里考试在查询期间发生变化')
    }
    if (reply['complete'] !== true) return say('warn', '电脑尚未收齐整批；手机原批次仍在，可重试')
    const businessId = adoptedAs(reply, batch.id, record, owner)
    if (!businessId) return say('warn', '电脑已收到这次考试，但还没确认保存；手机记录继续保留。')
    note(batch, { ...record, committed: true, businessId, confirmedAt: now() })
    say('ok', '已核实本批当前版本在原电脑成绩册显示；手机原件继续保留。')
  }

  async function run(step: typeof send, failed: (reason: string) => string): Promise<void> {
    const batch = shown.peek()
    if (!batch || busy.peek() || isWriting()) return
    // Set before the first wait, so that a second tap finds it; `send` and `check` share it.
    busy.value = true
    try {
      await step(batch)
    } catch (error) {
      say('bad', failed(failureText(error)))
      // Shows what is stored now. If the teacher has changed, this puts the reason into `shown`
      // instead.
      store.load()
    } finally {
      busy.value = false
    }
  }

  return {
    busy,
    send: () => run(send, (reason) => `提交未完成：${reason}；手机原考试仍保留，可重试。`),
    check: () => run(check, (reason) => `电脑保存情况未确认：${reason}；请在原电脑核对，手机原件继续保留。`),
  }
}

/** Under which id exactly this version stands in this teacher's score book; nothing while it does not. */
function adoptedAs(
  reply: Fields,
  batchId: string,
  { transferId, revision }: LocalFinalTransferRecord,
  owner: OwnerIds,
): string | undefined {
  const version = { transferId, batchId, revision }
  // Six letters and the first 24 characters of the revision, so a 64-character revision gives an
  // id of 30. The receipt has to name the same id.
  const businessId = `bphone${revision.slice(0, 24)}`
  const receipt = fieldsOf(reply['receipt'])
  const isAdopted =
    says(reply, version) &&
    says(receipt, { ...version, state: 'committed', readback: true, businessId }) &&
    says(fieldsOf(receipt['owner']), { accountId: owner.accountId, workspaceId: owner.workspaceId })
  return isAdopted ? businessId : undefined
}

/**
 * Further fields in `given` do no harm. Values are compared with `===`, which fails for nested
 * objects, so `adoptedAs` looks at the owner separately.
 */
const says = (given: Fields, wanted: Fields) =>
  Object.entries(wanted).every(([name, value]) => given[name] === value)

/**
 * The store is parsed anew at each read, so its objects are never identical and are compared as
 * text; the order of keys counts.
 */
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
