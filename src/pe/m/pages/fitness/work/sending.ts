import { errorText } from '../../../../../kit/text/error-text.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { CHANGED_ELSEWHERE } from '../../../recording/drafted-state.ts'
import type { Say } from '../../../recording/messages.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { Unsent } from '../../../score-page/sending.ts'
import type { Mark } from './marks.ts'
import type { Shelf } from './shelf.ts'
import type { Outgoing } from './work.ts'

interface Deps {
  hub: Pick<MHub, 'receipt' | 'discardUnsentFitness'>
  life: Pick<PageLife, 'wait'>
  shelf: Shelf
  say: Say
}

const NOT_MARKED = '成绩已进入手机回传流程，但完成标记保存失败；原草稿保留，请重试保存标记，勿重复提交'
const NOT_CLEARED = '成绩已进入队列，但手机草稿清理失败；请重试保存标记，勿重复提交'
const NO_COUNTS = '已登记，清单暂时无法保留次数，请在待传记录或电脑核对'
const NO_COUNTS_SAID_MS = 4000

/** Why a message is still in its draft. One that the outbox has must not read as missing there. */
export function stuckText(trouble: string): string {
  const isQueued = [NOT_MARKED, NOT_CLEARED, CHANGED_ELSEWHERE].includes(trouble)
  return isQueued ? trouble : `成绩尚未进入手机队列：${trouble}`
}

/** The numbered messages of these drafts. Each leaves its draft only when its students are marked. */
export function unsentIn(deps: Deps, draftIds: Iterable<string>): Unsent[] {
  const { shelf } = deps
  return [...draftIds].flatMap((id) =>
    (shelf.peek(id)?.outgoing ?? []).map(
      (message): Unsent => ({
        type: 'fitness',
        record: message,
        meta: message.meta,
        chain: id,
        before: () => takeOutEarlier(deps, message),
        given({ queued }) {
          markStudents(deps, message, queued ? 'local' : 'received')
          const draft = shelf.draft(id)
          const work = draft.now.peek()
          const outgoing = work.outgoing.filter(({ qid }) => qid !== message.qid)
          if (draft.change({ ...work, outgoing })) return
          throw new Error(draft.trouble.peek() === CHANGED_ELSEWHERE ? CHANGED_ELSEWHERE : NOT_CLEARED)
        },
      }),
    ),
  )
}

function markStudents({ shelf, say }: Deps, message: Outgoing, mark: Mark): void {
  const marks = shelf.marks(message.marksKey)
  try {
    marks.keep(message, mark)
  } catch {
    throw new Error(NOT_MARKED)
  }
  if (!marks.keepCounts(message)) say('warn', NO_COUNTS, { ms: NO_COUNTS_SAID_MS })
}

/** A result that is still on the phone makes way for its retest. One that the computer has taken is replaced there. */
async function takeOutEarlier({ hub, life }: Deps, { replaces }: Outgoing): Promise<void> {
  const isTaken = (qid: string) => (hub.receipt(qid)?.state ?? 'failed') !== 'failed'
  for (const [key, qid] of Object.entries(replaces)) {
    try {
      if (!isTaken(qid)) await life.wait(hub.discardUnsentFitness(qid, key))
    } catch (error) {
      if (error instanceof PageEnded) throw error
      if (isTaken(qid)) continue
      throw new Error(`原来的成绩还排在手机待传队列里，暂时替换不了：${errorText(error, '请先同步后重试')}`)
    }
  }
}
