/*
 * Reads the final batches of a feed under the teacher's picks and lays the result out as filters,
 * warnings and findings. One batch is chosen first, then narrowed by class and sex, and only the
 * remaining students go to the rules. Everything shown afterwards comes from that one analysis.
 * Groups, results and people refer to each other by position, so the order of the students must
 * stay the same from the analysis to the last table.
 */
import { groupBy } from '../../../../../kit/group-by.ts'
import { textOf } from '../../../../../kit/plain-data.ts'
import type { AnalysisFeed, FeedFinalBatch, FeedFinalStudent } from '../../../../analysis/feed/feed.ts'
import { ENGINES } from '../../../../analysis/rules/engines.ts'
import { PE_M_ANALYSIS_EVIDENCE } from '../../../../analysis/rules/evidence/pe-m-analysis-evidence.ts'
import type { FinalBatchAnalysis } from '../../../../analysis/rules/final/analysis.ts'
import { PE_M_ANALYSIS } from '../../../../analysis/rules/pe-m-analysis.ts'
import { PE_DETAILED_DATA } from '../../../../report/detailed/pe-detailed-data.ts'
import { byClass, bySex, kept, oneOf, type Picks } from '../filters.ts'
import {
  type Cell,
  DUPLICATE_STUDENT,
  entries,
  type Findings,
  fold,
  type Group,
  joined,
  type KeyNumber,
  nameOf,
  type Person,
  pending,
  percent,
  positions,
  type Reading,
  type Section,
  shares,
  shown,
  type Tone,
  table,
  text,
} from '../findings.ts'
import { finalPeople, unitWord } from './people.ts'

/**
 * Class ids and names become text here, so that the comparisons in the filters are made between
 * strings.
 */
const classOf = ({ classId, className }: FeedFinalStudent) => ({
  id: textOf(classId),
  name: textOf(className),
})

const labelOf = ({ name, id }: FeedFinalBatch) => textOf(name) || textOf(id) || '未命名批次'

export function readFinal(feed: AnalysisFeed, picks: Picks): Reading {
  const { item: batch, filter } = oneOf(
    feed.final.batches,
    {
      key: 'finalBatch',
      label: '批次',
      id: ({ id }) => textOf(id),
      words: (known) => joined(labelOf(known), known.date),
      // Lets a picked class steer the choice of batch when no batch has been picked.
      classes: ({ students }) => students.map(classOf),
    },
    picks,
  )
  // The choice falls back to the last batch, so this happens only when the feed has no batches.
  if (!batch) return { filters: [], warnings: [] }
  // Both filters take their options from the whole batch and not from each other's result. Picking
  // a class therefore doesn't remove a sex from the choices.
  const classes = byClass(batch.students, classOf, picks.class)
  const sexes = bySex(batch.students, picks)
  const students = kept(batch.students, [classes, sexes])
  // The batch is copied with fewer students, so the feed keeps its full list. All averages and
  // rates then count the chosen students only, while the marks for namesakes below still come from
  // the full batch.
  const analysis = PE_M_ANALYSIS.analyzeFinalBatch({ ...batch, students }, ENGINES)
  const title = joined(classes.chosen || '全部班级', sexes.chosen, labelOf(batch))
  return {
    filters: [filter, classes.filter, sexes.filter],
    warnings: [
      ...classes.warnings,
      ...(PE_M_ANALYSIS_EVIDENCE.duplicateStudent(students) ? [DUPLICATE_STUDENT] : []),
    ],
    findings: analysis.empty ? undefined : findingsOf(title, analysis, finalPeople(analysis, batch.students)),
  }
}

/** From the best down. */
const LEVELS = new Map<string, Tone | undefined>([
  ['优秀', 'good'],
  ['良好', undefined],
  ['及格', 'warn'],
  ['待提升', 'bad'],
  ['未达已设等级', 'bad'],
])

/**
 * Empty when the engine gave no results, so callers can go through the list without a check.
 */
const resultsOf = ({ _ana }: FinalBatchAnalysis) => _ana?.students ?? []

function findingsOf(title: string, analysis: FinalBatchAnalysis, people: Person[]): Findings {
  const levels = levelGroups(analysis)
  const results = resultsOf(analysis)
  // These positions are used to pick from `people`, which follows `rawStudents`. The results must
  // therefore stand in that same order, or a tap would open other students.
  const valid = positions(results, ({ total }) => total !== null)
  const waiting = positions(results, ({ total }) => total === null)
  return {
    title,
    keyNumbers: keyNumbers(analysis, levels),
    sections: [totals(analysis, levels), items(analysis), ...classes(analysis)],
    groups: [
      { key: 'valid', label: '有效总评', note: '各项都有得分，是均分和各率的分母。', rows: valid },
      ...levels,
      { key: 'pending', label: '待补录', note: '还缺项目得分或评分配置，不算 0 分。', rows: waiting },
    ],
    people,
    // Runs only when a detailed report is asked for, on the same analysis as the screen.
    detailed: (meta) => PE_DETAILED_DATA.final({ analysis: forDetailedReport(analysis) }, meta),
  }
}

/** Without a scheme the engine has not run: the report still lists every raw result. */
function forDetailedReport(analysis: FinalBatchAnalysis): object {
  // The order of the spreads matters. Engine values replace the bare items and summary, and the
  // student list then replaces the engine's own, adding the class name from the row at the same
  // position. A class name already in a result wins.
  const { _ana, _items, rawStudents } = analysis
  return {
    items: _items,
    summary: { valid: 0, pending: analysis.pending },
    ..._ana,
    students: resultsOf(analysis).map((result, at) => ({ className: rawStudents[at]?.className, ...result })),
    originalStudents: rawStudents,
  }
}

