/*
 * Lists the parked sentences and lets the teacher settle each: unfold it and tap a student, which
 * calls `box.assign`, or discard it. Whether a sentence is unfolded is kept in its entry as
 * `open`, while the filter text lives in the `Picker` and is lost when that folds.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks'
import { listOf, textOf } from '../../../../../kit/plain-data.ts'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import type { QuickRosterEntry } from '../../../../quick-command/roster.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { studentUid } from '../../../recording/class/roster.ts'
import type { School } from '../school.ts'
import { Section } from '../section.tsx'
import type { Box } from './box.ts'
import type { ParkedSentence } from './entries.ts'

interface Props {
  box: Box
  school: School
}

/** The sentences whose student the teacher has yet to name, newest first. */
export function ParkedList({ box, school }: Props) {
  // The spread makes a copy, because `reverse` works in place and would turn the signal's own
  // array.
  const entries = [...box.parked.value].reverse()
  return (
    <Section
      id="qc-pendingcard"
      icon="help_outline"
      title="待归属（认不出的学生）"
      hidden={entries.length === 0}
    >
      <ul id="qc-pending" class="m-lanes">
        {entries.map((entry) => (
          <li key={entry.id} class="quick-parked">
            <span class="m-grow">
              <b>{entry.rawName}</b>
              <small>
                {entry.text} ·{' '}
                {entry.candidates.length > 0 ? `同名 ${entry.candidates.length} 人` : '名册无此人'}
              </small>
            </span>
            <Button look={entry.open ? 'small' : 'small ghost'} onPress={() => box.toggle(entry.id)}>
              指定学生
            </Button>
            <button
              type="button"
              class="quick-discard"
              aria-label="丢弃"
              onClick={() => box.discard(entry.id)}
            >
              <Icon name="close" />
            </button>
            {entry.open && <Picker box={box} school={school} entry={entry} />}
          </li>
        ))}
      </ul>
    </Section>
  )
}

/**
 * The filter is compared with the whole label, so a class name or a shown student number finds
 * someone as well as a name does. An empty filter matches everybody. Chips that do not match are
 * hidden and not removed.
 */
function Picker({ box, school, entry }: Props & { entry: ParkedSentence }) {
  const [filter, setFilter] = useState('')
  const picker = useRef<HTMLDivElement>(null)
  // Runs once, when the picker is mounted and before the browser paints, so the picker appears in
  // its final place. With `nearest` a picker that is already in full view does not move.
  useLayoutEffect(() => {
    // One that was left open at the last visit must not pull the page away from the sentence.
    if (window.scrollY > 0) picker.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  // Namesakes found for the sentence are the whole choice. Without any, the teacher picks from the
  // full roster.
  const people = entry.candidates.length > 0 ? entry.candidates : school.roster.value
  return (
    <div class="m-block quick-picker" ref={picker}>
      <input
        class="m-input"
        placeholder="搜名字过滤"
        aria-label="搜名字过滤"
        autocomplete="off"
        onInput={(event) => setFilter(event.currentTarget.value.trim())}
      />
      <div class="quick-chips">
        {labelled(people, school.config.value).map(({ student, label }, at) => (
          <button
            key={at}
            type="button"
            class="m-chip"
            hidden={!label.includes(filter)}
            onClick={() => box.assign(entry.id, student)}
          >
            {label}
          </button>
        ))}
      </div>
    </div>
  )
}

/** Name and class; namesakes within one class can be told apart only by their numbers. */
function labelled(
  people: readonly QuickRosterEntry[],
  { students }: HubConfig,
): { student: QuickRosterEntry; label: string }[] {
  const labelOf = ({ name, className }: QuickRosterEntry) => `${name}·${className}`
  const labels = people.map(labelOf)
  return people.map((student) => {
    const label = labelOf(student)
    // A label is shared when its first and last positions differ. For the labels A·1, A·1, B·1 the
    // first has positions 0 and 1 and is shared; the last has 2 and 2 and is not.
    const shared = labels.indexOf(label) !== labels.lastIndexOf(label)
    // The roster entries carry no number, so it is looked up in the configuration by uid, and for
    // shared labels alone. If no number is found, the label stays as it is.
    const row = shared ? listOf(students).find((row) => studentUid(row) === student.student_uid) : undefined
    const number = textOf(row?.student_number)
    return { student, label: number ? `${label}·学号 ${number}` : label }
  })
}
