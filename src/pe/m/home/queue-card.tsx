import '../hub/lists-entry.ts'
import type { HomePiece } from './home-context.ts'
import { useHubNews } from './hub-news.ts'
import { queueBreakdown } from './queue-view.ts'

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
