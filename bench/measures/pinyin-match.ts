/*
 * Builds 2,000 names by a fixed rule and times the search for one dictated name among them. The
 * pinyin index is made once, outside the run.
 */
import table from '../../src/pe/m/score-entry/pinyin/data/pinyin-data.json'
import { pinyinIndex } from '../../src/pe/m/score-entry/pinyin/keys.ts'
import { matchNames } from '../../src/pe/m/score-entry/pinyin/match.ts'
import type { CodeMeasure } from '../measure.ts'

const STUDENTS = 2000

/** A dictated name among the students of a large school, whose rows the page builds anew for each search. */
const pinyinMatch: CodeMeasure = {
  of: `one name among ${STUDENTS} students`,
  limit: { value: 5 },
  prepare() {
    const keysOf = pinyinIndex(table)
    const names = schoolOf(STUDENTS)
    return {
      run: () =>
        matchNames(
          '汪晓明',
          names.map((name, at) => ({ name, refKey: `s${at}` })),
          keysOf,
        ),
    }
  },
}

export default pinyinMatch

function schoolOf(size: number): string[] {
  // Number 27 gives 赵, 芳 and 磊 (indexes 7, 1 and 7). The names repeat after 520, so several
  // students share one. 汪 is not among the surnames, so the searched name has no exact match.
  const surnames = '王李张刘陈杨黄赵吴周徐孙马朱胡郭何林罗高'
  const given = '伟芳娜敏静丽强磊军洋勇艳杰娟涛明超秀霞平刚桂英晓雨欣'
  return Array.from(
    { length: size },
    (_, at) => `${surnames[at % 20]}${given[Math.floor(at / 20) % 26]}${given[(at * 7) % 26]}`,
  )
}
