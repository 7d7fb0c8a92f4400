import { errorText } from '../../../hub/hub-error.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { Unsent } from '../../../score-page/sending.ts'
import type { Shelf } from './shelf.ts'
import type { Outgoing } from './work.ts'

interface Deps {
  hub: Pick<MHub, 'receipt' | 'discardUnsentFitness'>
  life: Pick<PageLife, 'wait'>
  shelf: Shelf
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
          shelf.marks(message.marksKey).keep(message, queued ? 'local' : 'received')
          const draft = shelf.draft(id)
          const work = draft.now.peek()
          const outgoing = work.outgoing.filter(({ qid }) => qid !== message.qid)
          if (!draft.change({ ...work, outgoing })) throw new Error(draft.trouble.peek())
        },
      }),
    ),
  )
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
