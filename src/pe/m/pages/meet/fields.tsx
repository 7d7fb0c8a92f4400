/*
 * Draws the input fields that fit one meet object. Its kind, then its task or expected values,
 * decide between a score, a placing, a free result, a single count and the judges' numbers. Texts
 * come from session.texts and go back through session.type under the field's name, which has to be
 * one that fieldNames in form.ts gives, because the values are read by those names.
 */
import { useLayoutEffect, useRef } from 'preact/hooks'
import { textOf } from '../../../../kit/plain-data.ts'
import { fieldNames, LONGEST_RESULT, penaltyAllowed, UNREADABLE } from './form.ts'
import type { MeetSession } from './session.ts'
import type { MeetObject } from './tasks.ts'

interface Props {
  session: MeetSession
  object: MeetObject
}

/** The fields of the object's kind, first with the computer's values. */
export function Fields({ session, object }: Props) {
  if (object.kind === 'team') return <Fixture session={session} object={object} />
  if (object.kind === 'perf') {
    if (object.expected['rank_only'])
      return <NumberField session={session} name="value" label="正整数名次" min={1} />
    return <Performance session={session} />
  }
  // This is the task's kind, not the object's: an object of kind 'team' has already returned
  // above.
  if (object.task['kind'] === 'team')
    return <NumberField session={session} name="count" label="集体个数" max={600} />
  return (
    <div class="meet-judges">
      {fieldNames(object).map((name, index) => (
        <NumberField
          key={name}
          session={session}
          name={name}
          label={`裁判 ${index + 1}`}
          max={600}
          fractions
        />
      ))}
    </div>
  )
}

/**
 * One pair of boxes serves twice: 'score' gives score_h and score_a, 'pen' gives pen_h and pen_a.
 * In a knockout stage 2:2 brings up the penalties and 2:1 hides them.
 */
function Fixture({ session, object }: Props) {
  const sides = (prefix: string, suffix = '') => (
    <div class="meet-sides">
      <NumberField
        session={session}
        name={`${prefix}_h`}
        label={textOf(object.expected['home']) + suffix}
        max={999}
      />
      <b class="m-num">:</b>
      <NumberField
        session={session}
        name={`${prefix}_a`}
        label={textOf(object.expected['away']) + suffix}
        max={999}
      />
    </div>
  )
  return (
    <>
      {sides('score')}
      {penaltyAllowed(object, session.texts.value) && (
        <>
          <p class="m-muted">平局淘汰场需填写完整且不相等的点球比分</p>
          {sides('pen', ' 点球')}
        </>
      )}
    </>
  )
}

interface NumberProps {
  session: MeetSession
  name: string
  label: string
  min?: number
  max?: number
  fractions?: boolean
}

/**
 * The browser gives an empty value for text it cannot read as a number. The marker keeps that
 * apart from an empty box, which would count as null.
 */
const textIn = ({ validity, value }: HTMLInputElement) => (validity.badInput ? UNREADABLE : value)

/** Only a text that was not typed here is written into it: a half-typed number reads as empty, and would be lost. */
function NumberField({ session, name, label, min = 0, max, fractions }: NumberProps) {
  const box = useRef<HTMLInputElement>(null)
  const text = session.texts.value[name] ?? ''
  // After typing 12 the box and the session agree, and nothing is written. They differ on the
  // first draw, or when a new score puts the penalties back to the computer's values.
  useLayoutEffect(() => {
    if (box.current && textIn(box.current) !== text) box.current.value = text
  }, [text])
  // The limits on the input do not stop other numbers from reaching the session; inputError judges
  // the values.
  return (
    <label class="meet-field">
      <span>{label}</span>
      <input
        class="m-input m-num"
        type="number"
        inputMode={fractions ? 'decimal' : 'numeric'}
        min={min}
        max={max}
        step={fractions ? 'any' : 1}
        ref={box}
        onInput={({ currentTarget }) => session.type(name, textIn(currentTarget))}
      />
    </label>
  )
}

/**
 * A text box reads back just what was typed, so its value can be bound directly, unlike that of
 * NumberField.
 */
const Performance = ({ session }: Pick<Props, 'session'>) => (
  <label class="meet-field">
    <span>原始成绩</span>
    <input
      class="m-input m-num"
      inputMode="text"
      autocomplete="off"
      maxLength={LONGEST_RESULT}
      value={session.texts.value['value'] ?? ''}
      onInput={({ currentTarget }) => session.type('value', currentTarget.value)}
    />
  </label>
)
