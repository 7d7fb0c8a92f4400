import type { AnalysisFeed } from '../../../analysis/feed/feed.ts'
import { PE_M_ANALYSIS_EVIDENCE } from '../../../analysis/rules/evidence/pe-m-analysis-evidence.ts'
import type { SourceNote } from '../../../analysis/rules/evidence/source-note.ts'
import type { AnalysisKind } from '../../score-page/analysis-route.ts'
import { readEntrance } from './entrance/reading.ts'
import type { Picks } from './filters.ts'
import { readFinal } from './final/reading.ts'
import type { Reading } from './findings.ts'
import { readFitness } from './fitness/reading.ts'
import { gapsOf, type Selection } from './sources/selection.ts'
import { readTeam } from './team/reading.ts'

interface Business {
  name: string
  read(feed: AnalysisFeed, picks: Picks): Reading
}

export const BUSINESSES: Readonly<Record<AnalysisKind, Business>> = {
  fitness: { name: '体质健康', read: readFitness },
  final: { name: '期末成绩', read: readFinal },
  entrance: { name: '体育中考', read: readEntrance },
  team: { name: '训练队', read: readTeam },
}

/** One business of one source under one choice of filters: what is on the screen, and what a report is made of. */
export interface Shown extends Omit<Reading, 'warnings'> {
  state: 'read' | 'unreadable' | 'not covered'
  business: AnalysisKind
  selection: Selection
  source: SourceNote
  /** What limits the numbers. */
  caveats: string[]
  /** Label and value of the source and of each filter that narrows. */
  scope: Record<string, string>
}

export function show(selection: Selection, business: AnalysisKind, picks: Picks): Shown {
  const source = PE_M_ANALYSIS_EVIDENCE.sourceInfo(selection.feed, selection.label)
  const frame = { business, selection, source, filters: [], caveats: [], scope: { 来源: source.label } }
  if (selection.covers && selection.covers !== business) return { ...frame, state: 'not covered' }
  try {
    const { warnings, ...reading } = BUSINESSES[business].read(selection.feed, picks)
    const chosen = reading.filters.flatMap(({ label, options }) =>
      options
        .filter((option) => option.chosen && Object.values(option.picks).some(Boolean))
        .map((option) => [label, option.label]),
    )
    return {
      ...frame,
      ...reading,
      state: 'read',
      caveats: [...gapsOf(selection.feed, business), ...warnings],
      scope: { ...frame.scope, ...Object.fromEntries(chosen) },
    }
  } catch {
    // Nothing has looked inside the rows of a file.
    return { ...frame, state: 'unreadable' }
  }
}
