/*
 * Shows a card for an open timing that the page must not record, with words for its kind, a link
 * back where one is allowed, and at most one way to give the timing up. wordsFor and wayOutOf read
 * the same flags of the timing, each on its own, so a new kind has to be fitted into both. A way
 * out runs only after the teacher has agreed to its question, and its error appears on the card.
 */
import { useState } from 'preact/hooks'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../../kit/ui/layout/card.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import type { MHub } from '../../../hub/mhub-api.ts'
import { DETACHED_TEXT } from '../../../timing/stopwatch/panel.tsx'
import type { StopwatchState } from '../../../timing/stopwatch/record.ts'
import { PE_SW } from '../../../timing/stopwatch/stopwatch.ts'
import { type TimingPlace, timedItem, timerOrigin } from './own-timing.ts'

interface Props {
  hub: Pick<MHub, 'sheet'>
  place: TimingPlace
  timing: StopwatchState
}

/** A way to have the stopwatch again. */
interface WayOut {
  id: string
  label: string
  question: string
  failure: string
  /**
   * Called without being awaited, and without its object: it has to work without `this` and report
   * failure by throwing at once.
   */
  run(): unknown
}

const ARCHIVE_UNOWNED: WayOut = {
  id: 'archive-unowned-timer',
  label: '放弃旧计时',
  question: '旧版计时没有可确认的账号归属。放弃它并重新计时？',
  failure: '旧计时封存失败，原件仍保留',
  run: PE_SW.archiveUnowned,
}
const ARCHIVE_DETACHED: WayOut = {
  id: 'archive-detached-timer',
  label: '放弃原计时',
  question: '放弃尚未结束的原计时？此次计时不会形成成绩。',
  failure: '原计时封存失败，原件仍保留',
  run: PE_SW.archiveDetached,
}
const DISCARD: WayOut = {
  id: 'discard-foreign-timer',
  label: '放弃旧计时',
  question: '放弃正在运行的旧计时？此次计时不会形成成绩。',
  failure: '旧计时仍保留，请切回原账号处理',
  run: PE_SW.discard,
}

/** An open timing that this page neither reads nor records, and what can be done about it. */
export function OtherTiming({ hub, place, timing }: Props) {
  const [failure, setFailure] = useState('')
  // Undefined hides the link: the address must lie under this page's folder, and for a fitness
  // timing also have the same path and form scope.
  const origin = timerOrigin(place, timing)
  const way = wayOutOf(timing)
  const { title, text } = wordsFor(timing)
  const take = async ({ question, label, run, failure: fallback }: WayOut) => {
    // Closing the question counts as a no, and the timing stays as it is.
    if ((await hub.sheet(question, [{ k: 'yes', label }])) !== 'yes') return
    try {
      run()
    } catch (error) {
      setFailure(errorText(error, fallback))
    }
  }
  return (
    <div id="running-elsewhere" role="alert">
      <Card icon="timer" title={title}>
        <p>{text}</p>
        {origin && (
          <Button id="return-to-timer" href={origin}>
            返回原测试页
          </Button>
        )}
        {way && (
          <Button id={way.id} look="ghost" onPress={() => void take(way)}>
            {way.label}
          </Button>
        )}
        {failure && <Notice tone="bad">{failure}</Notice>}
      </Card>
    </div>
  )
}

function wordsFor(timing: StopwatchState): { title: string; text: string } {
  const title = '另一个项目仍在计时'
  if (!timing.foreignScope) return { title, text: '这里不会把先前计时记成当前项目成绩，请返回原测试页处理。' }
  // Detached is looked at only within a foreign scope; the words below then cover what remains,
  // another account's timing and an unowned one.
  if (timing.detached) return { title, text: DETACHED_TEXT }
  return {
    title: '旧账号或旧版计时待核对',
    text: '当前账号不能继续或登记这份计时，请切回原账号。旧版无归属的计时可以放弃。',
  }
}

/** None for another teacher's timing, and for one that another page started. */
function wayOutOf(timing: StopwatchState): WayOut | undefined {
  // A key such as "fitness:run" yields the item "run" and may be discarded; a key without that
  // prefix yields none, which leaves only the link.
  if (!timing.foreignScope) return timedItem(timing) ? DISCARD : undefined
  // Unowned is asked before detached, so a timing that is both is archived as unowned.
  if (timing.unowned) return ARCHIVE_UNOWNED
  return timing.detached ? ARCHIVE_DETACHED : undefined
}
