import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/** Events in the order in which they happened. What was added is on the disk when `add` returns. */
export interface Journal<Event> {
  readonly past: readonly Event[]
  add(event: Event): void
}

/** Opens the journal in `file`. A last line that a crash cut off is dropped: nobody was told of it. */
export function openJournal<Event>(file: string): Journal<Event> {
  mkdirSync(dirname(file), { recursive: true })
  const text = existsSync(file) ? readFileSync(file, 'utf8') : ''
  const whole = text.slice(0, text.lastIndexOf('\n') + 1)
  if (whole !== text) writeFileSync(file, whole)
  return {
    past: whole
      .split('\n')
      .filter(Boolean)
      .map((line) => JSON.parse(line) as Event),
    add: (event) => appendFileSync(file, `${JSON.stringify(event)}\n`),
  }
}
