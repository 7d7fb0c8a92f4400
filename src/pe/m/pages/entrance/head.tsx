/*
 * Draws the top of the page: the choice of class, sex, project and region, and a button that opens
 * details of the standard. What is chosen lives in the session's `choice` and `book`; these
 * components read it and pass taps on, so a highlight moves only when the session has taken the
 * change. Only whether the details are open is kept here.
 */
import { useState } from 'preact/hooks'
import type { Env } from '../../../../kit/env/env.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { Sheet } from '../../../../kit/ui/layers/sheet.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { appliesTo } from '../../../entrance/standard.ts'
import { analysisAddress, leaveAnalysisRoute } from '../../score-page/analysis-route.ts'
import { ClassBar, type ScorePlace } from '../../score-page/frame.tsx'
import { classNote } from './opening/cards.tsx'
import type { Exam } from './opening/exam.ts'
import { regionLine, standardWarning } from './opening/standard-choice.ts'
import { enterSmartly } from './records/smart-entry.ts'
import type { EntranceSession } from './session.ts'

interface ChoiceProps {
  session: EntranceSession
  place: ScorePlace
  changeRegion(): void
}

/** Class, boys or girls, project, and the standard that they are scored by. */
export function ExamChoice({ session, place, changeRegion }: ChoiceProps) {
  // `choice` takes the requests and `book` holds the project that is really current, which is why
  // a chip is lit by the latter.
  const { exam, choice, book } = session
  const warning = standardWarning(exam.standard)
  // Each project gets its index before the filter, so `data-i` is its place in the whole list. If
  // the second of three does not apply to the chosen sex, the chips carry 0 and 2.
  const chips = exam.projects
    .map((project, at) => ({ project, at }))
    .filter(({ project }) => appliesTo(project, choice.sex.value))
    .map(({ project, at }) => ({
      label: project.name,
      on: project === book.project.value,
      attrs: { 'data-i': String(at) },
      // Passes the project object itself, the same one that is compared by identity to light the
      // chip.
      onPress: () => choice.chooseProject(project),
    }))
  // The region button asks `mayChangeRegion` first, and `changeRegion` runs only when the answer
  // is yes. The warning takes up no room when the standard gives none.
  return (
    <div class="score-context m-block">
      <ClassBar
        place={place}
        step="project"
        classNote={classNote}
        side={<SexSwitch choice={choice} />}
        projects={{ label: '中考项目，左右滑动查看更多', chips }}
      />
      <div class="entrance-region">
        <button
          type="button"
          id="region-change"
          title="更改地区和届别"
          onClick={() => choice.mayChangeRegion() && changeRegion()}
        >
          <span id="region-line">{regionLine(exam)}</span>
          <b>更改</b>
        </button>
        <button type="button" class="m-link" id="smart-start" onClick={() => enterSmartly(session)}>
          智能录入
        </button>
      </div>
      {warning && <Notice tone="warn">{warning}</Notice>}
    </div>
  )
}

/**
 * Holds no state: both the class and `aria-pressed` come from `choice.sex`, so the look and what a
 * screen reader says cannot differ. The sex chosen here also decides which project chips are
 * listed.
 */
function SexSwitch({ choice }: Pick<EntranceSession, 'choice'>) {
  const chosen = choice.sex.value
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and widths of its own
    <div class="m-switch" id="g" role="group" aria-label="选择男生或女生项目">
      {(['男', '女'] as const).map((sex) => (
        <button
          key={sex}
          type="button"
          class={sex === chosen ? 'on' : undefined}
          data-g={sex}
          aria-pressed={sex === chosen}
          onClick={() => choice.chooseSex(sex)}
        >
          {sex}生
        </button>
      ))}
    </div>
  )
}

/** What the standard is, and the way to the analysis. */
export function MoreButton({ env, exam }: { env: Pick<Env, 'session' | 'clock'>; exam: Exam }) {
  // The sheet is mounted only while this is true, so closing it removes its content altogether.
  const [open, setOpen] = useState(false)
  // Title and full score may be empty: the sheet then falls back to 体育中考, and a full score of 0 or
  // none shows as a question mark.
  const { title, region_name, cohort_year, max_score } = exam.standard
  // The name goes into the address of the analysis; on a press both name and id are handed to
  // `leaveAnalysisRoute`.
  const { className, classId } = exam.roster
  return (
    <>
      <button type="button" class="entrance-more" aria-label="评分标准与分析" onClick={() => setOpen(true)}>
        <Icon name="more_horiz" />
      </button>
      {open && (
        <Sheet title={title || '体育中考'} cancel="关闭" onClose={() => setOpen(false)}>
          <div class="m-block">
            <p>
              地区与届别：{region_name}，{cohort_year} 届，满分 {max_score || '?'}
            </p>
            <p class="m-muted">手机按所选地区试算。发送的每条成绩都带标准编号，由电脑按相同标准核对。</p>
            <Button
              id="go-analysis"
              look="ghost"
              href={analysisAddress(className)}
              onPress={() =>
                leaveAnalysisRoute(env, { from: 'records', kind: 'entrance', className, classId })
              }
            >
              查看分析（目标差距/提分优先级）
            </Button>
          </div>
        </Sheet>
      )}
    </>
  )
}
