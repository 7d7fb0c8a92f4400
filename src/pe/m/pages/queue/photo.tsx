import type { ComponentChildren } from 'preact'
import { useLayoutEffect, useMemo, useRef } from 'preact/hooks'
import { clamp } from '../../../../kit/numbers.ts'
import { isPhoto } from '../../../../kit/photo/photo-text.ts'
import { keepStill } from '../../../../kit/ui/layout/keep-still.ts'
import type { LineUpPoint } from './view.ts'

interface Props {
  photo: string
  /** A tap beside the markers, in parts of the photo's width and height. */
  onPoint?(across: number, down: number): void
  /** How far down the head is that an open sheet asks about: the photo rises until the sheet leaves it free. */
  askedDown?: number | undefined
  /** The markers. */
  children: ComponentChildren
}

/** Pixels between the middle of that head and the sheet. */
const ABOVE_SHEET = 40

/** The line-up in a box of exactly its size, so that a place in percent is the same head on every screen. */
export function LineUpPhoto({ photo, onPoint, askedDown, children }: Props) {
  const mayShow = useMemo(() => isPhoto(photo), [photo])
  const box = useRef<HTMLDivElement>(null)
  // The queue bar may come above it between two taps.
  useLayoutEffect(() => (box.current ? keepStill(box.current).stop : undefined), [])
  useLayoutEffect(() => {
    if (askedDown === undefined) return undefined
    const sheet = document.querySelector<HTMLElement>('.m-sheet')
    const picture = box.current?.querySelector<HTMLElement>('.queue-photo')
    if (!sheet || !picture) return undefined
    const { top, height } = picture.getBoundingClientRect()
    const rise = Math.max(0, top + askedDown * height + ABOVE_SHEET - sheet.offsetTop)
    // Not by scrolling: the next head is to be where it was.
    picture.style.transform = `translateY(${-rise}px)`
    return () => picture.style.removeProperty('transform')
  }, [askedDown])
  if (!mayShow) return null
  return (
    <div ref={box}>
      <div class={onPoint ? 'queue-photo' : 'queue-photo signing'}>
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: a place on a photo is something to point at */}
        <img
          src={photo}
          alt="班级队列照片"
          draggable={false}
          onClick={({ currentTarget, clientX, clientY }) => {
            const { left, top, width, height } = currentTarget.getBoundingClientRect()
            onPoint?.((clientX - left) / width, (clientY - top) / height)
          }}
        />
        {children}
      </div>
    </div>
  )
}

/** Where a point's marker stands in the photo's box. */
export function placeOf({ x, y }: LineUpPoint): { left: string; top: string } {
  const within = (value: unknown) => `${clamp(Number(value) || 0, 0, 100)}%`
  return { left: within(x), top: within(y) }
}

/** The list under the photo: for each marker a button that is large enough, with the whole name. */
export const NameList = ({ children }: { children: ComponentChildren }) => (
  <fieldset class="queue-names" aria-label="照片编号与学生全名">
    {children}
  </fieldset>
)

export const NameLabel = ({ number, name, word }: { number: string; name: string; word: string }) => (
  <>
    <span class="m-num">{number}</span>
    <b>{name || '未命名学生'}</b>
    <small>{word}</small>
  </>
)
