import { render } from 'preact'
import { publish } from '../../../../kit/publish.ts'
import { markup } from '../../../../kit/ui/markup.ts'
import { type GradeBoard, type GradeEntry, gradeBoard, nearMisses } from './board.ts'
import { FITNESS_LINES, fitnessScore, isLowerBetter, judge, type LiveGradeJudgement } from './judge.ts'
import {
  type BoardProps,
  ClassBoard,
  LatestResult,
  type LiveGradeData,
  LiveGradePanel,
  NearMisses,
  type NearProps,
  type ResultProps,
} from './panel.tsx'
import { gapText, rawText } from './text.ts'

/** Tells, while results come in, what they are worth and what is missing. It scores nothing and keeps nothing. */
export const PE_LIVE_GRADE = publish('PE_LIVE_GRADE', {
  FITNESS_LINES,
  isLowerBetter,
  fitnessScore,
  judge,
  board: gradeBoard,
  near: nearMisses,
  gapText,
  rawText,
  judgeHtml: (judgement: LiveGradeJudgement | null | undefined, options: Omit<ResultProps, 'judge'> = {}) =>
    markup(<LatestResult judge={judgement} {...options} />),
  boardHtml: (board: GradeBoard | null | undefined, options: Omit<BoardProps, 'board'> = {}) =>
    markup(<ClassBoard board={board} {...options} />),
  nearHtml: (near: readonly GradeEntry[] | null | undefined, options: Omit<NearProps, 'near'> = {}) =>
    markup(<NearMisses near={near} {...options} />),
  /** Draws the panel into the element and shows it; what has not changed is not touched. */
  render(element: HTMLElement | null | undefined, data: LiveGradeData): void {
    if (!element) return
    render(<LiveGradePanel {...data} />, element)
    element.hidden = false
  },
})
