import {
  type BoardOptions,
  type GradeEntry,
  gradeBoard,
  nearMisses,
} from '../score-entry/live-grade/board.ts'
import { type LiveGradeData, LiveGradePanel } from '../score-entry/live-grade/panel.tsx'

export interface LiveGradeProps extends BoardOptions, Omit<LiveGradeData, 'board' | 'near'> {
  /** One for each student who counts, scored and judged (`judge`) by the page's own standard. */
  entries: readonly GradeEntry[]
}

/**
 * What the latest result is worth, the class in figures, and who is close to the next grade; nothing without an
 * entry or a latest result. Put it below everything that is tapped: its height changes.
 */
export function LiveGrade({ entries, lines, total, ...panel }: LiveGradeProps) {
  const isEmpty = entries.length === 0 && !panel.latest?.judge
  return (
    <div id="live-grade-root" hidden={isEmpty}>
      {!isEmpty && (
        <LiveGradePanel {...panel} board={gradeBoard(entries, { lines, total })} near={nearMisses(entries)} />
      )}
    </div>
  )
}
