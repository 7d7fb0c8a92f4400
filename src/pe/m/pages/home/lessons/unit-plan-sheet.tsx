/*
 * Shows a class's unit plan as plain text in a sheet, and offers a second sheet for picking the
 * class whose unit is to be read. The chosen lesson number, held in state as text, ties the two
 * halves of the plan sheet together: lessonChoices turns the lessons into options, and lessonText
 * looks the chosen number up again in the same list on each render. Choosing changes that local
 * number and leaves the unit as it is.
 */
import { useState } from 'preact/hooks'
import { textOf } from '../../../../../kit/plain-data.ts'
import { Sheet } from '../../../../../kit/ui/layers/sheet.tsx'
import { lessonsOf, type UnitLesson, type UnitPlanState } from '../../../shell/schedule/units.ts'
import type { ClassPlan } from './class.ts'

export interface UnitPlanSheetProps {
  className: string
  unit: UnitPlanState
  onClose: () => void
}

/** The lessons of a class's unit, to be read. Nothing counts as taught by being looked at. */
export function UnitPlanSheet({ className, unit, onClose }: UnitPlanSheetProps) {
  // useState takes this value on the first render alone, so a later change of unit.next does not
  // move the choice in a sheet that is already open.
  const [no, choose] = useState(textOf(unit.next?.no))
  const { heading, text } = lessonText(unit, no)
  return (
    <Sheet
      title={`${className || '本班'} · ${unit.progress.unitTitle || '课纲通教案'}`}
      cancel="关闭教案"
      onClose={onClose}
    >
      <div class="m-block unit-plan">
        <p class="m-muted">{unitNote(unit)}</p>
        {unit.progress.mobileTruncated === true && (
          <p class="m-muted">手机版仅显示节选，完整提取文本请回电脑查看。</p>
        )}
        <select
          class="m-input"
          aria-label="查看课时"
          value={no}
          onChange={({ currentTarget }) => choose(currentTarget.value)}
        >
          {!unit.next && <option value="">选择历史课时</option>}
          {lessonChoices(unit).map((choice) => (
            <option key={choice.no} value={choice.no}>
              {choice.label}
            </option>
          ))}
        </select>
        <h3>{heading}</h3>
        <p class="unit-plan-text">{text}</p>
      </div>
    </Sheet>
  )
}

export interface UnitPlanListProps {
  classes: readonly ClassPlan[]
  onPick: (className: string, unit: UnitPlanState) => void
  onClose: () => void
}

/** Which class's unit is to be read. */
export const UnitPlanList = ({ classes, onPick, onClose }: UnitPlanListProps) => (
  <Sheet
    title="选择班级教案"
    cancel="关闭"
    actions={classes.map(({ className, unit }, at) => ({
      key: String(at),
      label: `${className} · ${unit.progress.unitTitle || '课纲通教案'}`,
    }))}
    onPick={(key) => {
      // The key is the index given out in actions, so "1" leads back to classes[1]. A key without
      // an entry in the list gives undefined, and the pick is dropped.
      const picked = classes[Number(key)]
      if (picked) onPick(picked.className, picked.unit)
    }}
    onClose={onClose}
  />
)

interface LessonText {
  heading: string
  text: string
}

/** Where the class stands in the unit, and what may be missing on the phone. */
function unitNote({ completed, next }: UnitPlanState): string {
  // completed is tested first, so a finished unit gets the finished wording even if it still
  // carries a next lesson.
  const stand = completed
    ? '本单元已完成，可选择历史课时查看。'
    : next
      ? `按老师已确认进度，下一课建议为第 ${next.no} 课时。`
      : '当前进度没有可对应的下一课正文，请到电脑核对。'
  return `${stand}导入或查看不会自动记为已上。手机显示纯文本，完整提取文本和原 Word 请在电脑核对。`
}

/** The unit's lessons to choose from. */
function lessonChoices({ progress }: UnitPlanState): { no: string; label: string }[] {
  // The option value has to go through textOf just as in lessonText, because the two are compared
  // as strings there.
  return lessonsOf(progress).map((lesson) => ({
    no: textOf(lesson.no),
    label: `第${textOf(lesson.no)}课时 · ${textOf(lesson.content).slice(0, 28)}`,
  }))
}

/** The text of the lesson with this number; of none, when the unit leaves open which it is. */
function lessonText(unit: UnitPlanState, no: string): LessonText {
  // Taking two matches tells a single hit from an ambiguous one. With lessons numbered 1, 2, 2,
  // the choice "1" finds its lesson, while "2" finds two and falls through to the fallback text.
  // An empty choice matches nothing, not even a lesson whose own number comes out empty.
  const [lesson, another] = lessonsOf(unit.progress).filter((row) => no !== '' && textOf(row.no) === no)
  if (lesson && !another) {
    return { heading: `第 ${no} 课时 · ${lesson.content || '教学内容待核对'}`, text: bodyOf(lesson) }
  }
  return unit.completed
    ? { heading: '本单元已完成', text: '请选择历史课时查看教学内容。' }
    : { heading: '下一课正文待核对', text: '本班没有可对应的下一课正文；请在电脑核对进度与教案。' }
}

function bodyOf({ detail, content, goals, keyQuestion, slysd }: UnitLesson): string {
  // Empty parts are dropped before joining, so a missing one leaves no blank line. These parts
  // count when detail is empty, and the notice about the bare skeleton comes last.
  const parts = [content, goals, keyQuestion, slysd].map(textOf).filter(Boolean)
  return textOf(detail) || parts.join('\n') || '原导入只保存了课时骨架，请在电脑重新导入 Word。'
}
