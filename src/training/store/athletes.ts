/*
 * Loads, extends and shortens the roster in the core's signals. Reads go through one shared load,
 * while additions and removals wait for the server's answer and then edit the list at hand,
 * without reading it anew. Athletes that the server sends pass through `athleteOf` first.
 */
import { listOf } from '../../kit/plain-data.ts'
import type { AthleteDto, NewAthlete } from '../api/endpoints/athletes.ts'
import type { TrainingApiIndex } from '../api/endpoints/index.ts'
import type { StoreCore } from './core.ts'
import { createSharedLoad } from './shared-load.ts'
import type { Athlete } from './state.ts'

const FRESH_MS = 30_000

export function athleteActions(core: StoreCore, { athletesApi }: TrainingApiIndex) {
  const { athletes, loading } = core.signals

  const roster = createSharedLoad(core, FRESH_MS, (current) =>
    core.act({ failed: false, toast: '获取队员失败', current }, async (wait) => {
      loading.value = true
      try {
        const { success, data } = await wait(athletesApi.list())
        // Thrown, not returned, so that `act` shows the toast.
        if (!success) throw new Error('获取队员失败，请重试')
        core.setState({ athletes: listOf(data).map(athleteOf), loading: false })
        return true
      } finally {
        // A read that is no longer current leaves the flag alone, as it may belong to a newer one.
        if (current()) loading.value = false
      }
    }),
  )

  /** A read that began before the change would take it back. */
  function change(next: readonly Athlete[]): void {
    roster.forget()
    // Clears the flag as well, since a forgotten read may no longer do so itself.
    core.setState({ athletes: next, loading: false })
  }

  return {
    fetchAthletes: roster.run,
    /** Gives the number of new athletes. */
    batchAddAthletes: (items: readonly NewAthlete[]) =>
      core.act({ failed: 0, toast: '批量导入失败' }, async (wait) => {
        const { success, data, count } = await wait(athletesApi.batch(items))
        if (!success) return 0
        const added = listOf(data).map(athleteOf)
        // An athlete that comes back with a known id replaces the old entry: a, b with b, c added
        // gives a, b, c, without a second b.
        const others = athletes.value.filter(({ id }) => !added.some((athlete) => athlete.id === id))
        change([...others, ...added])
        return count ?? added.length
      }),
    removeAthlete: (id: string) =>
      core.act<boolean>({ failed: false, toast: '删除失败' }, async (wait) => {
        const { success } = await wait(athletesApi.remove(id))
        if (!success) return false
        change(athletes.value.filter((athlete) => athlete.id !== id))
        return true
      }),
  }
}

export function athleteOf(told: AthleteDto): Athlete {
  return {
    id: told.id,
    name: told.name,
    className: told.className ?? '',
    event: told.event,
    initialScore: told.initialScore,
    pb: told.pb,
    eventPbs: told.eventPbs ?? {},
    status: told.status,
    pet: { type: told.petType, level: told.petLevel, exp: told.petExp },
    combo: told.combo,
    facePhotoUrl: told.facePhotoUrl ?? null,
  }
}
