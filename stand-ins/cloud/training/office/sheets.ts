/*
 * Builds two CSV sheets for a chosen period, one of attendance and one of scores. Each route turns
 * the school's athletes into rows of cells, and sheetOf joins them under the heads into one text.
 * Cells have no names, so their order must match the heads exactly.
 */
import * as v from 'valibot'
import { type CsvCell, csvText } from '../../../../src/kit/text/csv-text.ts'
import { SESSION_LABELS } from '../../../../src/training/catalogue/attendance-schedule.ts'
import { classLabel } from '../../../../src/training/catalogue/class-labels.ts'
import { MARK_LABELS } from '../../../../src/training/catalogue/mark-labels.ts'
import { findSubEvent } from '../../../../src/training/catalogue/sub-events.ts'
import { dayRangeUtc8 } from '../../../../src/training/catalogue/utc8-dates.ts'
import { trainingGain } from '../../../../src/training/records/gain.ts'
import { teacher } from '../../accounts/guards.ts'
import { queryNumber } from '../../ground/fields.ts'
import { type Family, route } from '../../ground/route.ts'
import type { SchoolDb } from '../../ground/school-rows.ts'
import { type Series, seriesOf } from '../bests.ts'
import { customItems } from '../sports.ts'
import { isChosen, tally } from '../statistics.ts'
import { athletes, type Mark, marks } from '../tables.ts'

/**
 * Spreadsheet programs take this mark as a sign of UTF-8; without it Chinese text may show as
 * garbage.
 */
const BYTE_ORDER_MARK = '\uFEFF'
/**
 * The labels must come in the order on time, late, absent, leave, because the cells of each row
 * are written in that order.
 */
const ATTENDANCE_HEADS = ['姓名', '班级', ...Object.values(MARK_LABELS), '出勤率(%)']
const SCORE_HEADS = ['姓名', '班级', '项目', '单位', '次数', '首次', '末次', '最好', '进步']

const choice = v.optional(v.string(), 'all')
const period = v.strictObject({
  start: queryNumber(),
  end: queryNumber(),
  mode: v.optional(v.literal('year')),
})
const scoreChoice = v.strictObject({ ...period.entries, event: choice, subEvent: choice, className: choice })
type Period = v.InferOutput<typeof period>

export const sheetFamily: Family = {
  name: 'sheets',
  routes: [
    route('GET /export/attendance-sheet', { who: teacher, query: period }, ({ school, query }) => {
      // A mark has a day, not a time, so the start of that day in UTC+8 decides. A period from the
      // start of the 1st to the start of the 3rd takes in the 1st and the 2nd.
      const inPeriod = school(marks).where(({ date }) => isWithin(query, dayRangeUtc8(date).start))
      // A month's sheet has a column for each half day with a mark; a year's has the sums only.
      const halfDays = query.mode ? [] : [...new Set(inPeriod.map(halfDayOf))].sort()
      // Athletes without a mark in the period keep their row.
      const rows = school(athletes)
        .all()
        .map((athlete) => {
          const own = inPeriod.filter(({ athleteId }) => athleteId === athlete.id)
          const { onTime, late, absent, leave, rate } = tally(own)
          // If two marks fall on the same half day, the later one in the list wins.
          const words = new Map(own.map((mark) => [halfDayOf(mark), MARK_LABELS[mark.status]]))
          // A half day without a mark gives undefined, which holds the place so that later words
          // stay in their columns.
          const each = halfDays.map((halfDay) => words.get(halfDay))
          return [athlete.name, classLabel(athlete), onTime, late, absent, leave, rate, ...each]
        })
      return sheetOf([[...ATTENDANCE_HEADS, ...halfDays], ...rows])
    }),

    route('GET /export/score-sheet', { who: teacher, query: scoreChoice }, ({ school, query }) => {
      // An athlete is chosen by their own event and class label, then each of their series by its
      // event. Points outside the period are dropped, and a series left with none gives no row.
      const rows = school(athletes)
        .where(
          (athlete) => isChosen(query.event, athlete.event) && isChosen(query.className, classLabel(athlete)),
        )
        .flatMap((athlete) =>
          seriesOf(school, athlete.id)
            .filter(({ event }) => isChosen(query.subEvent, event))
            .map((series) => ({
              ...series,
              points: series.points.filter(({ date }) => isWithin(query, date)),
            }))
            .filter(({ points }) => points.length > 0)
            .map((series) => [athlete.name, classLabel(athlete), ...scoreCells(school, series)]),
        )
      return sheetOf([SCORE_HEADS, ...rows])
    }),
  ],
}

const sheetOf = (rows: CsvCell[][]) => ({ csv: BYTE_ORDER_MARK + csvText(rows) })
/**
 * The end is left out, so a time on the border of two adjoining periods belongs only to the
 * second.
 */
const isWithin = ({ start, end }: Period, time: number) => time >= start && time < end
/**
 * Serves as column head and as key of the words, so both must come from here. The date stands
 * first, which makes the sort go by day.
 */
const halfDayOf = ({ date, session }: Mark) => `${date} ${SESSION_LABELS[session]}`

function scoreCells(school: SchoolDb, { event, points, higherBetter }: Series): CsvCell[] {
  // The built-in catalogue is asked first, then the school's own items; if neither knows the
  // event, its key is the label.
  const { label = event, unit = '' } = findSubEvent(event) ?? school(customItems).get(event) ?? {}
  const scores = points.map(({ score }) => score)
  // Relies on the points being in order of time.
  const [first, last] = [scores[0], scores.at(-1)]
  const cells = [label, unit, scores.length, first, last]
  // With no known direction neither a best nor a gain can be told; two nulls keep the row at full
  // width.
  if (higherBetter === undefined) return [...cells, null, null]
  // The best is worked out anew, as the points were cut to the period. Where lower is better, 9.2,
  // 8.8, 9.0 gives 8.8.
  return [
    ...cells,
    higherBetter ? Math.max(...scores) : Math.min(...scores),
    trainingGain(first, last, higherBetter),
  ]
}
