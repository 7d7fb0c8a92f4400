import { useState } from 'preact/hooks'
import { Sheet } from '../../../../../kit/ui/sheet.tsx'
import { textOf } from '../../../shell/schedule/days.ts'
import type { UnitPlanState } from '../../../shell/schedule/units.ts'
import type { ClassPlan } from './class.ts'
import { lessonChoices, lessonText, unitNote } from './unit-plan-text.ts'

export interface UnitPlanSheetProps {
  className: string
  unit: UnitPlanState
  onClose: () => void
}

/** The lessons of a class's unit, to be read. Nothing counts as taught by being looked at. */
export function UnitPlanSheet({ className, unit, onClose }: UnitPlanSheetProps) {
  const [no, choose] = useState(textOf(unit.next?.no))
  const { heading, text } = lessonText(unit, no)
  return (
    <Sheet
      title={`${className || '本班'} · ${unit.progress.unitTitle || '课纲通教案'}`}
      cancel="关闭"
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
      const picked = classes[Number(key)]
      if (picked) onPick(picked.className, picked.unit)
    }}
    onClose={onClose}
  />
)
