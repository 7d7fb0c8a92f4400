import { type ReadonlySignal, signal } from '@preact/signals'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { inPasses } from '../../../recording/in-passes.ts'
import type { Message } from '../../../recording/messages.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { giveReversal } from '../../../recording/sending/points-undo.ts'
import { withIntentMarked } from './changes.ts'
import type { Fates } from './fates.ts'
import type { PointsDraft, PointsUndoIntent } from './format.ts'
import type { Shelf } from './shelf.ts'
import type { Work } from './work.ts'

export interface Reversals {
  /** Why an undo has not been carried out. */
  readonly trouble: ReadonlySignal<Message | undefined>
  /** Sends the reversal of every undone tap of the class that the computer has in its books by now. */
  processUndoIntents(): void
  /** Some undo still waits for a word from the computer. */
  waiting(): boolean
}

interface Deps {
  life: PageLife
  shelf: Shelf
  work: Pick<Work, 'failure'>
  handOver: HandOver
  fates: Fates
  sent(): void
}

interface Undo {
  id: string
  draft: PointsDraft
  intent: PointsUndoIntent
}

const REVERSAL_REFUSED = '原电脑没能处理撤销，记录还在手机里；请在原电脑更新或核对'
const TAP_REFUSED = '原积分未被电脑收下，撤销已保存；请先在原电脑核对'
const SCOPE_CHANGED =
  '电脑配对已变化，请重新打开本页；账号或电脑已切换，撤销是否发出还不能确认；请回原账号、原电脑核对'
const NOT_DONE = '撤销暂未完成，记录已保存在手机里；请在原电脑核对：'

export function createReversals({ life, shelf, work, handOver, fates, sent }: Deps): Reversals {
  const trouble = signal<Message | undefined>(undefined)

  const open = (): Undo[] =>
    [...shelf.drafts.peek()].flatMap(([id, draft]) =>
      draft.undoIntents
        .filter((intent) => !intent.confirmed && fates.of(intent) !== 'foreign')
        .map((intent) => ({ id, draft, intent })),
    )
  const mark = ({ id, intent }: Undo, what: 'queued' | 'dismissed') =>
    shelf.change(id, (draft) => withIntentMarked(draft, intent.qid, what))

  /** Empty while all is well with it, else what to tell. */
  const carryOut = async (undo: Undo): Promise<string> => {
    const { draft, intent } = undo
    if (intent.queued) return fates.of(intent) === 'failed' ? REVERSAL_REFUSED : ''
    const original = fates.ofOriginal(intent, draft)
    if (original === 'failed') return TAP_REFUSED
    if (original !== 'committed' || !intent.originalPayload) return ''
    try {
      await giveReversal(handOver, intent, intent.originalPayload)
      await mark(undo, 'queued')
      sent()
      return fates.of(intent) === 'failed' ? REVERSAL_REFUSED : ''
    } catch (error) {
      return error instanceof PageEnded ? SCOPE_CHANGED : NOT_DONE + errorText(error)
    }
  }

  // An undo that cannot be carried out never leaves the draft: without this it would be told of for good.
  const dismiss = (undo: Undo) => {
    trouble.value = undefined
    mark(undo, 'dismissed').then(processUndoIntents, processUndoIntents)
  }

  const processUndoIntents = inPasses(async () => {
    if (!life.holds() || work.failure.peek()) return
    let found: Message | undefined
    for (const undo of open()) {
      const text = await carryOut(undo)
      if (!text || undo.intent.dismissed) continue
      found = { tone: 'bad', text, action: { label: '知道了', press: () => dismiss(undo) } }
    }
    trouble.value = found
  })

  return {
    trouble,
    processUndoIntents,
    waiting: () => open().some(({ intent }) => !intent.dismissed),
  }
}
