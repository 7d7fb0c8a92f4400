/*
 * Draws the top of the final score page: the class bar with a chip for each item of the exam, and
 * a folded part with exam, date, a way to the analysis and the deletion of a student's submitted
 * results. What is shown is read from the signals of `session.book`; changes are asked of
 * `session.choice`, which may refuse them. Whether the settings are unfolded is state of the head
 * itself, and a successful change of exam folds them again.
 */
import '../../../../../kit/ui/controls/field.css'
import { useComputed } from '@preact/signals'
import { useLayoutEffect, useRef, useState } from 'preact/hooks'
import { browserEnv } from '../../../../../kit/env/browser-env.ts'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { Dialog } from '../../../../../kit/ui/layers/dialog.tsx'
import type { ProjectChip } from '../../../score-entry/selection/bar.tsx'
import { analysisAddress, leaveAnalysisRoute } from '../../../score-page/analysis-route.ts'
import { ClassBar, type ScorePlace } from '../../../score-page/frame.tsx'
import type { SessionProps } from '../session.ts'
import { nameOf } from '../work/exams.ts'
import { batchSchemeText } from './results.ts'

interface Props extends SessionProps {
  place: ScorePlace
  /** Given where more projects can be set up on the computer. */
  onSetUp: (() => void) | undefined
}

/** Class, exam and item. */
export function EntryHead({ session, place, onSetUp }: Props) {
  const { book, choice, exams } = session
  const [open, setOpen] = useState(false)
  const exam = book.exam.value
  // The chosen chip is found by identity, so `book.item` has to hold one of the very objects in
  // `exam.items`; an equal copy would leave every chip off.
  const chips: ProjectChip[] = exam.items.map((item) => ({
    label: nameOf(item),
    on: item === book.item.value,
    onPress: () => choice.switchItem(item),
  }))
  // An empty list rather than undefined, so that it can be spread after the item chips in either
  // case. The entry for setting up is a plain action and is never shown as chosen.
  const setUp = onSetUp
    ? [{ label: '＋ 测试项目', attrs: { id: 'final-project-setup' }, onPress: onSetUp }]
    : []
  const more = (
    <button
      type="button"
      class="final-more"
      aria-label="考试与日期"
      aria-expanded={open}
      title={nameOf(exam)}
      onClick={() => setOpen(!open)}
    >
      {exams.length > 1 ? (
        <span>
          <small>考试</small>
          <b id="final-batch-label">{nameOf(exam)}</b>
        </span>
      ) : (
        <b>更多设置</b>
      )}
      <Icon name="expand_more" />
    </button>
  )
  return (
    <div class="score-context m-block">
      <ClassBar
        place={place}
        step="project"
        side={more}
        projects={{ label: '期末成绩项目', chips: [...chips, ...setUp] }}
        extra={open && <ExamSettings session={session} onChosen={() => setOpen(false)} />}
      />
      <OtherDay session={session} />
    </div>
  )
}

/** Results keep their sheet on the day of the first, and the field that shows it is folded away. */
function OtherDay({ session }: SessionProps) {
  // An empty text means that there is no other day to name, and then no line is drawn.
  const date = session.otherDay.value
  return date ? <p class="m-muted">日期 {date}</p> : null
}

function ExamSettings({ session, onChosen }: SessionProps & { onChosen(): void }) {
  const { book, choice, exams, roster } = session
  const { className, classId } = roster
  const [asking, setAsking] = useState(false)
  const exam = book.exam.value
  // Each key typed makes a new sheet. Read through a computed, the date redraws the settings when
  // the day changes, not with every digit.
  const date = useComputed(() => book.sheet.value.date).value
  return (
    <div class="m-card final-form">
      <b id="final-batch-full">当前考试：{nameOf(exam)}</b>
      <div id="final-void-entry">
        <button type="button" id="final-void-open" class="m-link" onClick={() => setAsking(true)}>
          删除某位学生的已提交成绩
        </button>
      </div>
      <p id="final-scheme-hint" class="m-muted">
        {batchSchemeText(exam)}
      </p>
      {exams.length > 1 && (
        <label>
          考试
          <select
            id="final-batch-select"
            class="m-input"
            aria-label="期末考试"
            value={exams.indexOf(exam)}
            onChange={({ currentTarget: list }) => {
              // The options are drawn in the order of `exams`, so the index of the chosen one
              // leads straight to its exam.
              const chosen = exams[list.selectedIndex]
              // The browser has already moved the list when this runs. If the switch is refused,
              // no state changes and nothing is redrawn, so the old choice has to be put back by
              // hand; the settings then stay open.
              if (chosen && choice.switchBatch(chosen)) onChosen()
              else list.selectedIndex = exams.indexOf(exam)
            }}
          >
            {exams.map((one, at) => (
              <option key={one.id} value={at}>
                {[nameOf(one), one.date].filter(Boolean).join(' · ')}
              </option>
            ))}
          </select>
        </label>
      )}
      <label>
        日期
        <input
          id="final-date"
          class="m-input"
          type="date"
          aria-label="期末成绩日期"
          value={date}
          onChange={({ currentTarget: field }) => {
            // As with the list of exams, a refused day is still standing in the field and is
            // replaced by the one last drawn.
            if (!choice.chooseDate(field.value)) field.value = date
          }}
        />
      </label>
      <a
        id="go-analysis"
        class="m-link"
        href={analysisAddress(className)}
        onClick={() =>
          leaveAnalysisRoute(browserEnv(), { kind: 'final', from: 'records', className, classId })
        }
      >
        查看分析（期末总分组成/计分口径/定位）
      </a>
      {asking && <NameQuestion onName={session.voidByName} onClose={() => setAsking(false)} />}
    </div>
  )
}

function NameQuestion({ onName, onClose }: { onName(name: string): void; onClose(): void }) {
  const field = useRef<HTMLInputElement>(null)
  // Runs once, as soon as the field is in the document, so that the name can be typed without a
  // tap.
  useLayoutEffect(() => field.current?.focus(), [])
  const answer = () => {
    // Read before `onClose`, which makes the settings drop this dialog together with its field.
    // The text is handed on as typed, even when it is empty.
    const name = field.current?.value ?? ''
    onClose()
    onName(name)
  }
  return (
    <Dialog title="删除某位学生的已提交成绩" onClose={onClose}>
      <label class="m-block">
        要删除哪一位学生的期末成绩？输入姓名：
        <input class="m-input" autocomplete="off" ref={field} />
      </label>
      <Button onPress={answer}>确定</Button>
      <Button look="ghost" onPress={onClose}>
        取消
      </Button>
    </Dialog>
  )
}
