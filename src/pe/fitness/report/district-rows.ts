/*
 * Lays out the district's sheet of a primary grade as two header rows and one row per student.
 * Both sides walk the same groups of columns, which `groupsOf` chooses by grade, so they stay
 * aligned as long as each group returns as many cells as it has sub-heads. The five identity
 * columns in front are listed separately in the header and in the row and must be changed
 * together.
 */
import { msToLookupNum } from '../clock-text.ts'
import type { ItemKey, Scheme } from '../items.ts'
import type { FitnessDetailRecord, FitnessItemValue } from '../record.ts'
import type { Cell } from './cell.ts'

/** Columns under one header of the district's template. */
interface Group {
  header: string | null
  subHeads: readonly (string | null)[]
  cells(record: FitnessDetailRecord): (Cell | undefined)[]
}

const RESULT_SCORE_WORD = ['成绩', '得分', '等级']

/** The two header rows of a primary grade's sheet. */
export function gradeHeaderAoa(grade: number): Cell[][] {
  const groups = groupsOf(grade)
  const identity = ['序号', '班级', '姓名', '性别', '学籍辅号']
  // A group's header stands over its first column only, with null over the rest, and the identity
  // columns have null in the second row.
  return [
    [
      ...identity,
      ...groups.flatMap(({ header, subHeads }) => subHeads.map((_, i) => (i === 0 ? header : null))),
    ],
    [...identity.map(() => null), ...groups.flatMap(({ subHeads }) => subHeads)],
  ]
}

/** A student's row under those headers. */
export function gradeRowAoa(record: FitnessDetailRecord, seq: number, grade: number): Cell[] {
  // With a class number the label joins grade and class, so grade 5 and class 2 give `52`; without
  // one the class text stands in. The student number loses a leading G.
  const cells = [
    seq,
    record.class_no == null ? record.class_text : `${grade}${record.class_no}`,
    record.match?.name,
    record.gender ?? '',
    String(record.student_uid ?? '').replace(/^G/i, ''),
    ...groupsOf(grade).flatMap((group) => group.cells(record)),
  ]
  // Turns only undefined and null into an empty cell, so a result or score of 0 is still written.
  return cells.map((cell) => cell ?? null)
}

/** The headers are the template's own, down to its mixed brackets and line breaks. */
function groupsOf(grade: number): Group[] {
  // The order of this list is the order of the columns. Body mass index shows the rounded value
  // before the raw one, the reverse of `resultOf`.
  const groups = [
    measure('身高（cm）', 'height_cm'),
    measure('体重(kg)', 'weight_kg'),
    { ...scored('体重指数', 'bmi', ({ value, raw }) => value ?? raw), subHeads: ['BMI', '得分', '等级'] },
    scored('肺活量(ml)', 'vital_capacity_ml'),
    scored('50米跑(s)', 'run_50m_s'),
    scored('坐位体前屈(cm)', 'sit_and_reach_cm'),
    scored('跳绳(分/个)', 'rope_skip_1min'),
  ]
  // Grades 1 and 2 end here with a single total; higher grades carry a national and a city total
  // instead.
  if (grade <= 2) return [...groups, ROPE_BONUS, total('总评', 'single')]

  groups.push(scored('仰卧起坐(分/个)', 'situps_1min'))
  if (grade >= 5) groups.push(scored('50米×8(min)', 'shuttle_run_50x8_ms', ({ raw }) => msToLookupNum(raw)))
  groups.push(
    ROPE_BONUS,
    total('总评\n（国家权重）', 'national'),
    scored('20米足球绕杆运球射门（s)', 'football_dribble_20m_s', ({ raw }) => raw),
    total(grade === 3 ? '总评（市区权重）' : '总评\n（市区权重）', 'city'),
  )
  // Grade 6 has one more column, without header or content, which makes 39 columns against the 38
  // of grade 5.
  if (grade === 6) groups.push({ header: null, subHeads: [null], cells: () => [null] })
  return groups
}

const ROPE_BONUS: Group = {
  header: '跳绳(加分项)',
  subHeads: ['成绩', '成绩', '得分'],
  // The order here is raw, grade, score, unlike the groups made by `scored`, which end with the
  // grade.
  cells({ items }) {
    const { raw, grade, score } = items?.rope_skip_bonus ?? {}
    return [raw, grade, score]
  },
}

const resultOf = ({ raw, value }: FitnessItemValue) => raw ?? value

function measure(header: string, item: ItemKey): Group {
  return { header, subHeads: [null], cells: ({ items }) => [resultOf(items?.[item] ?? {})] }
}

function scored(header: string, item: ItemKey, shown = resultOf): Group {
  const cells: Group['cells'] = ({ items }) => {
    const value = items?.[item] ?? {}
    return [shown(value), value.score, value.grade]
  }
  return { header, subHeads: RESULT_SCORE_WORD, cells }
}

function total(header: string, scheme: Scheme): Group {
  const cells: Group['cells'] = (record) => [record.total?.[scheme]?.score, record.total?.[scheme]?.grade]
  return { header, subHeads: ['总分', '等级'], cells }
}
