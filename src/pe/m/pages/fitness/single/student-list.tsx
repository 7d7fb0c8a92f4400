/*
 * Draws the students of an item with their results, a search for longer lists, and a retest button
 * beside those who have a result. On opening it scrolls to the student whose turn it is. A tap or
 * the retest button asks the entry for the turn, and the caller is told only when the entry
 * agrees; a long press opens the student's menu instead.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks'
import { SearchBox } from '../../../../../kit/ui/controls/search-box.tsx'
import { StatusWord } from '../../../../../kit/ui/scores/score-row.tsx'
import { useFrameLater } from '../../../../../kit/ui/use-frame-later.ts'
import type { ItemProps } from '../item-test.ts'
import { genderScopeNote } from '../opening/eligibility.ts'
import { isEntered, type StudentLine } from '../overview/student-rows.ts'
import { useLongPress } from '../screen/use-long-press.ts'

interface Props extends ItemProps {
  onPicked(): void
}

/**
 * With seven lines or fewer there is no search box.
 */
const SEARCH_FROM = 8
const SPARE_PX = 8
/** From the row at the top of the list, on a phone. */
const ROWS_IN_SIGHT = 12

/** Everybody who does the item, with the result and where it is. It scrolls by itself. */
export function StudentList({ item, onPicked }: Props) {
  const [query, setQuery] = useState('')
  const list = useRef<HTMLDivElement>(null)
  // Runs once after the first draw, so later redraws leave the reader's scroll position alone. The
  // current student is found by the pressed state of his button, whose parent is the row.
  useLayoutEffect(() => {
    const current = list.current?.querySelector<HTMLElement>('[aria-pressed="true"]')
    if (current?.parentElement) list.current?.scrollTo(0, current.parentElement.offsetTop - SPARE_PX)
  }, [])
  const lines = item.lines.value
  // Read with peek, since each row follows the selection itself for its pressed state.
  const current = lines.findIndex(({ pupil }) => pupil === item.entry.selected.peek())
  // With nobody selected the index is -1 and 11 is passed. For the student at index 20 it is 32,
  // so a first draw of that many rows includes the one to scroll to.
  const drawn = useFrameLater(lines.length, current + ROWS_IN_SIGHT)
  const wanted = query.trim().toLowerCase()
  // Name and number are joined by a space, so "li 1" finds Li with number 12. An empty query
  // matches every line.
  const found = lines.filter(({ pupil }) => `${pupil.name} ${pupil.number}`.toLowerCase().includes(wanted))
  const note = genderScopeNote(item.desk.test, item.sheet.project)
  return (
    <>
      {lines.length >= SEARCH_FROM && (
        <SearchBox label="按姓名或学号筛选学生" hint="姓名或学号" value={query} onSearch={setQuery} />
      )}
      {wanted && found.length === 0 && (
        <p class="m-muted" role="status">
          未找到学生，请检查姓名或学号
        </p>
      )}
      <div class="m-lanes fitness-students" id="single-list" ref={list}>
        {found.slice(0, drawn).map((line) => (
          <Student key={lines.indexOf(line)} item={item} line={line} onPicked={onPicked} />
        ))}
      </div>
      {note && <p class="fitness-note">{note}</p>}
    </>
  )
}

function Student({ item, line, onPicked }: Props & { line: StudentLine }) {
  const { desk, sheet, entry, menu } = item
  // The phone's value is shown before the computer's, and a dash stands for neither. Only a phone
  // value on an item without a clock gets the unit added here.
  const { pupil, phoneValue, computerValue, state, statusText } = line
  const card = useLongPress(desk.hub, () => void menu(pupil))
  // A refused or cancelled pick leaves the list open.
  const pick = async (forRetest: boolean) => {
    if (await entry.pick(pupil, forRetest)) onPicked()
  }
  const entered = isEntered(line)
  return (
    <div data-student-uid={pupil.key}>
      <button
        type="button"
        class="m-score"
        ref={card}
        aria-pressed={entry.selected.value === pupil}
        disabled={pupil.issue !== undefined}
        onClick={() => void pick(false)}
      >
        <b>{pupil.label}</b>
        <span class={phoneValue || !computerValue ? 'm-num' : undefined}>
          {phoneValue || computerValue || '—'}
          {phoneValue && !sheet.project.clock && <small> {sheet.project.unit}</small>}
        </span>
        {entered ? (
          <StatusWord state={state}>{statusText}</StatusWord>
        ) : (
          <small class="m-muted">{statusText}</small>
        )}
      </button>
      {entered && !pupil.issue && (
        <button type="button" class="m-btn ghost small" data-act="retest" onClick={() => void pick(true)}>
          补测
        </button>
      )}
    </div>
  )
}
