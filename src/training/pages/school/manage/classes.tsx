/*
 * Lists the school's classes with a field for adding one, and lets a row turn into a rename form.
 * The components keep no state of their own: the typed name, the rename draft and the busy flag
 * live in the session, whose methods read them, so the buttons and the confirm handlers pass no
 * text along. Until the classes have a value the list is simply empty.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import type { SchoolClass } from '../../../api/endpoints/classes.ts'
import { TextField } from '../../../widgets/form/text-field.tsx'
import type { ManageSession } from './session.ts'

export function Classes({ session }: { session: ManageSession }) {
  const { newClass } = session
  return (
    <section class="m-block">
      <SectionHead title="班级管理（统一班级名，避免统计分裂）" />
      <div class="m-lanes school-list">
        {session.classes.value.value?.map((entry) => (
          <ClassRow key={entry.id} entry={entry} session={session} />
        ))}
      </div>
      <div class="m-row">
        <TextField
          bare
          label="新班级名"
          placeholder="输入新班级名"
          value={newClass.value}
          onType={(name) => (newClass.value = name)}
          onConfirm={session.createClass}
        />
        <Button look="small" disabled={session.changing.value} onPress={session.createClass}>
          新建班级
        </Button>
      </div>
    </section>
  )
}

function ClassRow({ entry, session }: { entry: SchoolClass; session: ManageSession }) {
  const { renaming } = session
  const busy = session.changing.value
  // The session holds a single draft, so one row at most is a form, and starting on another class
  // replaces the unsaved name.
  if (renaming.value?.id === entry.id) {
    return (
      <div>
        <TextField
          bare
          label="班级名"
          value={renaming.value.name}
          onType={(name) => (renaming.value = { id: entry.id, name })}
          onConfirm={session.saveRename}
        />
        <Button look="small" disabled={busy} onPress={session.saveRename}>
          保存
        </Button>
        <Button look="small ghost" disabled={busy} onPress={() => (renaming.value = undefined)}>
          取消
        </Button>
      </div>
    )
  }
  // The rename button puts the entry itself in as the draft, so the field opens with the present
  // name. Typing then sets a new object each time and never alters the listed entry.
  return (
    <ListRow title={<b>{entry.name}</b>} note={`${entry.athleteCount ?? 0} 名学生`}>
      <Button look="small ghost" disabled={busy} onPress={() => (renaming.value = entry)}>
        改名
      </Button>
      <Button look="small ghost" bad disabled={busy} onPress={() => session.removeClass(entry)}>
        删除
      </Button>
    </ListRow>
  )
}
