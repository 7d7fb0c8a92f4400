/*
 * Draws the points of a view twice, as markers placed on the photo and as a list of names, with
 * the same button behind both. Either one writes to the same marks by student key, so marker and
 * name change together. An unmarked student looks present here, although sending still demands an
 * explicit mark.
 */
import { useComputed } from '@preact/signals'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { LineUpPhoto, NameLabel, NameList, placeOf } from '../photo.tsx'
import type { LineUpSession } from '../session.ts'
import { type LineUpPoint, type LineUpView, photoNumber } from '../view.ts'

interface Props {
  session: LineUpSession
  view: LineUpView
}

const LOOKS = {
  到: { word: '到齐', tone: 'ok' },
  假: { word: '缺席', tone: 'bad' },
  迟: { word: '迟到', tone: 'warn' },
} as const

/**
 * The index in the key keeps two points of the same student apart.
 */
export const Markers = ({ session, view }: Props) => (
  <LineUpPhoto photo={view.photo}>
    {view.points.map((point, at) => (
      <Head key={`${point.key} ${at}`} session={session} point={point} onPhoto />
    ))}
  </LineUpPhoto>
)

export const Names = ({ session, view }: Props) => (
  <NameList>
    {view.points.map((point, at) => (
      <Head key={`${point.key} ${at}`} session={session} point={point} />
    ))}
  </NameList>
)

/** A student as a marker or as a name: a tap turns present and absent, a long press means late. */
function Head({
  session,
  point,
  onPhoto,
}: {
  session: LineUpSession
  point: LineUpPoint
  onPhoto?: boolean
}) {
  const { signing, group, press } = session
  const { key, name } = point
  const button = useRef<HTMLButtonElement>(null)
  // Only the head whose mark changes is drawn again.
  const { word, tone } = LOOKS[useComputed(() => signing.marks.value.get(key) ?? '到').value]
  // The long press needs the real element, so it is registered once the button exists, and again
  // if the student changes.
  useLayoutEffect(() => {
    if (button.current) press(button.current, () => signing.holdHead(key))
  }, [press, signing, key])

  const number = photoNumber(group.value.pupils, key)
  // `aria-disabled` only announces the lock and the button still takes taps; `tapHead` is what
  // refuses them.
  return (
    <button
      type="button"
      class={onPhoto ? `queue-marker ${tone}` : tone}
      style={onPhoto ? placeOf(point) : undefined}
      aria-label={`${name || '学生'}，当前${word}，点击切换到齐或缺席，长按改为迟到`}
      aria-disabled={signing.locked.value}
      ref={button}
      onClick={() => signing.tapHead(key)}
    >
      {onPhoto ? <span>{number}</span> : <NameLabel number={number} name={name} word={word} />}
    </button>
  )
}
