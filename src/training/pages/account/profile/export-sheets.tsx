/*
 * Shows the bottom sheet in which a coach picks a period, and for scores also a filter, before
 * exporting a spreadsheet. `exports.open` decides which of the two sheets is up, and closing sets
 * it to undefined. Both share `ExportSheet`, which writes the choices straight into the signals of
 * `exports`; the save functions read them from there when the button is pressed.
 */
import type { Signal } from '@preact/signals'
import type { ComponentChildren } from 'preact'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Sheet } from '../../../../kit/ui/layers/sheet.tsx'
import { EVENT_OPTIONS } from '../../../catalogue/sports.ts'
import { SUB_EVENTS } from '../../../catalogue/sub-events.ts'
import { DatePicker, YearPicker } from '../../../runtime/device/pickers.tsx'
import { ChipChoice } from '../../../widgets/form/chip-choice.tsx'
import { ClassChips } from '../../../widgets/form/class-chips.tsx'
import { Switch } from '../../../widgets/switch.tsx'
import type { Period, SheetExports } from './sheet-exports.ts'

/**
 * Counted back from the present year with both ends included: in 2025 the picker runs from 2010 to
 * 2025, sixteen years.
 */
const YEARS_BACK = 15

const MODES = [
  { key: 'month', label: '按月' },
  { key: 'year', label: '按年' },
] as const

/**
 * `all` is also the value that the score filter starts with, so this first chip is chosen at the
 * outset.
 */
const EVENTS = [{ value: 'all', label: '全部项目' }, ...EVENT_OPTIONS]

export function ExportSheets({ exports }: { exports: SheetExports }) {
  if (exports.open.value === 'attendance') {
    return (
      <ExportSheet
        title="导出签到表"
        what="签到表格"
        period={exports.attendancePeriod}
        exports={exports}
        onExport={exports.saveAttendance}
      />
    )
  }
  // Attendance has been dealt with above, so any value left here means the score sheet.
  if (!exports.open.value) return null
  return (
    <ExportSheet
      title="导出成绩表（含进步）"
      what="成绩表格"
      period={exports.scorePeriod}
      exports={exports}
      onExport={exports.saveScores}
    >
      <ScoreFilter filter={exports.scoreFilter} />
    </ExportSheet>
  )
}

interface ExportSheetProps {
  title: string
  what: string
  /**
   * The signal itself and not its value, because the sheet writes to it. Each spreadsheet has its
   * own, so a month picked for attendance does not move the one for scores.
   */
  period: Signal<Period>
  exports: SheetExports
  onExport: () => void
  children?: ComponentChildren
}

function ExportSheet({ title, what, period, exports, onExport, children }: ExportSheetProps) {
  const { mode, month, year } = period.value
  // Puts a new object in the signal, since changing a field in place would not notify anyone.
  // Month and year are both kept when the mode changes: going from 2025-12 to years and back shows
  // 2025-12 again.
  const choose = (change: Partial<Period>) => (period.value = { ...period.value, ...change })
  return (
    <Sheet title={title} cancel="关闭" onClose={() => (exports.open.value = undefined)}>
      <div class="m-block">
        <Switch options={MODES} chosen={mode} onChoose={(chosen) => choose({ mode: chosen })} />
        <div class="m-row">
          <span class="m-grow">{mode === 'year' ? '年份' : '月份'}</span>
          {mode === 'year' ? (
            <YearPicker
              label="年份"
              value={Number(year)}
              min={exports.thisYear - YEARS_BACK}
              max={exports.thisYear}
              onPick={(picked) => choose({ year: String(picked) })}
            >
              {`${year} 年`}
            </YearPicker>
          ) : (
            <DatePicker
              kind="month"
              label="月份"
              value={month}
              onPick={(picked) => choose({ month: picked })}
            />
          )}
        </div>
        {children}
        <Button onPress={onExport}>
          {mode === 'year' ? `导出 ${year} 年${what}` : `导出 ${month} ${what}`}
        </Button>
      </div>
    </Sheet>
  )
}

function ScoreFilter({ filter }: { filter: SheetExports['scoreFilter'] }) {
  const { event, subEvent, className } = filter.value
  // An event without an entry in `SUB_EVENTS` gives undefined here, and the second row of chips is
  // left out.
  const items = SUB_EVENTS[event]?.map(({ key, label }) => ({ value: key, label }))
  // Merges one change into the filter. Choosing an event also passes `subEvent: 'all'`, because a
  // sub-event of the previous event would otherwise be sent along with the new one.
  const choose = (change: Partial<typeof filter.value>) => (filter.value = { ...filter.value, ...change })
  return (
    <>
      <ChipChoice
        label="项目"
        layout="rail"
        options={EVENTS}
        chosen={event}
        onChoose={(chosen) => choose({ event: chosen, subEvent: 'all' })}
      />
      {items && (
        <ChipChoice
          label="小项"
          layout="rail"
          options={items}
          chosen={subEvent}
          onChoose={(chosen) => choose({ subEvent: chosen })}
        />
      )}
      <ClassChips chosen={className} onChoose={(chosen) => choose({ className: chosen })} />
    </>
  )
}
