/*
 * Shows the drafts grouped by day, and lets the teacher edit or remove one. A press on a row puts
 * it into `session.edited`, and the editor below works on that signal alone. Typing therefore
 * leaves the list as it is, cancelling just clears the signal, and saving goes through
 * `session.saveEdit`. While `session.busy` is set, the rows, their delete buttons and the editor's
 * fields are disabled.
 */
import { useEffect, useRef, useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { ItemFields } from './item-fields.tsx'
import type { Day } from './list.ts'
import type { TodoSession } from './session.ts'

interface Props {
  session: TodoSession
}

/** The to-dos that have not left the phone yet. */
export function DraftList({ session }: Props) {
  const [deleting, setDeleting] = useState(false)
  const days = session.days.value
  // The editor is keyed by the place of this row. Typing keeps the place, so the same editor and
  // its focus stay; choosing another row builds a new editor, which scrolls into view again.
  const edited = session.edited.value
  return (
    <section class="m-block">
      <SectionHead title="手机待提交草稿">
        {days.length > 0 && (
          <TextButton onPress={() => setDeleting(!deleting)}>{deleting ? '完成' : '编辑草稿'}</TextButton>
        )}
      </SectionHead>
      {days.length === 0 && <p class="m-card m-muted">还没有待提交事项</p>}
      {days.map(({ heading, rows }) => (
        <div key={heading} class="m-block">
          <h3 class="m-muted">{heading}</h3>
          <div class="m-lanes">
            {rows.map((row) => (
              <Row key={row.place} session={session} row={row} deleting={deleting} />
            ))}
          </div>
        </div>
      ))}
      {days.length > 0 && <p class="m-muted">手机草稿未入电脑原账，提交后等待电脑读回</p>}
      {edited && <Editor key={edited.place} session={session} row={edited} />}
    </section>
  )
}

type RowProps = Props & { row: Day['rows'][number] }

function Row({ session, row, deleting }: RowProps & { deleting: boolean }) {
  const { title, note, clock } = row.item
  const disabled = session.busy.value
  const edit = () => {
    // The row goes in as it is, without a copy. That works because the editor replaces the object
    // on each change and never writes into the item it was given.
    session.edited.value = row
  }
  return (
    <div class="todo-row">
      <button id={`todo-${row.place}`} type="button" class="m-row m-grow" disabled={disabled} onClick={edit}>
        <span class="m-grow">
          {title}
          {note && <small>{note}</small>}
        </span>
        <span class="m-num">{clock}</span>
      </button>
      {deleting && (
        <button
          type="button"
          class="m-btn small ghost bad"
          aria-label={`删除待办：${title}`}
          disabled={disabled}
          onClick={() => session.remove(row.place)}
        >
          删除
        </button>
      )}
    </div>
  )
}

function Editor({ session, row: { item, place } }: RowProps) {
  const card = useRef<HTMLDivElement>(null)
  // Runs once for each editor. With `nearest` the page moves no further than needed, and not at
  // all when the card is already in full view.
  useEffect(() => card.current?.scrollIntoView({ block: 'nearest' }), [])
  const change = (changed: Partial<typeof item>) => {
    // A new object is needed each time, as a signal tells its readers only of a different value.
    // `changed` is spread last and wins: `{ title: 'x' }` replaces the title and keeps date, time
    // and note.
    session.edited.value = { place, item: { ...item, ...changed } }
  }
  const save = () => {
    // When `saveEdit` doesn't succeed, the focus goes to the title. `ItemFields` builds the id
    // `edit-title` from the prefix `edit` given below, so the two must be changed together.
    if (!session.saveEdit()) document.getElementById('edit-title')?.focus()
  }
  const cancel = () => {
    session.edited.value = undefined
    // Gives the focus back to the row that was being edited, found by the id that `Row` builds
    // from the same place; otherwise it would be lost with the editor.
    document.getElementById(`todo-${place}`)?.focus()
  }
  return (
    <div class="m-card todo-editor" ref={card}>
      <h2>编辑待办</h2>
      <ItemFields id="edit" item={item} disabled={session.busy.value} onChange={change} onEnter={save} />
      <div class="form-pair">
        <Button look="small ghost" onPress={cancel}>
          取消编辑
        </Button>
        <Button look="small" onPress={save}>
          保存修改
        </Button>
      </div>
    </div>
  )
}
