/*
 * Draws the modal in which pasted or dictated text becomes a list of results to check. The data
 * lives in the `review` object: typing goes to `review.write`, sorting to `review.sort`, edits of
 * a line to `review.change` and the last step to `review.confirm`, and the new state is read back
 * from its `.value` fields. Only display matters are kept here, namely the order of the lines and
 * whether a line offers the full roster. Once lines exist, the text box shrinks to one row and the
 * confirm button appears.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { useLayer } from '../../../../kit/ui/layers/use-layer.ts'
import '../../../../kit/ui/controls/field.css'
import './dialog.css'
import type { SmartEntryPerson } from './parse.ts'
import type { Review, ReviewLine } from './review.ts'
import { displayName } from './roster.ts'
import { unitLabel } from './value.ts'

export interface SmartEntryDialogProps {
  review: Review
  /** The page's selection, such as class and project. */
  title: string
  unit?: string | undefined
  example?: string | undefined
  action?: string | undefined
  onClose: () => void
}

/** Where a teacher pastes, types or dictates results, and looks through them line by line. */
export function SmartEntryDialog({ review, title, unit, example, action, onClose }: SmartEntryDialogProps) {
  const dialog = useLayer(onClose)
  const box = useRef<HTMLTextAreaElement>(null)
  // The empty dependency list makes this run once, on mount; `preventScroll` keeps the page from
  // jumping to the text box.
  useLayoutEffect(() => box.current?.focus({ preventScroll: true }), [])

  const word = unitLabel(unit)
  const busy = review.confirming.value
  const lines = review.lines.value
  const sorted = lines.length > 0
  const { count, confirmable } = review.ready.value
  // Decides only which placeholder is shown when the page gives no `example`: whole counts for 次,
  // decimals otherwise.
  const counted = word === '次'
  return (
    <div class="m-dialog-ov">
      <div
        class="m-dialog se-smart"
        role="dialog"
        aria-modal="true"
        aria-label="智能录入"
        tabIndex={-1}
        ref={dialog}
        onKeyDown={keepFromPage}
      >
        <header class="m-head">
          <h2>智能录入</h2>
          <button type="button" class="m-link" disabled={busy} onClick={onClose}>
            关闭
          </button>
        </header>
        <div class="se-smart-body">
          <p>{[title, word].filter(Boolean).join(' · ')}</p>
          {!sorted && <p class="m-muted">输入或粘贴姓名和成绩，也可以用键盘语音。每人一行或用逗号隔开。</p>}
          <div class={sorted ? 'm-row se-smart-source' : 'm-block'}>
            <textarea
              class="m-input"
              aria-label="姓名和成绩"
              rows={sorted ? 1 : 3}
              autocomplete="off"
              spellcheck={false}
              placeholder={
                example ?? (counted ? '张三126次，李四98次，12号145次' : '张三 8.5，李四 9，12号 8.3')
              }
              value={review.text.value}
              disabled={busy}
              ref={box}
              onInput={(event) => review.write(event.currentTarget.value)}
            />
            <Button
              look={sorted ? 'small ghost' : 'ghost'}
              disabled={busy || review.sorting.value}
              onPress={() => {
                // Only moves the focus; `sort` is called for an empty text too.
                if (!review.text.value.trim()) box.current?.focus()
                review.sort()
              }}
            >
              整理成绩
            </Button>
          </div>
          {sorted && <Lines key={lines.length} review={review} unit={word} />}
        </div>
        <footer class="se-smart-foot">
          <p class="m-muted" role="status">
            {review.status}
          </p>
          {sorted && (
            <Button busy={busy} disabled={!confirmable} onPress={() => review.confirm()}>
              {busy ? '正在处理…' : `${action || '确认录入'} ${count} 人`}
            </Button>
          )}
        </footer>
      </div>
    </div>
  )
}

