import { useLayoutEffect, useRef } from 'preact/hooks'
import { lateParts } from '../../../../../kit/ui/late-parts.tsx'
import type { HomePiece } from '../context.ts'

/** Like the bar it comes when the page stands: both look through all that the phone holds. */
const QueueNote = lateParts(() => import('./card.tsx'))((loaded) => loaded.QueueNote)

let bar: HTMLElement | undefined

/**
 * Where the hub's queue bar stands while its panel is shown. The page has one bar, filled by the hub alone: it
 * moves along, and is never drawn anew.
 */
export const QueuePlace: HomePiece = ({ home }) => {
  const place = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    bar ??= createBar()
    place.current?.append(bar)
  }, [])
  return (
    <>
      <div class="home-queue" ref={place} />
      <QueueNote home={home} />
    </>
  )
}

function createBar(): HTMLElement {
  const element = document.createElement('div')
  element.id = 'm-queuebar'
  element.className = 'm-queuebar'
  element.hidden = true
  element.setAttribute('role', 'status')
  return element
}
