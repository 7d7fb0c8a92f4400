/*
 * Parses one small district workbook whose columns hold the edge cases, and compares the complete
 * tables. The order matters: parsing must fail while no spreadsheet library is set, and once set,
 * the library stays in the reader module.
 */
import { utils } from '@e965/xlsx'
import { expect, test } from 'vitest'
import { FitCore } from '../fitness-core.ts'

/** A sheet of score columns, each with the results to its right. */
function sheet(columns: { grade?: string; header?: string; results: unknown[] }[]): unknown[][] {
  // The last row checks that a score of 0 enters no ladder: its results 0 and 1.75 are dropped.
  const scores = [100, 90, 60, 0]
  return [
    columns.flatMap(({ grade = null }) => [grade, null]),
    columns.flatMap(({ header = null }) => ['得分', header]),
    ...scores.map((score, i) => columns.flatMap(({ results }) => [score, results[i] ?? null])),
  ]
}

test('reads the ladders of a district workbook', () => {
  const workbook = {
    SheetNames: ['男查分表'],
    Sheets: {
      男查分表: sheet([
        { grade: '小一', results: [] },
        { results: [] },
        { results: [1700, 1600, 1500, 0] },
        { grade: '小 五', header: '跳绳加分', results: [40, 20, 10] },
        { grade: '小五', header: '跳绳(分/个)', results: ['１５０', 140, 100] },
        { header: '50米×8(min)', results: [0, 1.5, 1.39, 1.75] },
        { header: '仰卧起坐', results: [50, 40, 30] },
        { header: '肺活量', results: [4000, 3000] },
        { header: '足球绕杆(秒)', results: [9, 10, 11] },
      ]),
    },
  }
  expect(() => FitCore.parseLookupTables(workbook)).toThrow('spreadsheet library')
  // The sheets here are rows already, so `sheet_to_json` just hands them back.
  FitCore.setXLSX({ utils: { ...utils, sheet_to_json: (rows) => rows as unknown[][] } })

  const ladder = (...results: number[]) => results.map((result, i) => [result, [100, 90, 60][i]])
  // Grade 1 has no item headers, so vital capacity is found at its usual offset 5; offset 7 would
  // reach into grade 5. There, vital capacity has only two results and makes no ladder, and the
  // time 1.5 means 1 min 50 s, or 110,000 ms.
  expect(FitCore.parseLookupTables(workbook)).toEqual({
    1: {
      1: { vital_capacity_ml: ladder(1700, 1600, 1500) },
      5: {
        rope_skip_1min: ladder(150, 140, 100),
        shuttle_run_50x8_ms: ladder(0, 110_000, 99_000),
        situps_1min: ladder(50, 40, 30),
        football_dribble_20m_s: ladder(9, 10, 11),
      },
    },
    2: {},
  })
})
