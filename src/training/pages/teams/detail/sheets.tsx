/*
 * Draws the two sheets of the team detail: one ticks athletes who are to join the team, the other
 * edits the jersey text of a single member. Both are views over the signals of the session they
 * are given and keep no state of their own. Ticks and typed text go straight back into that
 * session, and its methods do the saving. Closing a sheet means writing the signal that decides
 * whether it is shown.
 */
import { useComputed } from '@preact/signals'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { TickBox } from '../../../../kit/ui/controls/tick-box.tsx'
import { Sheet } from '../../../../kit/ui/layers/sheet.tsx'
import { classLabel } from '../../../catalogue/class-labels.ts'
import { EVENT_LABELS } from '../../../catalogue/sports.ts'
import type { Athlete } from '../../../store/state.ts'
import { useTrainingStore } from '../../../use-training.ts'
import { TextField } from '../../../widgets/form/text-field.tsx'
import { candidatesFor } from './members.ts'
import type { TeamSession, TeamWithMembers } from './session.ts'

export function AddSheet({ team, session }: { team: TeamWithMembers; session: TeamSession }) {
  const candidates = candidatesFor(team.members, useTrainingStore().athletes.value)
  // With three ids ticked, the title and the confirm button both show 3, because both use this one
  // size.
  const count = session.ticked.value.size
  return (
    <Sheet title={`添加队员（${count} 人已选）`} cancel="关闭" onClose={() => (session.adding.value = false)}>
      <div class="m-block">
        {candidates.length === 0 ? (
          <p class="m-sheet-hint">
            这个队伍还没有可以加入的队员（全部学员都已经在队中），或者学校名册里还是空的。
          </p>
        ) : (
          <div class="m-lanes team-candidates">
            {candidates.map((athlete) => (
              <Candidate key={athlete.id} athlete={athlete} session={session} />
            ))}
          </div>
        )}
        <div class="training-actions">
          <Button look="ghost" onPress={session.addNewAthlete}>
            添加新运动员
          </Button>
          <Button busy={session.saving.value} onPress={session.addTicked}>{`确认入队（${count}）`}</Button>
        </div>
      </div>
    </Sheet>
  )
}

/** It follows its own tick only: a school may have hundreds. */
function Candidate({ athlete, session }: { athlete: Athlete; session: TeamSession }) {
  // The computed value is a plain boolean, so a change of the set redraws this row only when its
  // own membership flips. Reading the set directly in the body would subscribe each row to every
  // tick.
  const ticked = useComputed(() => session.ticked.value.has(athlete.id))
  return (
    <TickBox ticked={ticked.value} onTick={(on) => session.tick([athlete.id], on)}>
      <b>{athlete.name}</b>
      <small>{`${classLabel(athlete)} · ${EVENT_LABELS[athlete.event] ?? athlete.event}`}</small>
    </TickBox>
  )
}

export function JerseySheet({ session: { jersey, saving, saveJersey } }: { session: TeamSession }) {
  // The signal doubles as the open flag: undefined draws nothing, so the parent can render this
  // sheet without a condition.
  if (!jersey.value) return null
  const { member, text } = jersey.value
  // Carries the member and text of this render. Typing replaces the signal's object, which redraws
  // the sheet and makes a new callback with the latest text.
  const save = () => saveJersey(member, text)
  return (
    <Sheet title={`${member.name} · 球衣号`} onClose={() => (jersey.value = undefined)}>
      <div class="m-block">
        <TextField
          bare
          label="球衣号"
          placeholder="如 23"
          maxLength={8}
          value={text}
          disabled={saving.value}
          onType={(typed) => (jersey.value = { member, text: typed })}
          onConfirm={save}
        />
        <Button busy={saving.value} onPress={save}>
          保存
        </Button>
      </div>
    </Sheet>
  )
}
