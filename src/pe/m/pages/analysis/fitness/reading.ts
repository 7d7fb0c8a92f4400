/*
 * Turns the fitness batches of a feed into what the analysis page shows: filters, warnings and
 * findings. `readFitness` picks one batch, narrows it by class, sex and date, and analyses the
 * rows that are left, with the bound or the plain analyser according to the feed's source. When
 * another batch is picked as well, their comparison goes in front of the other sections. Without a
 * batch nothing comes back but empty lists; an empty analysis still gives the filters, so that the
 * picks can be changed.
 */
import { textOf } from '../../../../../kit/plain-data.ts'
import type { AnalysisFeed, FeedFitnessBatch, FeedFitnessRecord } from '../../../../analysis/feed/feed.ts'
import { ENGINES } from '../../../../analysis/rules/engines.ts'
import { PE_M_ANALYSIS_EVIDENCE } from '../../../../analysis/rules/evidence/pe-m-analysis-evidence.ts'
import { PE_M_ANALYSIS } from '../../../../analysis/rules/pe-m-analysis.ts'
import { batchLabelOf } from '../../../../analysis/statistics/result-source.ts'
import { byClass, bySex, byValue, type Filter, kept, oneOf, type Picks } from '../filters.ts'
import { DUPLICATE_STUDENT, joined, type Reading } from '../findings.ts'
import { comparisonSection } from './comparison.ts'
import { fitnessFindings } from './findings.ts'
import { fitnessPeople } from './people.ts'

const classOf = ({ classId, class_text }: FeedFitnessRecord) => ({
  id: textOf(classId),
  name: textOf(class_text),
})

/**
 * A batch without a label goes by its id, and one without either still gets words to be listed
 * under.
 */
const labelOf = (batch: FeedFitnessBatch) => batchLabelOf(batch) || textOf(batch.batch_id) || '未命名批次'

/** A filter changes who is counted, and nobody's score. */
const engines = { ...ENGINES, alreadyScored: new WeakMap() }

export function readFitness(feed: AnalysisFeed, picks: Picks): Reading {
  const { batches } = feed.fitness
  const { item: batch, filter } = oneOf(
    batches,
    {
      key: 'fitnessBatch',
      label: '批次',
      id: ({ batch_id }) => textOf(batch_id),
      words: labelOf,
      classes: ({ records }) => records.map(classOf),
    },
    picks,
  )
  if (!batch) return { filters: [], warnings: [] }

  const classes = byClass(batch.records, classOf, picks.class)
  const sexes = bySex(batch.records, picks)
  const dates = byValue(
    batch.records,
    { key: 'date', label: '日期', of: (row) => textOf(row.test_date) },
    picks,
  )
  // Left out by object, not by id, so the chosen batch is not offered for comparison with itself.
  const others = batches.filter((other) => other !== batch)
  const against = others.find(({ batch_id }) => textOf(batch_id) === picks.against)
  const filters = [filter, classes.filter, sexes.filter, dates.filter, againstFilter(others, against)]
  // A copy: the feed's own batch keeps all its rows, which `fitnessPeople` gets below beside the
  // narrowed ones.
  const narrowed = { ...batch, records: kept(batch.records, [classes, sexes, dates]) }

  // Only the app's own queue is trusted to be scored already: a file could name any rules.
  const bound = feed.source.kind === 'native-queue'
  const analyze = bound ? PE_M_ANALYSIS.analyzeBoundFitnessBatch : PE_M_ANALYSIS.analyzeFitnessBatch
  const analysis = analyze(narrowed, engines)
  if (analysis.empty) return { filters, warnings: classes.warnings }

  const title = joined(classes.chosen || '全部班级', sexes.chosen, dates.chosen, labelOf(batch))
  const people = fitnessPeople(analysis, narrowed, bound, batch.records)
  const findings = fitnessFindings(title, analysis, bound, people)
  if (against) {
    // The class and sex picks hold for the other batch too. The date pick does not, since its
    // choices come from the rows of the chosen batch.
    const other = { ...against, records: kept(against.records, [classes, sexes]) }
    // Asked of the two whole batches, not of their narrowed copies: the last resort of `isEarlier`
    // looks them up in `batches` by object, and a copy is not in there.
    const [earlier, later] = isEarlier(against, batch, batches) ? [other, narrowed] : [narrowed, other]
    const compare = bound ? PE_M_ANALYSIS.compareBoundFitnessBatches : PE_M_ANALYSIS.compareFitnessBatches
    const sideOf = (side: FeedFitnessBatch) => ({
      label: labelOf(side),
      // Handed over as a function, so that a side is analysed only when the section asks for it.
      analyze: () => analyze(side, engines),
    })
    findings.sections.unshift(
      comparisonSection(compare(earlier, later, engines), sideOf(earlier), sideOf(later)),
    )
  }
  const { error } = analysis.scoreReport
  const warnings = [
    ...classes.warnings,
    ...(error ? [`判分没有完成（${error}），下面只是已判出部分的统计。`] : []),
    ...(PE_M_ANALYSIS_EVIDENCE.duplicateStudent(narrowed.records) ? [DUPLICATE_STUDENT] : []),
  ]
  return { filters, warnings, findings }
}

function againstFilter(others: readonly FeedFitnessBatch[], against: FeedFitnessBatch | undefined): Filter {
  const options = others.map((other) => ({
    label: labelOf(other),
    chosen: other === against,
    picks: { against: textOf(other.batch_id) },
  }))
  // Chosen also when the pick names no batch that is there.
  const none = { label: '不对比', chosen: !against, picks: { against: '' } }
  return { label: '对比', options: others.length > 0 ? [none, ...options] : [] }
}

/** By date, else by school year and term, else as the feed lists them. */
function isEarlier(
  one: FeedFitnessBatch,
  other: FeedFitnessBatch,
  all: readonly FeedFitnessBatch[],
): boolean {
  // A key decides only when both batches have it and differ in it. The values are compared as
  // text: '2024-09-01' comes before '2025-03-01', while two equal dates leave it to the school
  // year.
  for (const key of ['test_date', 'school_year', 'term'] as const) {
    const [its, others] = [textOf(one[key]), textOf(other[key])]
    if (its && others && its !== others) return its < others
  }
  return all.indexOf(one) < all.indexOf(other)
}
