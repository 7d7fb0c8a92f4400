/*
 * Lets the teacher settle who takes part, for both the group and the pick tool. The source in the
 * session state decides whether the exclusions or the two number fields are shown. Each change
 * goes straight to the state, which ends the round, so the controls keep no copy of the choice.
 */
import { useState } from 'preact/hooks'
import { TickBox } from '../../../../../kit/ui/controls/tick-box.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { TextField } from '../../../recording/forms/fields.tsx'
import { labelOf, type Source } from '../message.ts'
import type { Place } from '../place.ts'
import type { ToolProps } from './tool-view.ts'

/**
 * Spread into both number fields so that they share the same bounds.
 */
const NUMBER = { type: 'number', bounds: { min: 1, max: 200 } } as const

/** Who takes part in groups and picks: the class without those who are away, or a range of numbers. */
export function SourceControls({ session }: ToolProps) {
  const { place, state } = session
  const source = state.source.value
  const { first, last } = state.range.value
  // Draws one half of the switch. The roster half is disabled for a class without students, which
  // the state starts on numbers.
  const mode = (name: Source, label: string, disabled = false) => (
    <button
      type="button"
      class={name === source ? 'on' : ''}
      aria-pressed={name === source}
      disabled={disabled}
      onClick={() => state.chooseSource(name)}
    >
      {label}
    </button>
  )
  return (
    <>
      <p class="m-muted">{noteOn(place)}</p>
      <div class="m-switch">
        {mode('roster', '真实名单', place.students.length === 0)}
        {mode('number', '数字范围')}
      </div>
      {source === 'roster' ? (
        <Exclusions session={session} />
      ) : (
        <div class="form-pair">
          <TextField
            {...NUMBER}
            label="起始数字"
            value={first}
            onChange={(text) => state.setRange({ first: text })}
          />
          <TextField
            {...NUMBER}
            label="结束数字"
            value={last}
            onChange={(text) => state.setRange({ last: text })}
          />
        </div>
      )}
    </>
  )
}

/**
 * The refusal is told first, so a roster that could not be read is not presented as a class that
 * has no students yet.
 */
function noteOn({ students, refusal }: Place): string {
  if (refusal) return `名单未能读取：${refusal}。请重新读取或回课堂刷新，不要用数字范围代替真实学生。`
  if (students.length > 0) return `本班共 ${students.length} 人 · 缺勤请手动排除`
  return '这个班还没有可用的学生名单（可能尚未同步）。可用数字范围模式；数字不代表真实学生。'
}

function Exclusions({ session: { place, state } }: ToolProps) {
  const excluded = state.excluded.value
  // Starts open when somebody is already excluded, so returning to the tool shows who is out.
  // After that it follows the toggle event, because the browser opens and closes a details element
  // by itself and this value has to keep up. The tick boxes are rendered only while it is open.
  const [open, setOpen] = useState(excluded.length > 0)
  return (
    <details
      class="m-fold tools-exclusions"
      open={open}
      onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
    >
      <summary>
        <span class="tools-excluded">
          有人缺席或请假？点这里排除{excluded.length > 0 && <span>{`（已排除 ${excluded.length} 人）`}</span>}
        </span>
        <Icon name="expand_more" />
      </summary>
      {open && (
        <div>
          {place.students.map((student) => (
            <TickBox
              key={student.student_uid}
              ticked={excluded.includes(student.student_uid)}
              onTick={(out) => state.exclude(student.student_uid, out)}
            >
              <span class="m-unseen">排除 </span>
              {labelOf(student)}
            </TickBox>
          ))}
        </div>
      )}
    </details>
  )
}
