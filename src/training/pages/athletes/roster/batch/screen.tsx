/*
 * Draws the batch import form: training group, class, pasted text, error notice and the two
 * buttons at the foot. It keeps no state of its own. Every input sends a partial change to `edit`,
 * the form signal then redraws the fields, and the import button starts `run`. An unconfirmed
 * import shows up in the notice, which reads the error of the same roster session.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { EVENT_OPTIONS } from '../../../../catalogue/sports.ts'
import { eventLabel } from '../../../../catalogue/sub-events.ts'
import { ChipChoice } from '../../../../widgets/form/chip-choice.tsx'
import { Heading } from '../../../../widgets/form/heading.tsx'
import { ClassField, PageError } from '../fields.tsx'
import type { RosterSession } from '../session.ts'

export function BatchScreen({ roster }: { roster: RosterSession }) {
  // `edit` merges, so each field passes only its own property and leaves the others as they are.
  const { edit, form, run } = roster.batch
  // The busy state belongs to the current view's write. It disables the import button, so the same
  // text is not sent a second time by another press.
  const importing = roster.view.value.write.busy.value
  return (
    <>
      <Heading title="批量导入" onBack={roster.backToList} />
      <div class="m-block">
        <p class="training-label">① 选择训练组</p>
        <ChipChoice
          label="训练组"
          layout={4}
          options={EVENT_OPTIONS}
          chosen={form.value.event}
          onChoose={(event) => edit({ event })}
        />
      </div>
      <ClassField
        roster={roster}
        label="② 班级（选填，应用到本批全部）"
        value={form.value.className}
        onType={(className) => edit({ className })}
      />
      <label class="training-field">
        <span>③ 粘贴名单（每行「姓名 成绩」，成绩可省略；成绩单位=秒，1分05秒填 65）</span>
        <textarea
          class="m-input"
          rows={7}
          placeholder={'张三 13.5\n李四 14.0\n王五'}
          value={form.value.text}
          onInput={({ currentTarget }) => edit({ text: currentTarget.value })}
        />
      </label>
      <PageError roster={roster} />
      <div class="m-foot roster-import">
        <Button look="ghost" onPress={roster.backToList}>
          取消
        </Button>
        <Button disabled={importing} onPress={run}>
          {importing ? '导入中...' : `导入到${eventLabel(form.value.event)}`}
        </Button>
      </div>
    </>
  )
}
