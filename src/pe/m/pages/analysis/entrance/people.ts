/*
 * Makes the people of the page from an entrance analysis, one for each test, and supplies the text
 * helpers that the findings tables share. A story is built when its function is called:
 * `allTestsOf` takes the student's rows from the full records, analyses them again and sorts them.
 * `storyOf` then sets the tests side by side, one column each, and `trendOf` sums up the change. A
 * test without a student uid is not joined with others and gets a story of its own.
 */
import { entryOf, isSet, textOf } from '../../../../../kit/plain-data.ts'
import type { FeedEntranceRecord } from '../../../../analysis/feed/feed.ts'
import { ENGINES } from '../../../../analysis/rules/engines.ts'
import type { EntranceAnalysis } from '../../../../analysis/rules/entrance/analysis.ts'
import type { EntranceAnalysisRow } from '../../../../analysis/rules/entrance/rows.ts'
import { PE_M_ANALYSIS_EVIDENCE } from '../../../../analysis/rules/evidence/pe-m-analysis-evidence.ts'
import { PE_M_ANALYSIS } from '../../../../analysis/rules/pe-m-analysis.ts'
import { projectLine } from '../../../../entrance/analysis/sheet-lines.ts'
import type { MaybeStandard } from '../../../../entrance/batch/batch-analysis.ts'
import type { AnalyzedRecord } from '../../../../entrance/record.ts'
import { isTimed, rawNumber } from '../../../../entrance/scoring/raw-result.ts'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import { msToClock } from '../../../../fitness/clock-text.ts'
import { toHundredth } from '../../../../fitness/rounding.ts'
import {
  type Cell,
  entries,
  joined,
  nameOf,
  type Person,
  pending,
  type Story,
  shown,
  signed,
  table,
  text,
} from '../findings.ts'

/** One test of one student; scored unless the analysis was refused. */
export type Test = Partial<AnalyzedRecord> & Pick<AnalyzedRecord, 'raw'>

export const testOf = ({ test_date, batch }: { test_date?: unknown; batch?: unknown }): string =>
  joined(test_date, batch)

export function testsOf({ _ana, rawRows }: EntranceAnalysis): Test[] {
  // Raw rows stand in when there is no scored batch. Their score fields are taken off, so that
  // `totalCell` shows no total which this analysis did not give.
  return _ana?.students ?? rawRows.map(({ scores, total, max_score, referenceTotal, ...row }) => row)
}

/**
 * The pending mark comes before the total: a total of 35 under a pending standard still appears,
 * but in a pending cell.
 */
export const totalCell = ({ total, std_pending }: Test): Cell =>
  std_pending ? pending(joined(total, '待核对')) : isSet(total) ? shown(total) : pending('无总分')

/** Long times as minutes and seconds, everything else with its unit. */
export function resultText(project: EntranceProject, raw: unknown): string {
  // A value that cannot be read as a number is shown as it was entered.
  const value = rawNumber(project, raw)
  if (value === null) return textOf(raw)
  // The value is in seconds, so 75 goes to the clock as 75000 ms, while 59 keeps its unit. The
  // trim removes the space left over by an empty unit.
  return isTimed(project) && value >= 60
    ? shown(msToClock(value * 1000))
    : `${value} ${textOf(project.unit)}`.trim()
}

/** The engine names what a total lacks by the id of a project or a group. */
function lackText(lack: string, standard: MaybeStandard): string {
  // `optional_groups:2` gives "2". With no match `exec` returns null, and the empty array leaves
  // `optional` undefined.
  const [, optional] = /^optional_groups:(\d+)/.exec(lack) ?? []
  if (optional) return `${optional} 个选考项目`
  const named = standard?.projects.filter(
    ({ project_id, group_id }) => project_id === lack || group_id === lack,
  )
  // A group id can match several projects, which are then named as alternatives. If it matches
  // none, the id itself is shown.
  return named?.map(({ name }) => name).join('或') || lack
}

/** Names a test's results in the words of the standard, where it knows the project. */
export function resultsOf(test: Test, standard: MaybeStandard, records: readonly FeedEntranceRecord[] = []) {
  return Object.entries(test.raw)
    .filter(([, raw]) => isSet(raw))
    .map(([id, raw]) => {
      const project = standard?.projects.find(({ project_id }) => project_id === id)
      const line = project && projectLine(project, test)
      // Takes the name from the standard, else from the first record of that project, else the id.
      // `||` is needed for the second step, since `textOf` can give an empty string.
      const name =
        line?.name ?? (textOf(records.find(({ project_id }) => project_id === id)?.project_name) || id)
      // Without `std_bound` a result is still named by the standard, but no distance to the next
      // grade is given.
      const gap = test.std_bound ? line?.gap : undefined
      return {
        name,
        result: project ? resultText(project, raw) : textOf(raw),
        score: entryOf(test.scores, id),
        gap,
      }
    })
}

