/*
 * Draws the roster as a grid of cells to tap, and a keypad that finds a student by number. Both
 * are drawn from the heat and pass taps and key presses to the session; neither binds a time
 * itself. What a cell says and whom the digits mean comes from cellOf and answerTo, so the
 * components only turn those answers into markup. The digits typed so far live in the session's
 * state.
 */
import { Avatar } from '../../../../kit/ui/avatar.tsx'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import type { RosterProps } from './session.ts'
import { answerTo, cellOf, type ShownStudent } from './view.ts'
import '../../../../kit/ui/scores/keypad.css'

/**
 * Each value brings its own leading space, because it is joined straight onto "m-stu". An off
 * student only looks different: the button stays enabled and the tap still reaches the session.
 */
const looks = { off: ' off', bound: ' done', sent: ' done', done: ' done', open: '' }
/**
 * Each sign is the button's text and also what session.press receives, so a changed sign has to be
 * changed there too.
 */
const keys = ['1', '2', '3', '4', '5', '6', '7', '8', '9', '清空', '0', '⌫']

/** The class, each student a cell to tap. */
export const StudentGrid = (props: RosterProps) => (
  <div class="m-stus">
    {props.heat.students.map((student) => (
      <Student key={student.key} student={student} {...props} />
    ))}
  </div>
)

function Student({ student, adapter, session, heat }: RosterProps & { student: ShownStudent }) {
  const { key, no, name } = student
  const { kind, status, label, lap } = cellOf(student, heat.laps)
  const isBound = kind === 'bound'
  // Without a time of their own the student's lap is -1, which finds nothing here and leaves the
  // text empty.
  const time = heat.laps[lap]?.text ?? ''
  return (
    <div class="rr-student">
      <button type="button" class={`m-stu${looks[kind]}`} aria-label={label} onClick={() => session.tap(key)}>
        {isBound ? <i class="m-face m-num">{lap + 1}</i> : <Avatar name={name} />}
        <b>{name}</b>
        <small>
          {isBound ? (
            <>
              {/* Beside a long time there is room for the place in the circle only. */}
              <span class={time.length > 5 ? 'm-unseen' : undefined}>{status}</span>{' '}
              <span class="m-num">{time}</span> <ScoreBadge score={adapter.score?.(lap, key)} />
            </>
          ) : (
            <>
              <span class="m-num">{no}</span> {status}
            </>
          )}
        </small>
      </button>
      {adapter.more && (
        <button
          type="button"
          class="rr-more"
          aria-label={`更多操作：${name}`}
          onClick={() => adapter.more?.(key)}
        >
          ⋯
        </button>
      )}
    </div>
  )
}

/** What a time is worth; orange where that is not enough. */
export const ScoreBadge = ({ score }: { score: { text: string; low: boolean } | null | undefined }) =>
  score ? <Badge tone={score.low ? 'warn' : 'good'}>{score.text}</Badge> : null

/** Finds a student by the last two digits of the number. */
export function NumberEntry({ session, heat }: RosterProps) {
  const { digits } = session.state
  // The key is missing until two digits mean one student who can be tapped, and that keeps the
  // confirm button disabled. A single 7 shows as "7_".
  const { text, key } = answerTo(digits, heat)
  return (
    <div class="m-entry rr-number">
      <div class="m-field">
        <output class="m-num">{digits.padEnd(2, '_')}</output>
        <span class="m-grow">{text}</span>
        <Button look="small" disabled={key === undefined} onPress={session.confirm}>
          确认
        </Button>
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and widths of its own */}
      <div class="score-keypad" role="group" aria-label="学号数字键盘">
        {keys.map((sign) => (
          <button key={sign} type="button" onClick={() => session.press(sign)}>
            {sign}
          </button>
        ))}
      </div>
    </div>
  )
}
