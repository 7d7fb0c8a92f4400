import { analyze } from '../../../src/pe/final/scoring/analysis.ts'
import { rejudge } from '../../../src/pe/final/scoring/rejudge.ts'
import type { CodeMeasure } from '../../measure.ts'

const STUDENTS = 2000

const GRADES = { 优秀: 95, 良好: 85, 及格: 70, 需努力: 60 }

const ITEMS = [
  measured('50米', 's', 7.5, 0.2),
  measured('800米', 'minsec', 190, 6),
  measured('跳绳', 'count', 180, -6),
  measured('立定跳远', 'cm', 250, -5),
  { name: '篮球运球', criterion: 'graded', maxScore: 100, weight: 10, table: { '': Object.entries(GRADES) } },
  { name: '课堂表现', maxScore: 100, weight: 10 },
]

/** Scoring a school's term-end batch from its raw results and totalling it, against storing and reading it. */
const finalBatch: CodeMeasure = {
  of: `term-end batch of ${STUDENTS}`,
  limit: { times: 8 },
  prepare() {
    const batch = { items: ITEMS, students: Array.from({ length: STUDENTS }, (_, i) => student(i)) }
    return {
      run: () => analyze(batch.items, rejudge(batch.items, batch.students).next),
      reference: () => JSON.parse(JSON.stringify(batch)),
    }
  },
}

export default finalBatch

/** Twenty steps for each sex, as in the national tables. */
function measured(name: string, unit: string, best: number, step: number) {
  const ladder = (first: number) =>
    Array.from({ length: 20 }, (_, rung) => [Number((first + rung * step).toFixed(1)), 100 - rung * 5])
  const table = { 男: ladder(best), 女: ladder(best + 2 * step) }
  return { name, unit, criterion: 'measure', maxScore: 100, weight: 20, table }
}

/** Without scores yet, so that every result is a change. */
function student(i: number) {
  return {
    student_uid: `stu-${i}`,
    name: `学生${i}`,
    className: `${1 + (i % 9)}年级${1 + (i % 5)}班`,
    gender: i % 2 ? '男' : '女',
    raws: {
      '50米': (7.4 + (i % 40) / 10).toFixed(1),
      '800米': `${3 + (i % 2)}:${10 + (i % 50)}`,
      跳绳: String(70 + (i % 120)),
      立定跳远: String(150 + (i % 100)),
      篮球运球: Object.keys(GRADES)[i % 4],
      课堂表现: String(60 + (i % 41)),
    },
    scores: {},
  }
}
