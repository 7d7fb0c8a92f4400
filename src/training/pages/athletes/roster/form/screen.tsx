/*
 * Draws one form for two modes, adding an athlete and editing one. Inputs write to `form.typed`
 * through the form's methods, and the signal's change draws the screen again. Adding also offers
 * extra items with their scores, while editing has the conflict card instead. The save button
 * hands over to `roster.add` or `roster.editing.save` according to the mode.
 */
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { EVENT_OPTIONS } from '../../../../catalogue/sports.ts'
import { findSubEvent, getSubEvents } from '../../../../catalogue/sub-events.ts'
import { ChipChoice } from '../../../../widgets/form/chip-choice.tsx'
import { Heading } from '../../../../widgets/form/heading.tsx'
import { TextField } from '../../../../widgets/form/text-field.tsx'
import { bringIntoView, ClassField, PageError } from '../fields.tsx'
import type { RosterSession } from '../session.ts'
import type { AthleteForm } from './athlete-form.ts'
import { conflictLines, scoreExample } from './rules.ts'

export function FormScreen({ roster }: { roster: RosterSession }) {
  const { form } = roster
  // `editing.save` and `editing.overwrite` run in the `write` of this same view, so `busy`
  // disables the save button and the conflict's buttons together.
  const { mode, write } = roster.view.value
  const typed = form.typed.value
  const editing = mode === 'edit'
  const saving = write.busy.value
  // Opening an edit fills the four fields and leaves `extras` alone, so extras from an add form
  // begun earlier could still be there. Counting them as 0 keeps them out of the score's label.
  const extraCount = editing ? 0 : typed.extras.length
  const saveLabel = editing ? '保存修改' : '保存学生'
  return (
    <>
      <Heading
        title={editing ? '编辑学员' : '添加学员'}
        note={editing ? '编辑学员 · 修改主项会自动重算个人最好' : undefined}
        onBack={roster.backToList}
      />
      <ClassField
        roster={roster}
        label="班级"
        value={typed.className}
        onType={(className) => form.edit({ className })}
      />
      <TextField
        label="姓名"
        placeholder="输入学生姓名"
        value={typed.name}
        onType={(name) => form.edit({ name })}
      />
      <div class="m-block">
        <p class="training-label">训练项目</p>
        <ChipChoice
          label="训练项目"
          layout={3}
          options={EVENT_OPTIONS}
          chosen={typed.event}
          onChoose={form.chooseEvent}
        />
      </div>
      {!editing && <ExtraItems form={form} />}
      <TextField
        decimal
        label={`初始成绩（第一项是主项最好成绩${extraCount > 0 ? `，另 ${extraCount} 项按小项单独记` : ''}）`}
        placeholder={scoreExample(typed.event)}
        value={typed.initialScore}
        onType={(initialScore) => form.edit({ initialScore })}
      />
      {!editing && <ExtraScores form={form} />}
      <PageError roster={roster} />
      {editing && <Conflict roster={roster} saving={saving} />}
      <div class="m-foot">
        <Button look="ghost" onPress={roster.backToList}>
          取消
        </Button>
        <Button disabled={saving} onPress={editing ? roster.editing.save : roster.add}>
          {saving ? '保存中...' : saveLabel}
        </Button>
      </div>
    </>
  )
}

/**
 * The options follow the main event, and choosing another event clears the extras, so no item of
 * the former event stays behind.
 */
function ExtraItems({ form }: { form: AthleteForm }) {
  // An item without a score yet is passed as chosen too, so pressing it a second time reads as
  // taking it back.
  const { event, extras, pending = '' } = form.typed.value
  return (
    <div class="m-block">
      <p class="training-label">这个项目的哪几项有初始成绩？（可多选，最多 3 项）</p>
      <ChipChoice
        label="有初始成绩的小项"
        options={getSubEvents(event).map(({ key, label }) => ({ value: key, label }))}
        chosen={[...extras.map(({ key }) => key), pending]}
        onChoose={form.toggleItem}
      />
    </div>
  )
}

function ExtraScores({ form }: { form: AthleteForm }) {
  // With one extra scored and another item pending, this gives two rows, the second without text.
  // The first character typed there goes to `typeExtra`, which makes the item an extra and ends
  // its pending state. If two extras exist already, `typeExtra` refuses the text and the row stays
  // pending.
  const { extras, pending } = form.typed.value
  // In one list with the others, the pending field keeps its focus when it becomes a row.
  const rows = pending ? [...extras, { key: pending, text: '' }] : extras
  return (
    <>
      {rows.map(({ key, text }) => {
        // A key that `findSubEvent` does not know is shown as its own label, with nothing between
        // the brackets for the unit.
        const { label = key, unit = '' } = findSubEvent(key) ?? {}
        return (
          <div key={key} class="roster-extra">
            <TextField
              decimal
              label={`${label}（${unit}）`}
              placeholder="填这一项的初始成绩"
              value={text}
              onType={(typed) => form.typeExtra(key, typed)}
            />
            <TextButton onPress={() => form.dropItem(key)}>{key === pending ? '取消' : '删除'}</TextButton>
          </div>
        )
      })}
    </>
  )
}

/**
 * Lets the coach settle a stale save. `adopt` fills the form from the cloud's row and makes that
 * the new base, so what was typed is replaced. `overwrite` keeps what was typed and sends it
 * against the version of `theirs`, so a still newer change can bring up this card again.
 */
function Conflict({ roster: { editing, form }, saving }: { roster: RosterSession; saving: boolean }) {
  if (!editing.conflict.value) return null
  const { theirs } = editing.conflict.value
  // Without the cloud's row there is nothing to compare with and no version to send over, so both
  // buttons are disabled and the text sends the coach back.
  const lines = theirs
    ? conflictLines(form.typed.value, theirs)
    : ['暂时读不到云端当前值，无法安全覆盖。请返回后刷新名单再改。']
  return (
    <section class="m-card roster-conflict" role="alert" ref={bringIntoView}>
      <h2>这位学员已被其他端修改</h2>
      <p>你打开编辑之后，云端的资料被改过了，没有保存你的修改。请选择：</p>
      <p class="roster-lines">{lines.join('\n')}</p>
      <div class="training-actions">
        <Button
          look="small ghost"
          disabled={saving || !theirs}
          onPress={() => theirs && editing.adopt(theirs)}
        >
          采用云端当前值
        </Button>
        <Button look="small" disabled={saving || !theirs} onPress={() => theirs && editing.overwrite(theirs)}>
          用我的修改覆盖
        </Button>
      </div>
    </section>
  )
}