function levelGroups(analysis: FinalBatchAnalysis): Group[] {
  // Without grade lines there is no level to group by, and the totals show a sentence in place of
  // a chart.
  if (!analysis.gradeConfigured) return []
  const results = resultsOf(analysis)
  // Students without a total are left out here; one with a total but no level word falls under
  // 未定级.
  const reached = groupBy(
    positions(results, ({ total }) => total !== null),
    (at) => results[at]?.level || '未定级',
  )
  // The set puts the known levels first, from the best down, then other words in the order they
  // were met; levels nobody reached are dropped. If 及格, 优秀 and 未定级 were met in that order, the
  // result is 优秀, 及格, 未定级 with the keys `level-0` to `level-2`. A key is thus a place in this list
  // and may mean another level under other filters.
  const words = [...new Set([...LEVELS.keys(), ...reached.keys()])].filter((word) => reached.has(word))
  return words.map((word, at) => ({
    key: `level-${at}`,
    label: word,
    note: '按这一批的等级线。',
    rows: reached.get(word) ?? [],
  }))
}

function keyNumbers(
  { n, avgTotal, maxTotal, levelsMeta, pending: waiting }: FinalBatchAnalysis,
  levels: Group[],
): KeyNumber[] {
  // Level shares are counted out of the valid totals and not out of all students: 3 of 8 valid
  // gives 37.5%, even in a batch of 10. With no valid total the share is a dash.
  const valid = levelsMeta.den
  return [
    {
      label: '平均总评',
      value: shown(avgTotal),
      basis: joined(`${valid} 人`, maxTotal && `满分 ${maxTotal}`),
      group: 'valid',
    },
    { label: '有效总评', value: String(valid), basis: levelsMeta.text, group: 'valid' },
    {
      label: '待补录',
      value: String(waiting),
      basis: `${waiting}/${n}`,
      group: 'pending',
      tone: waiting ? 'warn' : undefined,
    },
    ...levels.map(({ key, label, rows }) => ({
      label,
      value: percent(rows.length, valid),
      basis: `${rows.length}/${valid}`,
      group: key,
    })),
  ]
}

/**
 * The levels are the same array that the key numbers and groups use, so the counts agree in all
 * three places.
 */
function totals(analysis: FinalBatchAnalysis, levels: Group[]): Section {
  const { formula, note, levelsText, rawStudents } = analysis
  const counts = levels.map(({ label, rows }) => [label, rows.length, LEVELS.get(label)] as const)
  // The class comes from the raw row at the same position as the result, not from the result
  // itself.
  const studentRow = ({ total, level, name }: ReturnType<typeof resultsOf>[number], at: number): Cell[] => [
    nameOf({ name }),
    shown(total),
    total === null ? pending('待补录') : level,
    shown(rawStudents[at]?.className),
  ]
  return {
    title: '总评',
    blocks: [
      counts.length > 0 ? shares('总评等级', counts) : text(levelsText),
      entries([
        {
          title: formula ? `计分口径：${formula}` : '暂时没有总评',
          text: note,
          tone: formula ? undefined : 'warn',
        },
      ]),
      fold('逐人总评', () => table(['姓名', '总评', '等级', '班级'], resultsOf(analysis).map(studentRow))),
    ],
  }
}

function items({ items: rows, n }: FinalBatchAnalysis): Section {
  // Items without a score rate get no bar, since a bar of 0 would read as a bad result. They still
  // have their row in the table below.
  const rated = rows.flatMap((row) => (row.scoreRate === null ? [] : { ...row, scoreRate: row.scoreRate }))
  const bars = rated.map((row) => ({
    label: textOf(row.name),
    value: row.scoreRate,
    text: `${row.scoreRate}%（${row.n} 人）`,
  }))
  // Only a count above 0 is marked as open; a plain 0 means nothing is left to do.
  const open = (count: number): Cell => (count > 0 ? pending(String(count)) : '0')
  // The note and the first block test the same condition, so the words match what the bars
  // measure. Once any item has a rate, the bars show score rates on a fixed scale of 100; until
  // then they show how many of the `n` students have a raw value.
  return {
    title: '各项目',
    note: bars.length > 0 ? '横条是得分率：平均得分占该项满分的比例。' : '横条是已录入原始成绩的人数。',
    blocks: [
      bars.length > 0
        ? { kind: 'chart', label: '各项得分率', bars, max: 100, whole: 100 }
        : {
            kind: 'rates',
            rates: rows.map(({ name, nRaw }) => ({ label: textOf(name), num: nRaw, den: n })),
          },
      table(
        [
          '项目',
          '均分',
          '满分',
          '权重',
          '计入总评',
          '有得分',
          '有原始值',
          '缺项',
          '待判',
          '超范围',
          '原始值单位',
        ],
        rows.map((row) => [
          textOf(row.name),
          ...[row.avgScore, row.maxScore, row.weight, row.contribution, row.n, row.nRaw].map(shown),
          ...[row.missing, row.pending, row.invalid].map(open),
          shown(unitWord(row.unit)),
        ]),
      ),
    ],
  }
}

function classes({ _ana }: FinalBatchAnalysis): Section[] {
  // Without engine results there are no class rows, and the section drops out.
  const rows = (_ana?.classStats ?? []).map((row) =>
    [row.className, row.valid, row.pending, row.average].map(shown),
  )
  // A single class would only repeat the totals above, so the table needs at least two.
  return rows.length > 1
    ? [{ title: '各班', blocks: [table(['班级', '有效总评', '待补录', '均分'], rows)] }]
    : []
}
