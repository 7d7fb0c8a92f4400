import type { PageWorld } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Message, Say } from '../../../recording/messages.ts'
import { onReturn } from '../../../recording/on-return.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { unsentNotice } from '../records/draft.ts'
import { CALL_AGAIN } from '../records/standing.ts'
import type { Work } from '../records/work.ts'
import type { EarlierCalls } from './calls.ts'

interface Deps {
  page: Pick<PageWorld, 'on' | 'visible'>
  hub: Pick<MHub, 'localDate'>
  life: PageLife
  work: Work
  earlier: EarlierCalls
  say: Say
  hush(): void
}

/**
 * Lets the next roll call begin while the last one is still on its way: by itself on another day, else by the
 * action that it gives.
 */
export function offerNextCall({ page, hub, life, work, earlier, say, hush }: Deps): Message['action'] {
  let lastSeen = hub.localDate()

  const callAgain = () => {
    const { submission } = work.now.peek()
    if (!submission || !life.holds()) return
    if (earlier.take(submission) && work.startAnew()) hush()
    else say('bad', '手机存储不可用，暂时不能再点名；这次点名还在')
  }

  /** What the teacher returns to on another day is that day's roll call, whatever became of the last one. */
  const turnPage = () => {
    if (!life.holds()) return
    const { date, submission } = work.now.peek()
    const [before, today] = [lastSeen, hub.localDate()]
    lastSeen = today
    if (submission) {
      if (hub.localDate(submission.at) !== today) callAgain()
    } else if (before !== today && date !== today && !work.legacy.peek()) {
      // What was said the day before would speak of today.
      hush()
      if (work.isKept()) work.notice.value = unsentNotice(date)
      else work.startAnew()
    }
  }

  onReturn(page, life, turnPage)
  turnPage()
  return { label: CALL_AGAIN, press: callAgain }
}
