/*
 * Guards the reading and changing of training groups, while the store keeps the groups themselves.
 * Changes pass through one write function, which starts only when the scope is current, the groups
 * are confirmed, the role may write and no other write is running. A write that fails or answers
 * false withdraws the confirmation, and further changes are refused until load has succeeded
 * again.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { GroupMove } from '../../../api/endpoints/groups.ts'
import { EVENT_LABELS, type EventKey } from '../../../catalogue/sports.ts'
import type { Current } from '../../../identity/people.ts'
import { mayWrite } from '../../../page-kit/role.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { createLoadSlot, createWriteSlot } from '../../../page-kit/slots.ts'

export interface GroupingWish {
  event: EventKey
  size: number
}

/** The groups of one team, or of the whole school. */
export interface GroupingSession {
  /** The groups on the screen are confirmed by a read. */
  loaded: ReadonlySignal<boolean>
  loading: ReadonlySignal<boolean>
  busy: ReadonlySignal<boolean>
  mayEdit: ReadonlySignal<boolean>
  load(): Promise<void>
  /** `wishNow` is asked again after the confirmation. */
  generate(wishNow: () => GroupingWish): Promise<void>
  clear(): Promise<void>
  move(groupId: string, athleteId: string, direction: GroupMove['direction']): Promise<void>
}

type Services = Pick<PageServices, 'store' | 'identity' | 'overlays'>

export function createGrouping({ store, identity, overlays }: Services, current: Current): GroupingSession {
  const reads = createLoadSlot<boolean>(current)
  const writes = createWriteSlot(current)
  const unconfirmed = signal(false)
  const loading = computed(() => reads.state.value.loading)
  // Needs a finished read that answered true and no doubtful write since.
  const loaded = computed(() => !loading.value && reads.state.value.value === true && !unconfirmed.value)
  const mayEdit = computed(() => mayWrite(identity.signedIn))
  const mayChange = () => current() && loaded.peek() && mayEdit.peek() && !writes.busy.peek()
  const teamName = () => store.currentTeam.peek()?.name ?? '全校在训队员'

  async function write(action: () => Promise<boolean>): Promise<boolean> {
    const outcome = mayChange() ? await writes.run(action) : undefined
    const done = outcome?.ok === true && outcome.value
    // No outcome means that nothing is known to have gone wrong, so the groups stay confirmed. A
    // failure or a false answer leaves the stored state in doubt.
    if (outcome && !done) unconfirmed.value = true
    return done
  }

  return {
    loaded,
    loading,
    busy: writes.busy,
    mayEdit,
    async load() {
      // A read during a write could confirm groups that the write is about to change.
      if (writes.busy.peek()) return
      unconfirmed.value = false
      // Both reads must settle without an error, but only the answer for the groups decides
      // whether they are confirmed.
      await reads.load(async () => (await Promise.all([store.fetchGroups(), store.fetchAthletes()]))[0])
    },
    async generate(wishNow) {
      if (!mayChange()) return
      const { event, size } = wishNow()
      const agreed =
        store.groups.peek().length === 0 ||
        (await overlays.confirm({
          title: '重新生成确认',
          content: `将为「${teamName()}」按${EVENT_LABELS[event]}生成${size}人组，替换当前分组和手工调整。历史成绩保留。`,
          confirmText: '重新生成',
          bad: true,
        }))
      // If the user agreed to sprint in twos and the wish now says threes, nothing is generated,
      // since the text confirmed no longer fits.
      if (agreed && wishNow().event === event && wishNow().size === size) {
        await write(() => store.generateGroups(event, size))
      }
    },
    async clear() {
      const content = `清空「${teamName()}」当前分组？历史成绩仍保留。`
      if (await overlays.confirm({ title: '清空确认', content, bad: true })) await write(store.clearGroups)
    },
    async move(groupId, athleteId, direction) {
      const moved = await write(() => store.moveAthlete(groupId, athleteId, direction))
      if (moved) overlays.toast(direction === 'up' ? '已上移' : '已下移', 'success')
    },
  }
}
