import { useLayoutEffect, useRef } from 'preact/hooks'
import type { HomePiece } from '../context.ts'
import { useHubNews } from '../frame/hub-news.ts'
import { queueBreakdown } from './view.ts'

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

/** What follows the queue bar on every panel: how many records wait for the teacher, and how many for the computer. */
const QueueNote: HomePiece = ({ home }) => {
  useHubNews(home)
  const breakdown = home.sameTeacher() ? queueBreakdown(home.hub.queueSummary()) : ''
  if (!breakdown) return null
  return (
    <button type="button" class="m-strip queue-note" onClick={() => home.openPage(home.todoListPage())}>
      <span>{breakdown}</span> ›
    </button>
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
