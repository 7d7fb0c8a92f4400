/*
 * Shows the current team's members and lets the teacher add or remove them. The card owns the open
 * state of the add dialog and passes the same add action to its header and to the empty roster.
 * Removal runs from confirmation through the request to reloading the team and the list.
 */
import { useState } from 'preact/hooks'
import { eventLabel } from '../../catalogue/sub-events.ts'
import { succeeded } from '../../page-kit/replies.ts'
import { useTraining } from '../../use-training.ts'
import { NO_VALUE } from '../formats.ts'
import type { DeskMember } from '../team.ts'
import { useDesk } from '../use-desk.ts'
import { type DeskAction, DeskButton } from '../widgets/button.tsx'
import { Card } from '../widgets/cards.tsx'
import { EmptyState, Failure, Standby } from '../widgets/states.tsx'
import { Person, Table } from '../widgets/table.tsx'
import { AddMembersDialog } from './add-members-dialog.tsx'
import { StatusPill } from './status-pill.tsx'

export function RosterCard() {
  const { team } = useDesk()
  const [adding, setAdding] = useState(false)
  const add = { label: '加入队员', onClick: () => setAdding(true) }
  return (
    <Card title="当前队员" note={team.name || '选择左侧队伍后查看'} action={add}>
      <Roster add={add} />
      {adding && <AddMembersDialog onClose={() => setAdding(false)} />}
    </Card>
  )
}

function Roster({ add }: { add: DeskAction }) {
  const { store, teamsApi, overlays } = useTraining()
  const { scope, team, say, sayFailure } = useDesk()

  async function remove({ id, name }: DeskMember): Promise<void> {
    const content = `将 ${name} 从当前队伍移出？历史成绩仍保留在云端。`
    // Without a team no question is asked. The scope is checked last because it can change while
    // the confirmation is open, and a removal should not go out for a scope that has ended.
    if (!team.id || !(await overlays.confirm({ title: '移出队员', content, bad: true })) || !scope.current())
      return
    // Only the request is guarded, so trouble while reloading afterwards is not reported as a
    // failed removal.
    try {
      succeeded(await teamsApi.removeMember(team.id, id), '移出队员没有完成')
    } catch (error) {
      return sayFailure(error, '移出队员失败，请重试')
    }
    say('已移出队伍，历史成绩保留', 'success')
    // Reloads the roster only if this team is still selected; otherwise it would switch the
    // teacher back.
    if (store.currentTeamId.peek() === team.id) await store.setCurrentTeam(team.id)
    await store.fetchTeams()
  }

  // Loading and error are handled before the empty check, since a roster that has not arrived
  // would otherwise read as a team without members.
  if (store.teamStatus.value === 'loading') return <Standby>正在读取名单…</Standby>
  if (store.teamStatus.value === 'error') {
    return (
      <Failure
        text={store.teamError.value || '名单读取失败'}
        onRetry={() => team.id && store.setCurrentTeam(team.id)}
      />
    )
  }
  if (team.roster.length === 0) {
    return (
      <EmptyState
        title="当前队伍还没有队员"
        text="从学校学员名单里加入队员，成绩与签到会自动按这份名单联动。"
        action={add}
      />
    )
  }
  return (
    <Table kind="roster" heads={['队员', '班级', '主项', '状态']}>
      {team.roster.map((member) => (
        <div key={member.id}>
          <Person name={member.name} />
          <span>{member.className}</span>
          <span>{member.mainEvent ? eventLabel(member.mainEvent) : NO_VALUE}</span>
          <StatusPill status={member.status} />
          <DeskButton kind="ghost" label="移出" onClick={() => remove(member)} />
        </div>
      ))}
    </Table>
  )
}
