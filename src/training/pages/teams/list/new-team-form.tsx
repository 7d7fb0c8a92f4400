/*
 * Draws the form for a new team as a controlled view over the list session. Values come from the
 * session's form signal and changes go back as partial edits, so typed text survives when the form
 * is hidden. Checking the input and creating the team are left to the session.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { SPORTS } from '../../../catalogue/sports.ts'
import { ChipChoice } from '../../../widgets/form/chip-choice.tsx'
import { TextField } from '../../../widgets/form/text-field.tsx'
import { sportIcon, sportLabel } from '../sport.ts'
import type { TeamsSession } from './session.ts'

export function NewTeamForm({ session }: { session: TeamsSession }) {
  const form = session.form.value
  // While this is true the text fields are locked and the create button is busy, since the session
  // has already taken its copy of the values.
  const creating = session.creating.value
  // The raw sport key stays the option's value, because that is what the session stores and sends;
  // icon and label are for display only.
  const sports = SPORTS.map((value: string) => ({
    value,
    label: (
      <>
        <Icon name={sportIcon(value)} />
        {sportLabel(value)}
      </>
    ),
  }))
  return (
    <Card title="新建队伍" note="填写队名并选择运动类别，人员与计划可稍后添加。">
      <TextField
        bare
        label="队名"
        placeholder="队名（如：校篮球队 / 田径二队）"
        maxLength={60}
        value={form.name}
        disabled={creating}
        onType={(name) => session.edit({ name })}
      />
      <ChipChoice
        label="运动类别"
        layout={3}
        options={sports}
        chosen={form.sport}
        onChoose={(sport) => session.edit({ sport })}
      />
      <TextField
        bare
        label="简介"
        placeholder="简介（可选，如训练时段/带队教练）"
        maxLength={255}
        value={form.description}
        disabled={creating}
        onType={(description) => session.edit({ description })}
      />
      <div class="training-actions">
        <Button look="ghost" onPress={() => session.showForm(false)}>
          取消
        </Button>
        <Button busy={creating} onPress={session.create}>
          {creating ? '创建中…' : '创建队伍'}
        </Button>
      </div>
    </Card>
  )
}
