/*
 * Turns a finished analysis of an entrance exam batch into a report snapshot, without scoring
 * anything anew. The rows are first split into confirmed and pending, which gives the headline
 * counts and the warnings. Statistics by class, project and full score are copied from the input
 * as they stand, while the tables of persons are built row by row. `isUnbound` and `isOfficial`
 * decide throughout whether a total may be presented as confirmed, so counts and row states agree.
 */
import { entryOf, type Fields, fieldsOf, isSet, rowsOf } from '../../../kit/plain-data.ts'
import type { ReportSection, ReportSnapshot } from '../snapshot.ts'
import {
  type DetailedMeta,
  overview,
  type Person,
  percentPoints,
  personTables,
  show,
  snapshotOf,
  table,
  textsOf,
} from './frame.ts'

export interface EntranceInput {
  /** The entrance core's analysis of a batch: `students`, `summary`, `classes`. */
  batch: object
  standard?: object | null
  /** Statistics by project. */
  items?: readonly object[]
  /** Groups by full score, each `max` and `bands`. */
  bands?: readonly object[]
}

const SOURCE =
  '来源：体育中考 analysis() 的按记录绑定标准重放结果。无标准锚点或快照的行标待核对；保留原始值和已有折算值，不套用当前标准重新计分。'
const UNBOUND = '标准未绑定，待核对'

/**
 * The order must match the cells that `personOf` and `itemRows` produce; the columns naming the
 * person are not listed here.
 */
const COLUMNS = {
  total: ['已有总分', '满分', '状态', '标准来源', '待补或待核对原因'],
  items: ['项目', '原始成绩', '已有折算分', '待核对原因'],
}

/** A row is one test of one student. Nothing without rows. */
export function entrance(input: EntranceInput, meta?: DetailedMeta): ReportSnapshot | undefined {
  const { batch, standard, items, bands } = fieldsOf(input)
  const { students, summary, classes } = fieldsOf(batch)
  const rows = rowsOf(students)
  if (rows.length === 0) return undefined
  const unbound = rows.filter(isUnbound).length
  // A total alone is not enough. Pending therefore holds both unbound rows with a total and bound
  // rows without one: of four rows with one unbound and one lacking its total, 2 are valid and 2
  // pending.
  const valid = rows.filter((row) => isSet(row['total']) && !isUnbound(row)).length
  const pending = rows.length - valid
  // Renamed because this is the analysis's own count, which may include unbound totals and so
  // differ from `valid` above.
  const { valid: analysed, average, max, min } = fieldsOf(summary)
  const projects = rowsOf(fieldsOf(standard)['projects'])
  const people = rows.map((row) => personOf(row, projects))
  const onUnbound = `有 ${unbound} 行标准未绑定；其历史总分只供核对，不能作为已确认计分结论。`
  return snapshotOf(
    {
      module: '体育中考',
      rows: rows.length,
      valid,
      pending,
      unit: '人次',
      denominator: `可确认总评 ${valid} 人次；同一学生的不同测次分别列出，现有分析统计与分带是只读参考，可能含 ${unbound} 行未绑定标准的历史总分`,
      kpis: [{ label: '已有总评均分', value: show(average) }],
      warnings: unbound > 0 ? [SOURCE, onUnbound] : [SOURCE],
      sections: [
        overview('entrance-overview', [
          ['记录行数', rows.length],
          ['可确认总评', valid],
          ['待补/待核对', pending],
          ['现有分析有效总评（含历史待核对口径）', show(analysed)],
          ['现有分析均分（只读参考）', show(average)],
          ['现有分析最高分', show(max)],
          ['现有分析最低分', show(min)],
        ]),
        classTable(classes),
        itemTable(items),
        bandTable(bands),
        ...personTables('entrance', COLUMNS, people, meta),
      ],
    },
    meta,
  )
}

function classTable(classes: unknown): ReportSection {
  // The arrow keeps `map` from passing the index as the second argument of `show`, which is the
  // text for a lacking value.
  const rows = rowsOf(classes).map(({ label, count, valid, pending, average }) =>
    [label, count, valid, pending, average].map((value) => show(value)),
  )
  return table(
    'entrance-classes',
    '班级统计（沿用已有分析）',
    ['班级', '总人数', '有效人数', '待补/待核对', '均分'],
    rows,
  )
}

