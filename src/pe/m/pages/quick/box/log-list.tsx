/*
 * Shows the logged records with a button that takes one back through `box.undo`. Once an entry is
 * undone or its undo is pending, the status text stands in the button's place.
 */
import { clockTime } from '../../../../../kit/time/local-date.ts'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Section } from '../section.tsx'
import type { Box } from './box.ts'
import { canUndo, UNDO_UNDER_WAY } from './entries.ts'

/** What the outbox has taken, newest first. */
export function LogList({ box }: { box: Box }) {
  // `filter` has made a new array, so `reverse` does not turn the signal's own list, which stays
  // oldest first.
  const entries = box.log.value.filter(({ unsent }) => !unsent).reverse()
  return (
    <Section id="qc-logcard" icon="history" title="执行记录（可撤销）" hidden={entries.length === 0}>
      <ul id="qc-log" class="m-lanes">
        {entries.map((entry) => (
          <li key={entry.id}>
            <span class="m-grow">
              <b>{entry.text}</b>
              <small>
                {shortTime(new Date(entry.at))} · {entry.channel}
              </small>
            </span>
            {canUndo(entry) ? (
              <Button
                look="small ghost"
                busy={box.undoing.value === entry.id}
                onPress={() => box.undo(entry.id)}
              >
                撤销
              </Button>
            ) : (
              <span class="m-muted">{entry.undoStatus || UNDO_UNDER_WAY}</span>
            )}
          </li>
        ))}
      </ul>
    </Section>
  )
}

/**
 * `getMonth` counts from 0, hence the 1: the fifth of March starts with 3/5.
 */
function shortTime(time: Date): string {
  return `${time.getMonth() + 1}/${time.getDate()} ${clockTime(time)}`
}