/** One for each test. Its story has all tests of the student in `records`, whichever one is filtered for. */
export function entrancePeople(
  analysis: EntranceAnalysis,
  standard: MaybeStandard,
  records: readonly FeedEntranceRecord[],
): Person[] {
  // Scoring all of the student's tests against the one standard puts their totals on the same
  // footing.
  const allTestsOf = (uid: string): Test[] => {
    const rows: EntranceAnalysisRow[] = PE_M_ANALYSIS.aggregateEntranceRecords(records).filter(
      (row) => row.student_uid === uid,
    )
    const tests = testsOf(PE_M_ANALYSIS.analyzeEntrance(standard, rows, ENGINES))
    // `testOf` puts the date first, and `storyOf` and `trendOf` count on this order when they take
    // the last test as the latest. The sort changes just the analysis made here, not the one the
    // page shows.
    return tests.sort((a, b) => testOf(a).localeCompare(testOf(b)))
  }
  return testsOf(analysis).map((test) => {
    const uid = textOf(test.student_uid)
    return {
      name: nameOf(test),
      note: joined(test.className, test.gender, testOf(test)),
      identified: uid !== '',
      story: () => storyOf(uid ? allTestsOf(uid) : [test], standard, records),
    }
  })
}

function storyOf(tests: Test[], standard: MaybeStandard, records: readonly FeedEntranceRecord[]): Story {
  const latest = tests.at(-1) ?? { raw: {} }
  const results = tests.map((test) => resultsOf(test, standard, records))
  // Results are matched by name across the tests. One without this project gets a dash, so that
  // each cell stays under its own test.
  const projectRow = (name: string): Cell[] => [
    name,
    ...results.map((list) => {
      const found = list.find((result) => result.name === name)
      return found ? found.result + (isSet(found.score) ? `（${textOf(found.score)} 分）` : '') : '—'
    }),
  ]
  // Collects the names in order of first appearance: a test with A and B, then one with B and C,
  // gives rows A, B, C.
  const projects = [...new Set(results.flat().map(({ name }) => name))]
  const gaps = (results.at(-1) ?? []).flatMap(({ name, gap }) => (gap ? { title: name, text: gap } : []))
  const lacking = [...(latest.rule_blocked ?? []), ...(latest.missing ?? [])]
  // A total under a pending standard is kept out of the headline number; the table below still
  // shows it, marked as pending.
  const confirmed = latest.std_pending ? null : latest.total
  return {
    title: joined(nameOf(latest), latest.className),
    keyNumbers: [
      {
        label: '最近总分',
        value: shown(confirmed),
        basis: isSet(confirmed) ? `满分 ${shown(latest.max_score)}` : '不计 0 分',
      },
      { label: '测次', value: String(tests.length), basis: '同一标准下' },
    ],
    sections: [
      {
        title: '各次成绩',
        note:
          lacking.length > 0
            ? `最近一次还缺：${lacking.map((lack) => lackText(textOf(lack), standard)).join('；')}`
            : undefined,
        blocks: [
          table(
            ['项目', ...tests.map((test) => textOf(test.batch || test.test_date) || '测次未填')],
            [
              ['日期', ...tests.map(({ test_date }) => shown(test_date))],
              ...projects.map(projectRow),
              ['总分', ...tests.map(totalCell)],
            ],
          ),
          ...(tests.length > 1 ? [text(trendOf(tests))] : []),
        ],
      },
      ...(gaps.length > 0 ? [{ title: '离下一档还差多少', blocks: [entries(gaps)] }] : []),
    ],
  }
}

function trendOf(tests: Test[]): string {
  const [first, last] = [tests[0], tests.at(-1)]
  // No difference is worked out unless the tests are found comparable, as a change between unlike
  // totals would say nothing about progress.
  if (!PE_M_ANALYSIS_EVIDENCE.entranceComparable(tests, textOf(first?.student_uid))) {
    return '这几次的总分、标准版本或所选项目不能一致核对，只并排对照，不判断进退。'
  }
  // Rounding removes the residue of decimal subtraction: 30.3 - 30.1 gives 0.1999…, which becomes
  // 0.2. Tests between the first and the last play no part.
  return `从第一次到最近一次，总分变化 ${signed(toHundredth(Number(last?.total) - Number(first?.total)))} 分。`
}
