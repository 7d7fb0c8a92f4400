/*
 * Lets the teacher tick school athletes who are not in the current team and add them in one
 * request. The athletes come from the shared store, and ticks are kept as a list of ids apart from
 * the search. After a successful write the dialog closes first, then the team list and, if still
 * selected, the team itself are loaded again.
 */
import { useState } from 'preact/hooks'
import { SearchBox } from '../../../kit/ui/controls/search-box.tsx'
import { eventLabel } from '../../catalogue/sub-events.ts'
import { succeeded } from '../../page-kit/replies.ts'
import { useWrite } from '../../page-kit/use/write.ts'
import { useTraining } from '../../use-training.ts'
import { NO_CLASS } from '../team.ts'
import { useDesk } from '../use-desk.ts'
import { DeskButton } from '../widgets/button.tsx'
import { Modal } from '../widgets/modal.tsx'
import { Person } from '../widgets/table.tsx'
import { StatusPill } from './status-pill.tsx'

export function AddMembersDialog({ onClose }: { onClose: () => void }) {
  const { store, teamsApi } = useTraining()
  const { scope, team, say, sayFailure } = useDesk()
  const { busy, run } = useWrite(scope, [team.id])
  const [search, setSearch] = useState('')
  const [picks, setPicks] = useState<readonly string[]>([])
  const wanted = search.trim().toLowerCase()
  // Name and class are searched as one joined string, so "li3" finds Li in class 3A, and an empty
  // search matches everyone. The search only hides rows: someone ticked earlier stays in picks and
  // is still added.
  const offered = store.athletes.value.filter(
    ({ id, name, className }) => !team.members.has(id) && (name + className).toLowerCase().includes(wanted),
  )
  const toggle = (id: string) =>
    setPicks((now) => (now.includes(id) ? now.filter((one) => one !== id) : [...now, id]))

  // The id is fixed at the click, so the later steps refer to the team that was written to.
  async function add(teamId: string): Promise<void> {
    if (picks.length === 0) return say('请先勾选要加入的队员', 'error')
    const outcome = await run(async () =>
      succeeded(await teamsApi.addMembers(teamId, picks), '加入队员没有完成'),
    )
    // Without an outcome there is nothing to report, and the dialog stays as it is.
    if (!outcome) return
    if (!outcome.ok) return sayFailure(outcome.error, '加入队员失败，请重试')
    onClose()
    // If the reply counts 2 added out of 3 picks, the message says 2; only a missing count falls
    // back to 3.
    say(`已加入 ${outcome.value.added ?? picks.length} 名队员`, 'success')
    await store.fetchTeams()
    // The teacher may have switched teams during the waits, and reselecting this one would pull
    // them back.
    if (store.currentTeamId.peek() === teamId) await store.setCurrentTeam(teamId)
  }

  return (
    <Modal
      title="加入队员"
      subtitle={`${team.name || '当前队伍'} · 只显示未在队内的学员`}
      width="820px"
      onClose={() => busy || onClose()}
      footer={
        <>
          <DeskButton label="取消" disabled={busy} onClick={onClose} />
          <DeskButton
            kind="primary"
            label={busy ? '加入中…' : `加入 ${picks.length} 人`}
            disabled={busy || !team.id}
            onClick={() => team.id && add(team.id)}
          />
        </>
      }
    >
      <div class="desk-toolbar">
        <SearchBox label="搜索姓名或班级" value={search} onSearch={setSearch} />
      </div>
      <div class="desk-lanes desk-picks">
        {offered.map(({ id, name, className, event, status }) => (
          <label key={id}>
            <input type="checkbox" checked={picks.includes(id)} onChange={() => toggle(id)} />
            <Person name={name} line={`${className || NO_CLASS} · ${eventLabel(event)}`} />
            <StatusPill status={status} />
          </label>
        ))}
      </div>
    </Modal>
  )
}