function itemTable(items: unknown): ReportSection {
  const rows = rowsOf(items).map(({ name, project_id, n, avgScore, scoreRate, stdLabel }) => [
    show(name, show(project_id)),
    show(n),
    show(avgScore),
    percentPoints(scoreRate),
    show(stdLabel, '当前分析口径'),
  ])
  return table(
    'entrance-items',
    '项目统计（沿用已有分析）',
    ['项目', '有效人数', '均分', '得分率', '统计口径'],
    rows,
  )
}

function bandTable(groups: unknown): ReportSection {
  const rows = rowsOf(groups).map(({ max, bands }) => {
    const { n, missing, weak, avg, youRate, youLiangRate, passRate } = fieldsOf(bands)
    return [
      ...[max, n, missing, weak, avg].map((value) => show(value)),
      ...[youRate, youLiangRate, passRate].map(percentPoints),
    ]
  })
  // Five plain figures and then three rates, in the order in which the cells are put together
  // above.
  const columns = ['满分', '已有总分人数', '缺项待补', '低于已有及格线', '均分', '优秀率', '优良率', '及格率']
  return table('entrance-bands', '分满分口径统计（现有分组，只读参考）', columns, rows)
}

/**
 * Both flags must be exactly false. A row that lacks them does not count as official, even with an
 * official score.
 */
function isOfficial({ std_bound, std_pending, official_score, total }: Fields): boolean {
  return std_bound === false && std_pending === false && isSet(official_score) && isSet(total)
}

/**
 * A pending flag outweighs everything else. A row without either flag is not unbound; one with
 * `std_bound` false escapes only through an official total.
 */
function isUnbound(row: Fields): boolean {
  return row['std_pending'] === true || (row['std_bound'] === false && !isOfficial(row))
}

function personOf(row: Fields, projects: readonly Fields[]): Person {
  const { name, className, class_name, total, max_score } = row
  // An unbound total is still shown, such as 38, and the state beside it marks it as unconfirmed.
  // The fallback text appears only where there is no total.
  return {
    name,
    className: className || class_name,
    total: [show(total, isUnbound(row) ? '待核对' : '待补录'), show(max_score, '待核对'), ...standingOf(row)],
    items: itemRows(row, projects),
  }
}

/** State, source of the standard, and reason. */
function standingOf(row: Fields): string[] {
  // Unbound and official rows get a fixed reason, and their `rule_blocked` and `missing` entries
  // are not shown here. Other rows list both, joined, or a dash when there are none.
  const { total, std_source, rule_blocked, missing } = row
  if (isUnbound(row)) return ['待核对', show(std_source, '未知'), UNBOUND]
  if (isOfficial(row)) return ['官方录入总分', '官方分', '官方总分已录入；单项标准未绑定']
  const reasons = [...textsOf(rule_blocked), ...textsOf(missing)]
  return [isSet(total) ? '已有总评' : '待补录', show(std_source), show(reasons.join('；'))]
}

function itemRows(row: Fields, projects: readonly Fields[]): string[][] {
  const raw = fieldsOf(row['raw'])
  const scores = fieldsOf(row['scores'])
  const lacking = textsOf(row['project_missing'])
  // Entries of `missing` only cast doubt on a line that exists already; unlike `project_missing`,
  // they add no line of their own.
  const doubted = [...lacking, ...textsOf(row['missing'])]
  // Today's standard must not name the projects of a row that was scored under another.
  const named = row['std_bound'] === true && row['std_source'] === 'current' ? projects : []
  // The set gives one line to a project found in several places, in the order raw, scores,
  // lacking. Group markers are dropped since they name no single project.
  return [...new Set([...Object.keys(raw), ...Object.keys(scores), ...lacking])]
    .filter((key) => key && !key.startsWith('optional_groups:'))
    .map((key) => {
      // Without a match, as for rows not scored under the current standard, the project's key
      // stands in for its name.
      const project = named.find(({ project_id }) => project_id === key)
      const score = entryOf(scores, key)
      const entered = [show(project?.['name'], key), show(entryOf(raw, key), '缺项')]
      if (isUnbound(row)) return [...entered, show(score, '待核对'), UNBOUND]
      const unscored = isSet(score) ? '—' : '未折算'
      return [...entered, show(score, '待折算'), doubted.includes(key) ? '缺项或规则待核对' : unscored]
    })
}
