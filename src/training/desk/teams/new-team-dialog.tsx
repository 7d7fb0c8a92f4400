/*
 * Asks for a name and a sport and creates an empty team. The form lives in the desk's choices
 * rather than in component state, so the page's buttons can open and prefill it. After a
 * successful write the form closes, the team list is fetched again and the new team is selected.
 */
import { SPORT_LABELS, SPORTS } from '../../catalogue/sports.ts'
import { useWrite } from '../../page-kit/use/write.ts'
import { useTrainingStore } from '../../use-training.ts'
import { useDesk } from '../use-desk.ts'
import { DeskButton } from '../widgets/button.tsx'
import { Modal } from '../widgets/modal.tsx'
import { DeskSelect } from '../widgets/select.tsx'

const SPORT_OPTIONS = SPORTS.map((value) => ({ value, label: SPORT_LABELS[value] }))

export function NewTeamDialog() {
  const store = useTrainingStore()
  const { scope, choices, say, sayFailure } = useDesk()
  const { busy, run } = useWrite(scope)
  const form = choices.newTeam.value
  // Merges into the latest form value, so changing one field keeps the others.
  const change = (part: Partial<typeof form>) => {
    choices.newTeam.value = { ...choices.newTeam.peek(), ...part }
  }
  // Does nothing while a write is running, so the dialog cannot be closed halfway through.
  const close = () => busy || change({ open: false })

  async function create(): Promise<void> {
    // A name made only of spaces becomes empty and is refused before any request.
    const name = form.name.trim()
    if (!name) return say('请填写队伍名称', 'error')
    const outcome = await run(async () => {
      const team = await store.createTeam({ name, sport: form.sport, includeAllAthletes: false })
      // An empty result becomes an error, so it takes the failure path below instead of passing as
      // a created team.
      if (!team) throw new Error('建队没有完成')
      return team
    })
    if (!outcome) return
    if (!outcome.ok) return sayFailure(outcome.error, '建队失败，请重试')
    // Only the name is cleared; the chosen sport stays. A failed attempt returns earlier and keeps
    // the whole form for another try.
    change({ open: false, name: '' })
    say('队伍已创建，可继续添加队员', 'success')
    await store.fetchTeams()
    // Checked after the list has loaded, because the scope may have ended during the wait.
    if (scope.current()) await store.setCurrentTeam(outcome.value.id)
  }

  return (
    <Modal
      title="新建运动队"
      subtitle="队伍创建后，手机端会立即看到同一份名单"
      onClose={close}
      footer={
        <>
          <DeskButton label="取消" disabled={busy} onClick={close} />
          <DeskButton kind="primary" label={busy ? '创建中…' : '创建队伍'} disabled={busy} onClick={create} />
        </>
      }
    >
      <div class="desk-fields">
        <label>
          <b>队伍名称</b>
          <input
            class="m-input"
            placeholder="例如：校田径队"
            maxLength={60}
            value={form.name}
            onInput={({ currentTarget }) => change({ name: currentTarget.value })}
          />
        </label>
        <div>
          <b>运动项目</b>
          <DeskSelect<string>
            label="运动项目"
            value={form.sport}
            options={SPORT_OPTIONS}
            onChange={(sport) => change({ sport })}
          />
        </div>
      </div>
      <p class="desk-hint">新建后从“加入队员”里选择学校学员；不自动把全校学生塞进队伍。</p>
    </Modal>
  )
}
