/*
 * Draws the foot of the page: a problem with its action, the count of taps, and the last step with
 * its undo button. Each part reads its own signals of the session, so a tap redraws only the parts
 * it concerns. A class without students gets no step and no undo.
 */
import { useComputed } from '@preact/signals'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import type { Message } from '../../../recording/messages.ts'
import type { PointsSession } from '../session.ts'
import { countTaps } from '../standing.ts'
import { countText, footText, undoLabel } from '../words.ts'

interface Props {
  session: PointsSession
}

/** Stays in sight wherever the list is scrolled to, and keeps its height from tap to tap. */
export function Foot({ session }: Props) {
  const { place, students } = session.opened
  return (
    <>
      <Problem session={session} />
      <p class="points-count">
        <Count session={session} /> <small>{place.className}</small>
      </p>
      {students.length > 0 && <LastStep session={session} />}
    </>
  )
}

function Problem({ session }: Props) {
  const problem = session.problem.value
  // The alert element stays when there is no problem and only its content comes and goes, because
  // screen readers announce changes inside a live region that is already there.
  return (
    <div class="points-problem" role="alert">
      {problem && (
        <div class={`m-strip ${problem.tone ?? ''}`}>
          <span>{problem.text}</span>
          {problem.action && <TextButton onPress={problem.action.press}>{problem.action.label}</TextButton>}
        </div>
      )}
    </div>
  )
}

function Count({ session: { standing, opened } }: Props) {
  // Taps are counted for a class without students too, only in the shorter wording that the list's
  // own count uses.
  const text = useComputed(() => {
    const [waiting, held] = [standing.waiting.value, countTaps(standing.held.value)]
    return opened.students.length > 0 ? footText(waiting, held) : countText(waiting, held)
  })
  return <span>{text}</span>
}

function LastStep({ session }: Props) {
  const { wheel, roster } = session
  const spinning = wheel.spinning.value
  // Most of the cards that the wheel's light passes are out of sight.
  const passing = spinning ? roster.pupils.value.find(({ uid }) => uid === wheel.lit.value) : undefined
  // The passing name takes the place of the session's step only while the wheel spins and the lit
  // uid is found in the roster; otherwise the step shows again.
  const step: Message | undefined = passing ? { text: passing.name } : session.step.value
  return (
    <>
      <p class={`points-step ${step?.tone ?? ''}`} role="status" aria-busy={spinning}>
        {step?.text}
      </p>
      <Button id="undo" look="small ghost" disabled={!session.canUndo.value} onPress={session.undoLast}>
        {undoLabel(session.last.value)}
      </Button>
    </>
  )
}
