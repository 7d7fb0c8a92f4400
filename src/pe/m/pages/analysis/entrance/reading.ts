/*
 * Reads the entrance part of a feed into filters, warnings and findings. It first settles on the
 * records of one standard, then narrows them by class, test and sex, aggregates what is left into
 * rows and analyses those. The analysis goes to `entrancePeople` and then, with the people, to
 * `entranceFindings`. When no rows are left it still returns the filters, so that another choice
 * can be made.
 */
import { groupBy } from '../../../../../kit/group-by.ts'
import { textOf } from '../../../../../kit/plain-data.ts'
import type { AnalysisFeed, FeedEntranceRecord } from '../../../../analysis/feed/feed.ts'
import { type EntranceGroup, entranceGroups } from '../../../../analysis/feed/summaries.ts'
import { ENGINES } from '../../../../analysis/rules/engines.ts'
import { PE_M_ANALYSIS_EVIDENCE } from '../../../../analysis/rules/evidence/pe-m-analysis-evidence.ts'
import { PE_M_ANALYSIS } from '../../../../analysis/rules/pe-m-analysis.ts'
import { byClass, bySex, byValue, kept, oneOf, type Picks } from '../filters.ts'
import { DUPLICATE_STUDENT, joined, type Reading } from '../findings.ts'
import { entranceFindings } from './findings.ts'
import { entrancePeople, testOf } from './people.ts'
import { STANDARDS } from './standards.ts'

const DEMO_HAS_NO_TOTALS =
  '演示数据每人每次只抽 3 个项目，凑不齐计入总分的项目（台州市计 4 项），所以只有单项分和差距，没有总分。'

const classOf = ({ classId, className }: FeedEntranceRecord) => ({
  id: textOf(classId),
  name: textOf(className),
})

const labelOf = ({ region, cohort }: EntranceGroup) =>
  `${STANDARDS.getRegion(region)?.name ?? (region || '地区未填')} ${cohort ? `${cohort} 届` : '届别未填'}`

export function readEntrance(feed: AnalysisFeed, picks: Picks): Reading {
  const groups = entranceGroups(feed.entrance.records)
  // Two groups can share a region and cohort and so read the same; just then the standard's id is
  // added to tell them apart.
  const hasTwin = (group: EntranceGroup) =>
    groups.some((other) => other !== group && labelOf(other) === labelOf(group))
  const { item: group, filter } = oneOf(
    groups,
    {
      key: 'standard',
      label: '标准',
      id: ({ key }) => key,
      words: (known) => joined(labelOf(known), hasTwin(known) ? known.standardId : ''),
      classes: ({ records }) => records.map(classOf),
    },
    picks,
  )
  if (!group) return { filters: [], warnings: [] }

  // The three filters are built from all records of the group and applied together below, so
  // choosing a class does not shorten the list of tests.
  const classes = byClass(group.records, classOf, picks.class)
  const tests = byValue(group.records, { key: 'test', label: '测次', of: testOf }, picks)
  const sexes = bySex(group.records, picks)
  const filters = [filter, tests.filter, classes.filter, sexes.filter]
  const rows = PE_M_ANALYSIS.aggregateEntranceRecords(kept(group.records, [classes, tests, sexes]))
  if (rows.length === 0) return { filters, warnings: classes.warnings }

  // With the region or cohort blank no lookup is made, and the analysis gets null for the
  // standard.
  const standard = group.region && group.cohort ? STANDARDS.getStandard(group.region, group.cohort) : null
  const analysis = PE_M_ANALYSIS.analyzeEntrance(standard, rows, ENGINES)
  const title = joined(classes.chosen || '全部班级', sexes.chosen, tests.chosen, labelOf(group))
  // Passes the unfiltered records of the group, because a story also covers tests that the filters
  // hide.
  const people = entrancePeople(analysis, standard, group.records)
  // Grouped by test first: a student who appears in two tests is normal, twice in the same one is
  // not.
  const twiceInOneTest = [...groupBy(rows, testOf).values()].some(PE_M_ANALYSIS_EVIDENCE.duplicateStudent)
  const unbound = analysis._ana?.students.filter(({ std_pending }) => std_pending).length
  // A condition that does not hold leaves false, 0 or undefined in the list, and the filter at the
  // end keeps just the strings.
  const warnings = [
    ...classes.warnings,
    analysis.error,
    twiceInOneTest && DUPLICATE_STUDENT,
    unbound && `有 ${unbound} 人次不是按本机这一版标准登记的，没有重新判分；其已有总分只供核对。`,
    feed.source.kind === 'synthetic' && analysis.summary?.valid === 0 && DEMO_HAS_NO_TOTALS,
  ].filter((warning) => typeof warning === 'string')
  return { filters, warnings, findings: entranceFindings(title, analysis, standard, people) }
}
