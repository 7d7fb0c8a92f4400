/*
 * Shows one student large, with the steps to the neighbours and a row of thumbnails below. All of
 * it hangs on two signals of the signing: `position` picks the point, and `marks` gives the word
 * and colour. Taps go back through `tapCard`, which decides whether anything may change, and the
 * card only answers with feedback. Marks are read per student and photos are looked up per drawn
 * component, so that a large class stays quick to draw.
 */
import { useComputed } from '@preact/signals'
import { useEffect, useMemo, useRef, useState } from 'preact/hooks'
import { clamp } from '../../../../../kit/numbers.ts'
import { twoDigits } from '../../../../../kit/text/two-digits.ts'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { displayName } from '../../../hub/config/display-name.ts'
import { PEPageFeedback } from '../../../shell/feedback/page-feedback.ts'
import type { LineUpSession } from '../session.ts'
import type { LineUpPoint } from '../view.ts'
import { type Face, firstThumbnail, THUMBNAILS } from './faces.ts'
import type { Signing } from './signing.ts'

/**
 * Here 假 is shown as absence, not as leave. The keys must match those of `TONES`, whose values
 * serve as class names.
 */
const WORDS = { 到: '到齐', 假: '缺勤', 迟: '迟到' } as const
const TONES = { 到: 'ok', 假: 'bad', 迟: 'warn' } as const

/** One student at a time, with the photo that the computer holds. */
export function RecognitionCard({
  session,
  points,
}: {
  session: LineUpSession
  points: readonly LineUpPoint[]
}) {
  const { signing } = session
  const card = useRef<HTMLElement>(null)
  // The stored position may lie beyond a view that has shrunk: position 7 with 5 points shows the
  // one at index 4. The signal itself is left as it is.
  const position = clamp(signing.position.value, 0, points.length - 1)
  const point = points[position]
  // An empty view has no point to show, and then there is no card.
  if (!point) return null
  const moveTo = (next: number) => {
    // Pressing the thumbnail of the current student gives no feedback, as nothing moves.
    if (next === position) return
    signing.position.value = next
    PEPageFeedback.switchCard(card.current)
  }
  const toggle = () => {
    // `tapCard` returns false while marking is locked, so a refused tap is not confirmed to the
    // teacher.
    if (signing.tapCard(point.key)) PEPageFeedback.confirm(card.current)
  }
  return (
    <section class="m-card queue-card" aria-label="队列认人" ref={card}>
      <Current key={point.key} session={session} point={point} onToggle={toggle} />
      <Thumbnails session={session} points={points} position={position} onPress={moveTo} />
      <div class="queue-steps">
        <Button look="small ghost" disabled={position === 0} onPress={() => moveTo(position - 1)}>
          ‹ 上一位
        </Button>
        <Toggle key={point.key} signing={signing} student={point.key} onPress={toggle} />
        <Button
          look="small ghost"
          disabled={position === points.length - 1}
          onPress={() => moveTo(position + 1)}
        >
          下一位 ›
        </Button>
      </div>
      <p class="m-muted">头像仅用于本地认人</p>
    </section>
  )
}

/** For components that are made anew for each student. */
const useMark = (signing: Signing, key: string) => useComputed(() => signing.marks.value.get(key)).value

/** A class's photos take long to check, so each waits until it is drawn. */
const useFace = ({ faceOf }: LineUpSession, point: LineUpPoint) =>
  useMemo(() => faceOf(point), [faceOf, point])

/**
 * The empty `alt` keeps the picture out of what is read aloud; the name stands beside it or on the
 * button.
 */
const Picture = ({ photo }: Pick<Face, 'photo'>) =>
  photo ? <img src={photo} alt="" /> : <Icon name="person" />

interface FaceProps {
  session: LineUpSession
  point: LineUpPoint
}

function Current({ session, point, onToggle }: FaceProps & { onToggle: () => void }) {
  const face = useFace(session, point)
  const mark = useMark(session.signing, point.key)
  // A missing number is an empty string and gives the general wording. A missing conflict is
  // filtered out below, so no stray separator is left.
  const facts = [face.number ? `学号 ${face.number} · 仅本地认人` : '头像仅用于本地认人', face.conflict]
  return (
    <div class="m-row queue-current">
      <button type="button" class="queue-face" aria-label={`切换${face.name}的到齐或缺勤`} onClick={onToggle}>
        <Picture photo={face.photo} />
      </button>
      <div class="m-grow">
        <h2 class="m-bigtitle">{face.name}</h2>
        <p class="m-muted">
          {facts.filter(Boolean).join(' · ')} ·{' '}
          <b class={mark && TONES[mark]}>{mark ? WORDS[mark] : '待确认'}</b>
        </p>
      </div>
    </div>
  )
}

function Toggle({ signing, student, onPress }: { signing: Signing; student: string; onPress: () => void }) {
  // The label has to agree with `afterCardTap`: only 到 turns to absent. A student who is late or
  // unmarked is offered 确认到齐, and the tap does make them present.
  const confirmed = useMark(signing, student) === '到'
  return (
    <Button look="small" disabled={signing.locked.value} onPress={onPress}>
      {confirmed ? '改为缺勤' : '确认到齐'}
    </Button>
  )
}

interface ThumbnailsProps extends Pick<ThumbnailProps, 'session' | 'onPress'> {
  points: readonly LineUpPoint[]
  position: number
}

/** The whole class in a row that follows the card, and can be swiped to whoever is missing. */
function Thumbnails({ session, points, position, onPress }: ThumbnailsProps) {
  const row = useRef<HTMLDivElement>(null)
  // Those out of sight can wait until the page is drawn.
  const [whole, setWhole] = useState(position > 0)
  useEffect(() => setWhole(true), [])
  // Scrolls by share of the whole width, which supposes thumbnails of equal width. At position 5
  // of 20 the first in sight is 4, so the row moves to 4/20 of its width; at position 19 it stops
  // at 16/20, with the last four in sight.
  useEffect(() => {
    const part = firstThumbnail(position, points.length) / points.length
    row.current?.scrollTo({ left: row.current.scrollWidth * part })
  }, [position, points])
  return (
    <div class="queue-thumbs" ref={row}>
      {(whole ? points : points.slice(0, THUMBNAILS)).map((point, place) => (
        <Thumbnail
          key={`${point.key} ${place}`}
          session={session}
          point={point}
          place={place}
          current={place === position}
          onPress={onPress}
        />
      ))}
    </div>
  )
}

interface ThumbnailProps extends FaceProps {
  place: number
  current: boolean
  onPress(place: number): void
}

/**
 * Reads its own mark, so a change for one student need not redraw the whole row.
 */
function Thumbnail({ session, point, place, current, onPress }: ThumbnailProps) {
  const face = useFace(session, point)
  const mark = useMark(session.signing, point.key)
  return (
    <button type="button" class={mark && TONES[mark]} aria-current={current} onClick={() => onPress(place)}>
      <span class="queue-face">
        <Picture photo={face.photo} />
      </span>
      <small>
        {twoDigits(place + 1)} {displayName(face.name)}
      </small>
    </button>
  )
}
