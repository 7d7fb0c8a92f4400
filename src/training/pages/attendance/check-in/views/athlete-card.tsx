/*
 * Draws one athlete's card for one half day. `faceOf` turns the shared marks and the photo's
 * unmatched list into computed values for this seat, and the card draws itself from them. A tap on
 * the card goes to `tapCard`; while the athlete is unmarked, two more buttons call `markOne` for
 * leave or absence. The card changes nothing itself: a new mark comes back through the register's
 * signal.
 */
import { computed } from '@preact/signals'
import { useMemo } from 'preact/hooks'
import type { HalfDay } from '../../../../../kit/time/cloud-days.ts'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { Badge } from '../../../../../kit/ui/status/badge.tsx'
import type { Athlete } from '../../../../store/state.ts'
import { AthleteAvatar } from '../../../../widgets/avatars/athlete-avatar.tsx'
import { labelOf, referenceLine, standingOf } from '../marks.ts'
import type { Seat } from '../register.ts'
import type { CheckIn } from '../session.ts'

interface AthleteCardProps {
  checkIn: CheckIn
  athlete: Athlete
  session: HalfDay
}

/**
 * A status without an entry gives `undefined`, and the card then shows no badge.
 */
const CONDITIONS: Partial<Record<Athlete['status'], string>> = { injured: '伤病观察', leave: '休训' }

export function AthleteCard({ checkIn, athlete, session }: AthleteCardProps) {
  const seat = { session, athleteId: athlete.id }
  // `seat` is a new object at each drawing, so the memo depends on its two parts instead. With
  // `seat` in the list, the computed values would be built anew every time.
  const face = useMemo(() => faceOf(checkIn, seat), [checkIn, session, athlete.id])
  // Reading `.value` here subscribes the card to its standing. The label is handed to the markup
  // as a signal, so its text can change without drawing the card again.
  const standing = face.standing.value
  const unmarked = standing === 'unmarked'
  const condition = CONDITIONS[athlete.status]
  return (
    <li
      class={unmarked && face.unmatched.value ? 'check-in-card ringed' : 'check-in-card'}
      data-standing={standing}
    >
      <button type="button" onClick={() => checkIn.tapCard(seat)}>
        <span class="check-in-face">
          <AthleteAvatar athlete={athlete} size={44} animate={false} />
        </span>
        <span class="check-in-name">
          <b>{athlete.name}</b> <small>{athlete.className || '未分班'}</small>
        </span>
        <span class="check-in-mark">
          {face.label}
          {condition && <Badge tone="warn">{condition}</Badge>}
        </span>
        <small class="check-in-bests">{referenceLine(athlete)}</small>
        {!unmarked && <Icon name="edit" />}
      </button>
      {unmarked && (
        <div class="check-in-actions">
          <Button look="small ghost" onPress={() => checkIn.markOne(seat, 'leave')}>
            请假
          </Button>
          <Button look="small ghost" onPress={() => checkIn.markOne(seat, 'absent')}>
            没到
          </Button>
        </div>
      )}
    </li>
  )
}

/** Plain values, so that a tap, and the read after it, draw no card that has not changed. */
function faceOf({ register, photo }: CheckIn, seat: Seat) {
  // Both computed values that call this depend on the marks of all seats, but they pass a change
  // on only when their own result differs.
  const mark = () => register.marks.value[seat.session].get(seat.athleteId)
  return {
    standing: computed(() => standingOf(mark())),
    label: computed(() => (register.isWriting(seat) ? '标记中' : labelOf(mark()))),
    unmatched: computed(() => photo.unmatched.value[seat.session]?.includes(seat.athleteId) ?? false),
  }
}
