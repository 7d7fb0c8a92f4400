/*
 * Draws the form for a new match, with different fields for an official match and a teaching one.
 * It keeps no state: each keystroke or chip hands a whole new form to the parent, which passes it
 * back as a prop. Only the team is adjusted on the way, both for the chips and for what is sent.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import type { MatchKind } from '../../../api/endpoints/matches.ts'
import { SPORT_LABELS, type SportKey } from '../../../catalogue/sports.ts'
import { useTrainingStore } from '../../../use-training.ts'
import type { MatchForm } from './entries.ts'
import '../../../../kit/ui/controls/field.css'

interface CreateFormProps {
  sport: SportKey
  kind: MatchKind
  form: MatchForm
  creating: boolean
  /**
   * Gets the complete form with one field replaced, so the parent can store it as it is.
   */
  onChange(form: MatchForm): void
  /**
   * Gets the form with the team that is visibly chosen, which may differ from the stored one.
   */
  onCreate(form: MatchForm): void
  onCancel(): void
}

export function CreateForm({ sport, kind, form, creating, onChange, onCreate, onCancel }: CreateFormProps) {
  const teams = useTrainingStore().teams.value.filter((team) => team.sport === sport)
  // A team that was chosen under another sport has no chip here, and must not be sent unseen.
  const teamId = teams.some(({ id }) => id === form.teamId) ? form.teamId : ''
  // A plain function rather than a component: a component defined here would be a new type on each
  // render, and the input would lose focus while typing.
  const field = (name: keyof MatchForm, hint: string, most = 60) => (
    <input
      key={name}
      class="m-input"
      placeholder={hint}
      aria-label={hint}
      maxLength={most}
      value={form[name]}
      onInput={(event) => onChange({ ...form, [name]: event.currentTarget.value })}
    />
  )

  // The default chip has the empty id, so it lights up when the stored team belongs to another
  // sport. The stored id itself is left alone, and its chip is chosen again if the coach returns
  // to that sport.
  return (
    <Card
      title={
        kind === 'official' ? `登记正式比赛 · ${SPORT_LABELS[sport]}` : `新建${SPORT_LABELS[sport]}教学赛`
      }
    >
      {kind === 'official' ? (
        <>
          {field('league', '赛事名（如 区中学生联赛；友谊赛可留空）')}
          <ChipRail label="参赛队伍">
            {[{ id: '', name: '校队（默认）' }, ...teams].map(({ id, name }) => (
              <Chip key={id} chosen={id === teamId} onPress={() => onChange({ ...form, teamId: id })}>
                {name}
              </Chip>
            ))}
          </ChipRail>
          {field('opponent', '对手（如 实验中学）')}
          <p class="m-muted">正式比赛同样支持实时技术统计与上场时间；赛后在本页「录比分」计入战绩榜。</p>
        </>
      ) : (
        <>
          {field('title', '备注（可选，如 周三教学赛）', 120)}
          <div class="m-row matches-pair">
            {field('teamAName', 'A队')}
            <b>VS</b>
            {field('teamBName', 'B队')}
          </div>
        </>
      )}
      <div class="m-row matches-buttons">
        <Button look="ghost" onPress={onCancel}>
          取消
        </Button>
        <Button busy={creating} onPress={() => onCreate({ ...form, teamId })}>
          {creating ? '创建中…' : '创建并进入'}
        </Button>
      </div>
    </Card>
  )
}
