/*
 * Lists today's tasks from the computer's configuration and the phone's draft, both read anew on
 * each render. Every row opens the same full list, as does the button in the heading. Notes about
 * tasks that cannot be shown stand below the rows, or the first one takes their place when there
 * are none.
 */
import { TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { ListRow } from '../../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { createFormDrafts } from '../../../shell/drafts/store.ts'
import type { HomeContext, HomePiece } from '../context.ts'
import { todayTasks, todoNotes } from './today-tasks.ts'

/** The section 今日待办, with its heading. */
export const TodayTodos: HomePiece = ({ home }) => {
  // Reading `panel.value` below subscribes the section, so switching back to the workbench renders
  // it again and reads the draft again.
  const { config, hub, panel } = home
  // Whoever comes back to the workbench may have noted something meanwhile.
  const todos = panel.value === 'home' ? todayTasks(config, draftOf(home), hub.localDate()) : []
  const notes = todoNotes(config)
  const open = () => home.openPage(home.todoListPage())
  return (
    <section class="m-block">
      <SectionHead title="今日待办">
        <TextButton onPress={open}>全部待办 ›</TextButton>
      </SectionHead>
      <div class="m-lanes">
        {todos.map(({ title, clock, note }, at) => (
          <ListRow
            key={`${at} ${title}`}
            icon="radio_button_unchecked"
            title={title || '未命名待办'}
            note={[clock, note].filter(Boolean).join(' · ') || '今天'}
            onPress={open}
          />
        ))}
        {todos.length === 0 && <p>{notes[0] ?? '暂无可显示的待办，可添加一件操场上的小事。'}</p>}
      </div>
      {todos.length > 0 &&
        notes.map((note) => (
          <p key={note} class="m-muted">
            {note}
          </p>
        ))}
    </section>
  )
}

/** What the to-do page keeps on the phone until it is sent. */
function draftOf({ env, hub }: HomeContext): unknown {
  try {
    return createFormDrafts(env, hub).read('todo')
  } catch {
    // A draft that cannot be read must not take the whole section down with it.
    return null
  }
}