/** The doubtful lines come first, and keep their place while the teacher settles them. */
function Lines({ review, unit }: Pick<LineProps, 'review' | 'unit'>) {
  const lines = review.lines.value
  // Worked out once per mount, so a line does not jump away when an edit changes its `warning`.
  // The parent keys this component by the number of lines, so a list of another length mounts
  // afresh and is ordered again.
  const [order] = useState(() => doubtfulFirst(lines))
  return (
    <ol class="m-lanes">
      {order.map((index) => {
        const line = lines[index]
        return line && <Line key={index} line={line} index={index} review={review} unit={unit} />
      })}
    </ol>
  )
}

/**
 * Gives positions, not lines, so that edits still reach the right entry of `review.lines`.
 * Warnings of false, true, false, true give [1, 3, 0, 2]; within each group the order of the text
 * remains.
 */
function doubtfulFirst(lines: readonly ReviewLine[]): number[] {
  const those = (doubtful: boolean) =>
    lines.flatMap(({ warning }, index) => (warning === doubtful ? [index] : []))
  return [...those(true), ...those(false)]
}

interface LineProps {
  line: ReviewLine
  /**
   * The place in `review.lines`, not on the screen; `review.change` and the visible line number
   * both depend on it.
   */
  index: number
  review: Review
  unit: string
}

function Line({ line: { row, hint, warning }, index, review, unit }: LineProps) {
  const roster = review.roster.value
  // Everybody in every line would be thousands of choices: the rest comes when a finger or the focus does.
  const [everybody, setEverybody] = useState(false)
  // Stays on while the line is mounted, so the full list is built at most once for an unchanged
  // roster and candidates.
  const listAll = () => setEverybody(true)
  // Once everybody is listed, the second dependency stays `true`, and choosing another student no
  // longer rebuilds the options. Before that, a new `row.key` must rebuild them, or the select
  // would have no option for its value.
  const options = useMemo(
    () => choices(roster, everybody ? undefined : row.key, row.candidates),
    [roster, everybody || row.key, row.candidates],
  )
  // Locks the checkbox as well. A skipped line locks just the student and the value, so that it
  // can be ticked again.
  const fixed = review.confirming.value || !!row.done
  const label = `第${index + 1}行`
  return (
    <li class={warning ? 'se-smart-line warn' : 'se-smart-line'}>
      <div>
        <label>
          <input
            type="checkbox"
            checked={!row.skip}
            disabled={fixed}
            onChange={(event) => review.change(index, { skip: !event.currentTarget.checked })}
          />
          {index + 1}. {row.original}
        </label>
        <p>{hint}</p>
      </div>
      <select
        class="m-input"
        aria-label={`${label}学生`}
        value={row.key}
        disabled={fixed || !!row.skip}
        onPointerDown={listAll}
        onFocus={listAll}
        onChange={(event) => review.change(index, { key: event.currentTarget.value })}
      >
        <option value="">选择学生</option>
        {options}
      </select>
      <input
        class="m-input"
        aria-label={`${label}成绩${unit && `（${unit}）`}`}
        autocomplete="off"
        value={row.raw}
        disabled={fixed || !!row.skip}
        onInput={(event) => review.change(index, { raw: event.currentTarget.value })}
      />
    </li>
  )
}

/** Whom the line could mean, then everybody else, or of them only the one who is chosen. */
function choices(
  roster: readonly SmartEntryPerson[],
  chosen: string | undefined,
  candidates: readonly string[],
) {
  // With candidates a and b, a `chosen` of d gives a, b, d, and a `chosen` of a gives a, b.
  // Options are keyed by position because `person.key` may be empty.
  const likely = new Set(candidates)
  return [
    ...roster.filter(({ key }) => likely.has(key)),
    ...roster.filter(({ key }) => !likely.has(key) && (chosen === undefined || key === chosen)),
  ].map((person, at) => (
    <option key={at} value={person.key} disabled={!person.key || !!person.blocked}>
      {displayName(person)}
      {person.blocked && `（${person.blocked}）`}
    </option>
  ))
}

/** A page's own keys (a stopwatch, a keypad) must not hear what is typed here. Escape and Tab belong to the layer. */
function keepFromPage(event: KeyboardEvent): void {
  // Stops only the bubbling to outer listeners; the typed character still arrives in the field.
  if (event.key !== 'Escape' && event.key !== 'Tab') event.stopPropagation()
}
