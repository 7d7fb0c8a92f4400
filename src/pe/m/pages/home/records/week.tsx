/*
 * Shows the phone's registrations as a card in the home page, for the calendar week or for the
 * recent days. The entries are read from the hub's log at each render, and `span` chooses both the
 * heading and the stretch of the log. Closing is left to the parent through `onClose`.
 */
import { useLayoutEffect, useRef } from 'preact/hooks'
import { TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import type { LogEntry } from '../../../hub/records.ts'
import type { HomeContext } from '../context.ts'

/** Since Monday, or the last six days. */
export type Span = 'week' | 'recent'

export interface WeekRecordsProps {
  home: HomeContext
  span: Span
  onClose: () => void
}

/** What was recorded with this phone lately. */
export function WeekRecords({ home, span, onClose }: WeekRecordsProps) {
  const card = useRef<HTMLElement>(null)
  // Runs once, when the card has been put into the page and before it is painted, so the card is
  // in view from the start. A later change of `span` does not scroll again.
  useLayoutEffect(() => card.current?.scrollIntoView({ block: 'center' }), [])
  // When `sameTeacher` does not hold, the log is not read and the card says that there are no
  // records.
  const entries = home.sameTeacher() ? home.hub.weekLog(undefined, { calendarWeek: span === 'week' }) : []
  return (
    <section class="m-block" ref={card}>
      <SectionHead title={span === 'week' ? '本周登记记录' : '手机登记记录'}>
        <TextButton onPress={onClose}>收起</TextButton>
      </SectionHead>
      <p class="m-muted">这里只显示手机近期登记，完整历史请在电脑查看。</p>
      <div class="m-lanes">
        {entries.map((entry) => (
          <div key={`${entry.at} ${entry.qid}`}>
            <span class="m-num">{dayOf(entry)}</span>
            <span class="m-grow">
              {entry.cls || '登记'}
              <small>{entry.label || `${entry.n || 1} 条`}</small>
            </span>
          </div>
        ))}
        {entries.length === 0 && <p>手机里近期还没有登记记录。</p>}
      </div>
      <TextButton onPress={() => home.openPage(home.connectionPage())}>查看待发送的记录</TextButton>
    </section>
  )
}

function dayOf({ at }: LogEntry): string {
  const day = new Date(at)
  // Months count from zero, so 7 September gives 8 + 1 and reads 9/7, in the phone's local time.
  return `${day.getMonth() + 1}/${day.getDate()}`
}
