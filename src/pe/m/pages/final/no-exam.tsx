/*
 * Fills the entry screen's place with an explanation and two buttons while there is no exam.
 * Wording and links depend on whether the page runs in local mode, and the main button on what can
 * be done next; it opens one of the shared folds rather than leaving the page.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { BlockedState } from '../../../../kit/ui/status/empty-state.tsx'
import { pageLink } from '../../score-entry/page-link.ts'
import { PE_SCORE_ENTRY } from '../../score-entry/score-entry.tsx'
import { ClassBar, type ScorePlace } from '../../score-page/frame.tsx'
import { TimingLeftHere } from '../../score-page/run/left-here.tsx'
import type { Folds } from './workspace/folds.ts'

interface Props {
  place: ScorePlace
  folds: Folds
  /** Projects can be set up on the computer. */
  maySetUp: boolean
}

/** In place of the entry screen while the computer has no exam: the ways to one. */
export function NoExam({ place, folds, maySetUp }: Props) {
  // Only the exact value true means local mode; a missing setting leads to the computer's wording
  // and link.
  const isLocal = place.config.__local === true
  // A missing roster and an empty one are treated alike: without set-up rights, both lead to
  // choosing a score file.
  const hasStudents = !!place.roster?.students.length
  const withStudents = isLocal
    ? '用手机名单建考试，或导入成绩文件。'
    : '选好项目后，请等电脑成绩册确认收到，再逐人录入。'
  return (
    <>
      <ClassBar place={place} step="project" />
      <TimingLeftHere />
      <BlockedState
        kind="no-batch"
        icon="assignment"
        calm
        title={isLocal ? '先建立测试项目' : '这个班还没有测试项目'}
        message={hasStudents ? withStudents : '先导入成绩文件，或在电脑准备好班级名单后刷新。'}
      >
        {maySetUp ? (
          <Button onPress={() => folds.reveal('setUp')}>设置测试项目</Button>
        ) : hasStudents ? (
          <Button onPress={() => folds.reveal('manual')}>用手机建考试并设定项目</Button>
        ) : (
          <Button onPress={() => folds.reveal('batches')}>选择成绩文件建考试</Button>
        )}
        <Button look="ghost" href={isLocal ? pageLink('local-roster') : PE_SCORE_ENTRY.connectionUrl()}>
          {isLocal ? '管理手机里班级与名单' : '去连接电脑'}
        </Button>
      </BlockedState>
    </>
  )
}
