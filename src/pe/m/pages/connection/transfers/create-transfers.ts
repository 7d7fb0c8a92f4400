import { type ReadonlySignal, signal } from '@preact/signals'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { errorFlags } from '../../../hub/hub-error.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { QueueSummaryRow } from '../../../hub/records.ts'
import type { LocalTransfer } from '../../../hub/transfer/envelope.ts'
import type { Message, Messages } from '../messages.ts'
import type { Teacher } from '../teacher.ts'
import { type HeldWork, NOTHING_HELD, readHeldWork } from './held-work.ts'
import { createOldVersion, type OldVersion } from './old-version.ts'
import { createTransferDesk, type Transfer, type TransferDesk } from './review-and-send.ts'
import { crossRoad, localRoad, pointsRoad, rollcallRoad, scoreRoad } from './roads.ts'
import { createScoreIdentity, type ScoreIdentity } from './score-identity.ts'

/** The ways for records that the outbox cannot deliver to the computer of now. */
export interface Transfers {
  readonly held: ReadonlySignal<HeldWork>
  readonly sending: TransferDesk['sending']
  readonly local: Transfer
  readonly cross: Transfer
  readonly points: Transfer
  readonly rollcalls: Transfer
  readonly scores: Transfer
  readonly scoreIdentity: ScoreIdentity
  readonly oldVersion: OldVersion
  /** What the computer says of the records that lie before it. */
  readonly receipts: ReadonlySignal<(Message & { busy?: true }) | undefined>
  refreshReceipts(): Promise<void>
  /** Reads anew what the phone holds. */
  update(connected: boolean, queue: readonly QueueSummaryRow[]): void
  /** Shows nothing any more: whose it is cannot be told. */
  hide(): void
}

export interface TransferDeps {
  insideApp(): boolean
  hub: MHub
  teacher: Teacher
  messages: Messages
  pack: LocalTransfer['createBatches']
  ask(question: string): Promise<boolean>
  repaint(): void
}

export function createTransfers(deps: TransferDeps): Transfers {
  const { hub, insideApp, teacher, messages, ask, repaint } = deps
  const held = signal(NOTHING_HELD)
  const receipts = signal<Message & { busy?: true }>()
  const { sending, open } = createTransferDesk(deps)
  const scores = open(scoreRoad(hub))
  const scoreIdentity = createScoreIdentity(hub, scores)
  const lists = {
    local: open(localRoad(hub)),
    cross: open(crossRoad(hub)),
    points: open(pointsRoad(hub)),
    rollcalls: open(rollcallRoad(hub)),
  }
  const oldVersion = createOldVersion(deps)

  return {
    ...lists,
    held,
    sending,
    scores,
    scoreIdentity,
    oldVersion,
    receipts,

    async refreshReceipts() {
      if (receipts.value?.busy) return
      if (!(await ask('要查看的是现在连着的这台电脑吗？（就是刚才接收这些记录的电脑）'))) {
        receipts.value = { text: '请先连上接收这些记录的电脑再查看' }
        return
      }
      receipts.value = { text: '正在查看电脑逐条保存结果…', busy: true }
      // What is saved takes the whole card away: the word on it stands elsewhere.
      const tellSaved = (count = 0) => {
        if (count > 0) messages.ok(`电脑已保存 ${count} 条，手机记录保留；其他记录仍待发送。`)
        return count > 0
      }
      try {
        const saved = await teacher.unbroken(() =>
          hub.refreshLocalTransferReceipts({ teacherConfirmed: true }),
        )
        receipts.value = tellSaved(saved.length)
          ? undefined
          : { text: '电脑尚未确认保存这些记录；请到这台电脑逐项查看，手机记录仍保留。' }
      } catch (error) {
        tellSaved(errorFlags(error).receipts?.length)
        receipts.value = { text: errorText(error, '核对未完成，手机原件仍保留'), tone: 'bad' }
      }
      repaint()
    },

    update(connected, queue) {
      scoreIdentity.check()
      for (const list of [lists.local, lists.cross]) {
        if (list.review.value?.sent && !list.isAsSeen()) list.close()
      }
      held.value = readHeldWork(hub, queue, { connected, insideApp: insideApp() })
    },
    hide() {
      scoreIdentity.hide()
      for (const list of Object.values(lists)) list.close()
      oldVersion.close()
      held.value = NOTHING_HELD
    },
  }
}
