/*
 * Fetches the attendance and score spreadsheets for a chosen period and hands them to the device
 * as CSV files. The sheet component writes periods and filter into the signals made here. A save
 * reads them once, turns the period into a range of instants, downloads the bytes, checks that
 * they are a table and exports them under a name with the period in it.
 */
import { signal } from '@preact/signals'
import { isMap, parseJson, textOf } from '../../../../kit/plain-data.ts'
import { UTC8_OFFSET_MS } from '../../../../kit/time/cloud-days.ts'
import type { Query } from '../../../api/paths.ts'
import { todayStrUtc8 } from '../../../catalogue/utc8-dates.ts'
import type { Current } from '../../../identity/people.ts'
import { createChanges } from '../../../page-kit/changes.ts'
import type { PageServices } from '../../../page-kit/services.ts'

export interface Period {
  mode: 'month' | 'year'
  /** YYYY-MM. */
  month: string
  year: string
}

export type SheetExports = ReturnType<typeof createSheetExports>

type Deps = Pick<PageServices, 'env' | 'client' | 'files' | 'overlays'>

/** Whole months or years of the schools' calendar; the end is not included. */
export function exportRange(period: Period): { start: number; end: number } | undefined {
  const whole = period.mode === 'year'
  // A year is read as its first month: 2024 becomes `2024-1`, then 2024 and 1, while 2025-12 gives
  // 2025 and 12.
  const [year = 0, month = 0] = (whole ? `${period.year}-1` : period.month).split('-').map(Number)
  // Text that is not a number becomes NaN, which fails these comparisons too, so an unreadable
  // period gives no range.
  if (!(year > 0 && month > 0)) return undefined
  // `Date.UTC` counts months from 0 and carries over, so one month on from December 2025 is
  // January 2026. Taking off the offset moves midnight UTC to midnight in the schools' zone: 1
  // December starts at 16:00 UTC on 30 November.
  const firstOf = (monthsOn: number) => Date.UTC(year, month - 1 + monthsOn, 1) - UTC8_OFFSET_MS
  return { start: firstOf(0), end: firstOf(whole ? 12 : 1) }
}

/** The two spreadsheets that the cloud writes. One is fetched at a time. */
export function createSheetExports({ env, client, files, overlays }: Deps, current: Current) {
  const today = todayStrUtc8(env.clock.now())
  // Both periods start from this one object, so it must be replaced and never changed in place.
  const thisMonth: Period = { mode: 'month', month: today.slice(0, 7), year: today.slice(0, 4) }
  const attendancePeriod = signal(thisMonth)
  const scorePeriod = signal(thisMonth)
  const scoreFilter = signal({ event: 'all', subEvent: 'all', className: 'all' })
  const exporting = createChanges(overlays, current)

  const save = (path: string, title: string, period: Period, filter: Query = {}) =>
    exporting.run('导出失败', async (wait) => {
      const range = exportRange(period)
      if (!range) return
      const whole = period.mode === 'year'
      // `mode` is set only for whole years. The filter is spread last and would win over a field
      // of the same name.
      const params = { ...range, mode: whole ? 'year' : undefined, ...filter }
      const bytes = await wait(
        overlays.loading('生成中...', client.get<ArrayBuffer>(path, { params, dataType: 'bytes' })),
      )
      const name = `${title}_${whole ? `${period.year}年` : period.month}.csv`
      const { message } = await wait(
        files.exportAppFile(sheetOf(bytes), name, 'text/csv;charset=utf-8', current),
      )
      overlays.toast(message)
    })

  return {
    thisYear: Number(thisMonth.year),
    open: signal<'attendance' | 'scores'>(),
    attendancePeriod,
    scorePeriod,
    scoreFilter,
    // Both savers read with `peek` at the press, so later changes in the sheet do not affect an
    // export under way.
    saveAttendance: () => save('/export/attendance-sheet', '签到表', attendancePeriod.peek()),
    saveScores: () => save('/export/score-sheet', '成绩表', scorePeriod.peek(), scoreFilter.peek()),
  }
}

/** Byte for byte: without its byte-order mark a spreadsheet garbles the Chinese. */
function sheetOf(bytes: ArrayBuffer): Blob {
  // A refusal arrives as a JSON object in place of the table. The text is decoded only for this
  // check, since `TextDecoder` drops the byte-order mark; the file is made from the bytes
  // themselves.
  const refusal = parseJson(new TextDecoder().decode(bytes))
  if (isMap(refusal)) throw new Error(textOf(refusal['message']) || '表格生成失败，请重试')
  return new Blob([bytes])
}
