import '../../../hub/lists-entry.ts'
import type { HomePiece } from '../context.ts'
import { useHubNews } from '../frame/hub-news.ts'
import { queueBreakdown } from './view.ts'

/** What follows the queue bar on every panel: how many records wait for the teacher, and how many for the computer. */
export const QueueNote: HomePiece = ({ home }) => {
  useHubNews(home)
  const breakdown = home.sameTeacher() ? queueBreakdown(home.hub.queueSummary()) : ''
  if (!breakdown) return null
  return (
    <button type="button" class="m-strip queue-note" onClick={() => home.openPage(home.todoListPage())}>
      <span>{breakdown}</span> ›
    </button>
  )
}
