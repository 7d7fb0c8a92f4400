/*
 * Draws a view from top to bottom: heading, project, scores and notes. It keeps no state: presses
 * go out through the callbacks, and the chosen chip changes only when a view with another filter
 * comes in. Once a view has ended, the refresh button is left out, because nothing more will be
 * read.
 */
import { TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { ScoreList } from '../list/score-list.tsx'
import type { ScoreFilter } from './merge.ts'
import type { ReadbackList, ReadbackView } from './mirror.ts'

export interface ReadbackPanelProps {
  view: ReadbackView
  onRefresh: () => void
  onFilter: (filter: ScoreFilter) => void
}

/** What the computer holds of this project, what waits on the phone, and who is missing. */
export const ReadbackPanel = ({ view, onRefresh, onFilter }: ReadbackPanelProps) => (
  <div class="m-block">
    <SectionHead title="电脑上的成绩">
      {!view.ended && <TextButton onPress={onRefresh}>刷新</TextButton>}
    </SectionHead>
    {view.project && <p class="m-muted">{view.project}</p>}
    {view.list && <Scores {...view.list} onFilter={onFilter} />}
    <div role="status">
      {view.notes.map((note) => (
        <p key={note} class="m-muted">
          {note}
        </p>
      ))}
    </div>
  </div>
)

/**
 * An empty selection gets its own sentence only under a filter other than 'all'. Under 'all' an
 * empty list still goes to ScoreList, so that the summary is passed on as well.
 */
const Scores = ({
  filter,
  filters,
  records,
  summary,
  onFilter,
}: ReadbackList & Pick<ReadbackPanelProps, 'onFilter'>) => (
  <>
    <ChipRail label="按本班本项目的记录状态筛选">
      {filters.map((choice) => (
        <Chip key={choice.filter} chosen={choice.filter === filter} onPress={() => onFilter(choice.filter)}>
          {choice.label}
        </Chip>
      ))}
    </ChipRail>
    {filter !== 'all' && records.length === 0 ? (
      <p class="m-muted">本班本项目没有此状态的学生，可切换查看全部。</p>
    ) : (
      <ScoreList records={records} summary={summary} />
    )}
  </>
)
