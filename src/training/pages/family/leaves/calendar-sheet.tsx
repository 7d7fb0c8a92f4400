/*
 * Month calendar in a sheet for picking one day, from today onwards. The month on show is its own
 * state, while the chosen day belongs to the caller, who gets the pick through `onPick` and is
 * expected to close the sheet.
 */
import { useState } from 'preact/hooks'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { Sheet } from '../../../../kit/ui/layers/sheet.tsx'
import { gridOf, monthAfter, monthOf } from './calendar.ts'

interface CalendarSheetProps {
  /**
   * This and `today` are YYYY-MM-DD. Zero-padded days sort as text in calendar order, which is
   * what `day < today` relies on to disable the past.
   */
  chosen: string
  today: string
  onPick: (day: string) => void
  onClose: () => void
}

export function CalendarSheet({ chosen, today, onPick, onClose }: CalendarSheetProps) {
  // `chosen` sets the month just on mount, so later paging is not undone by a render. Opening on
  // the chosen month each time depends on the caller mounting the sheet anew.
  const [shown, show] = useState(monthOf(chosen))
  // Paging is not limited: one step back from January shows December of the year before, with past
  // days disabled. Empty grid places become dots, three of them when the 1st is a Wednesday, to
  // keep days under their weekday.
  return (
    <Sheet title="选择日期" cancel="关闭" onClose={onClose}>
      <div class="m-row leave-month">
        <button type="button" class="m-back" aria-label="上个月" onClick={() => show(monthAfter(shown, -1))}>
          <Icon name="chevron_left" />
        </button>
        <b>{`${shown.year}年${shown.month}月`}</b>
        <button type="button" class="m-back" aria-label="下个月" onClick={() => show(monthAfter(shown, 1))}>
          <Icon name="chevron_right" />
        </button>
      </div>
      <div class="leave-calendar">
        {[...'日一二三四五六'].map((weekday) => (
          <small key={weekday}>{weekday}</small>
        ))}
        {gridOf(shown).map((day, place) =>
          day ? (
            <button
              key={day}
              type="button"
              aria-label={day}
              aria-pressed={day === chosen}
              disabled={day < today}
              onClick={() => onPick(day)}
            >
              {Number(day.slice(8))}
              {day === today && day !== chosen && '·'}
            </button>
          ) : (
            <span key={place} class="m-muted" aria-hidden="true">
              ·
            </span>
          ),
        )}
      </div>
    </Sheet>
  )
}
