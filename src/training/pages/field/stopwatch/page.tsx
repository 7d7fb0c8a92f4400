/*
 * Puts the stopwatch page together around one watch, which belongs to a coach, a school and a
 * team, or offline to a chosen round. `useWatch` makes the watch and ties its life to the page: it
 * restores the round, reads the roster and looks again when the page is shown later. The views get
 * the watch and read its signals. The cards for timing and binding appear once the round is
 * restored.
 */
import { useLayoutEffect } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Notice, Wait } from '../../../../kit/ui/status/notice.tsx'
import { type SchoolScope, useSchoolScope, useUntilReplaced } from '../../../page-kit/scope.ts'
import { useOnScreen } from '../../../page-kit/use/on-screen.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { stopwatchKey } from '../../../records/stopwatch-rounds.ts'
import { useLaterShow } from '../../../runtime/page/life.ts'
import { useTraining, useTrainingStorage } from '../../../use-training.ts'
import { TeamContextBar } from '../../../widgets/team/context-bar.tsx'
import { createWatch, type Watch } from './session.ts'
import { useOfflineRounds } from './use-offline-rounds.ts'
import { Assignment } from './views/assignment.tsx'
import { LapList } from './views/lap-list.tsx'
import { OfflineCard } from './views/offline-card.tsx'
import { Pickers } from './views/pickers.tsx'
import { Distance, RoundSetup } from './views/round-setup.tsx'
import { TimingCard } from './views/timing-card.tsx'
import { Troubles } from './views/troubles.tsx'
import './stopwatch.css'

export function Stopwatch() {
  useRequireAuth(true)
  const { host } = useTraining()
  const scope = useSchoolScope(true)
  const offline = useOfflineRounds(scope)
  const watch = useWatch(scope, offline.chosen.value)
  const visible = useOnScreen()
  // Until the stored round is read, nothing can be timed, or a new round could be written over it.
  // Relinking hides the timing as well.
  const timing = watch.restored.value && !offline.relinking
  const toAccount = (
    <Button look="small" onPress={host.openNativeAccount}>
      返回账号
    </Button>
  )

  return (
    <div class="m-main stopwatch">
      {!scope.offline && !offline.relinking && <TeamContextBar />}
      {scope.offline && !timing && <OfflineCard offline={offline} watch={watch} />}
      {!scope.current() && <Notice action={toAccount}>请先登录并选择学校</Notice>}
      {!scope.offline && scope.current() && !watch.canWrite.value && (
        <Notice tone="warn">当前身份仅可查看，不能计时或登记</Notice>
      )}
      {watch.legacyNote.value && <Notice>旧版计时未绑定账号，已保留但不会自动恢复。</Notice>}
      {timing && <TimingCard watch={watch} visible={visible} />}
      {offline.relinking ? <Wait>正在核对身份和原队伍，计次仍保留在本机…</Wait> : <Troubles watch={watch} />}
      {timing && (
        <>
          {scope.offline && <OfflineCard offline={offline} watch={watch} />}
          <Distance watch={watch} />
          <Assignment watch={watch} />
          <RoundSetup watch={watch} />
          <LapList watch={watch} />
          <Pickers watch={watch} />
        </>
      )}
    </div>
  )
}

function useWatch(scope: SchoolScope, offlineKey: string): Watch {
  const services = useTraining()
  const { store } = services
  const { userId, schoolId } = scope
  const offline = scope.offline !== undefined
  const teamId = store.currentTeamId.value
  // The team is part of the key, so each team has its own round. Without a user or a school the
  // key is empty, `current` below is false, and the watch neither reads nor writes.
  const key = offline ? offlineKey : userId && schoolId ? stopwatchKey(userId, schoolId, teamId) : ''
  const vaultOpen = useTrainingStorage()
  const teamRead = store.teamStatus.value === 'ready'

  const watch = useUntilReplaced(
    (inUse) => {
      // `teamId` is the team of this render and `peek` gives the one of the moment, so a watch
      // stops writing as soon as the team changes, even before the next render. Offline the chosen
      // round decides, not the team.
      const sameTeam = () => offline || store.currentTeamId.peek() === teamId
      const current = () => key !== '' && inUse() && scope.current() && sameTeam()
      return createWatch(services, { key, offline, current })
    },
    [scope, key],
  )
  // Waits for the vault to open. `void` keeps the promise from being taken for the effect's
  // cleanup.
  useLayoutEffect(() => void (vaultOpen && watch.restore()), [watch, vaultOpen])
  // `teamRead` is not used inside, but a change of it has to read the roster again.
  useLayoutEffect(() => void watch.roster.reload(), [watch, teamRead])
  // The effect's cleanup is the `Stop` that `fixWhenKnown` returns, so a replaced watch no longer
  // writes a roster.
  useLayoutEffect(watch.roster.fixWhenKnown, [watch])
  useLaterShow(watch.comeBack)
  return watch
}
