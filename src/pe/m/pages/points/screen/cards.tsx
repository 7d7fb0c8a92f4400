/*
 * Draws a button for each student and turns a tap on it into points. A card takes its score,
 * status and highlights from the session through computed values, so it is drawn again when one of
 * its own values differs, not at every change of the session. A tap goes to the session first, and
 * the floating feedback follows only if a delta comes back; a long press goes to the session's
 * `clearOne`. The count is a component of its own, so that a new number does not redraw the list.
 */
import { useComputed } from '@preact/signals'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { keepStill } from '../../../../../kit/ui/layout/keep-still.ts'
import { useLatest } from '../../../../../kit/ui/use-latest.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Pupil } from '../class/roster.ts'
import type { PointsSession } from '../session.ts'
import { countTaps } from '../standing.ts'
import { countText, signed } from '../words.ts'

interface Props {
  session: PointsSession
  press: MHub['press']
  /** Lets the points just given float up from the card. */
  feedback(card: Element, delta: number): void
}

/** The class, a card for each student. */
export function Cards({ session, press, feedback }: Props) {
  const list = useRef<HTMLDivElement>(null)
  // The queue bar comes above the list while the teacher taps on.
  useLayoutEffect(() => (list.current ? keepStill(list.current).stop : undefined), [])
  // Keys must differ within the list, so a student whose uid is not valid is keyed by position
  // instead.
  return (
    <section class="m-block points-class">
      <div class="m-row">
        <h2>② 点学生（可连点多人）</h2>
        <Count session={session} />
      </div>
      <div class="m-stus" ref={list}>
        {session.roster.pupils.value.map((pupil, at) => (
          <Card
            key={pupil.uidValid ? pupil.uid : at}
            pupil={pupil}
            session={session}
            press={press}
            feedback={feedback}
          />
        ))}
      </div>
    </section>
  )
}

function Count({ session: { standing } }: Pick<Props, 'session'>) {
  const text = useComputed(() => countText(standing.waiting.value, countTaps(standing.held.value)))
  return <small class="m-muted">{text}</small>
}

function Card({ pupil, session, press, feedback }: Props & { pupil: Pupil }) {
  const { uid, name, hint } = pupil
  const { standing, wheel } = session
  const card = useRef<HTMLButtonElement>(null)
  // Only the cards whose student changes are drawn again.
  const score = useComputed(() => standing.scoreOf(uid)).value
  const status = useComputed(() => standing.statusOf(uid)).value
  // An entry with a scope belongs to a group and marks no card, whatever its `student_uid` holds.
  const isLast = useComputed(() => {
    const op = session.last.value?.op
    return op !== undefined && !op.scope && op.student_uid === uid
  }).value
  // An empty uid is ruled out first, or a card without one would light up whenever `lit` is empty
  // too. `spinning` is read by the lit card only, so the wheel's stop does not concern the others.
  const light = useComputed(() => {
    if (!uid || wheel.lit.value !== uid) return ''
    return wheel.spinning.value ? 'passing' : 'drawn'
  }).value

  const hold = useLatest(() => session.clearOne(pupil))
  // The long press is bound to the element itself, which exists only after the card has been
  // drawn, hence an effect and not a prop.
  useLayoutEffect(() => {
    if (card.current) press(card.current, hold)
  }, [press, hold])
  // The wheel's button stands below the whole class. Not sooner: a second press would hit a card.
  useLayoutEffect(() => {
    if (light === 'drawn') card.current?.scrollIntoView({ block: 'center' })
  }, [light])

  // A card with a hint is only `aria-disabled` and still receives clicks, so `assign` is called
  // for it as well. The comparison is with undefined, so a delta of 0 would still be shown.
  const tap = () => {
    const delta = session.assign(pupil)
    if (card.current && delta !== undefined) feedback(card.current, delta)
  }
  // The failed look hangs on the wording: it needs a status that ends in 失败, so a change to that
  // text must keep the ending.
  const looks = [
    'm-stu',
    hint && 'off',
    isLast && 'last',
    light && 'm-now',
    status.endsWith('失败') && 'failed',
  ]
  return (
    <button
      type="button"
      class={looks.filter(Boolean).join(' ')}
      aria-label={labelOf(pupil)}
      aria-disabled={hint ? true : undefined}
      ref={card}
      onClick={tap}
    >
      <Mark pupil={pupil} session={session} />
      <b>{name}</b>
      <small>{hint || status}</small>
      <span class={`m-num points-score ${score > 0 ? 'plus' : score < 0 ? 'minus' : ''}`}>
        {signed(score)}
      </span>
    </button>
  )
}

/** The number tells a student from the others; where it cannot, the photo does. */
function Mark({
  pupil: { photo, uniqueNumber, number },
  session,
}: Pick<Props, 'session'> & { pupil: Pupil }) {
  // Both outcomes of loading are reported to the roster, and an image that loads with a width of 0
  // counts as not loaded. A number of four characters, such as 1024, already takes the `long`
  // class.
  const { photoLoaded } = session.roster
  return (
    <i class="m-face">
      {photo && !uniqueNumber ? (
        <img
          src={photo}
          alt="学生照片"
          onLoad={({ currentTarget }) => photoLoaded(photo, currentTarget.naturalWidth > 0)}
          onError={() => photoLoaded(photo, false)}
        />
      ) : (
        <span class={number.length > 3 ? 'm-num long' : 'm-num'}>{number || '—'}</span>
      )}
    </i>
  )
}

/**
 * A hint replaces the whole offer to give points. Otherwise the proof of identity is the unique
 * number, or else a photo that is ready: a nameless student with the unique number 7 reads 给
 * 这位学生，学号 7 记当前积分, and so on.
 */
function labelOf({ name, hint, number, uniqueNumber, photoReady }: Pupil): string {
  const who = name || '这位学生'
  if (hint) return `${who} ${hint}`
  const proof = uniqueNumber ? `，学号 ${number}` : photoReady ? '，请按照片核对' : ''
  return `给 ${who}${proof} 记当前积分，长按可撤销刚才这一步`
}
