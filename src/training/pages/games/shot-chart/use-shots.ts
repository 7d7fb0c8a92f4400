/*
 * Holds the chosen player, loads the heatmap for that player or the whole team, and records or
 * takes back shots. Choosing a player changes the keys of the heatmap's load and of the write, so
 * figures and results belong to one match and one player. Each successful write reloads the
 * heatmap, so the totals come from the cloud and are not counted here.
 */
import { useLayoutEffect, useState } from 'preact/hooks'
import { listOf } from '../../../../kit/plain-data.ts'
import type { ApiEnvelope } from '../../../api/envelope.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useLoad } from '../../../page-kit/use/load.ts'
import { useWrite } from '../../../page-kit/use/write.ts'
import { useTraining } from '../../../use-training.ts'
import { toldCalls } from '../calls.ts'
import { basketballFirst, type Heatmap, readHeatmap, type Shooter } from './zones.ts'

export interface Shots {
  shooters: readonly Shooter[]
  /** None stands for the whole team. */
  shooter: Shooter | undefined
  heatmap: Heatmap | undefined
  /** While a write runs, no other is taken. */
  busy: boolean
  select(athleteId: string | undefined): void
  record(zone: number, made: 0 | 1): Promise<void>
  undo(): Promise<void>
}

/** The shots of one match, or without one those of the school. */
export function useShots(matchId: string | undefined): Shots {
  const { shotsApi, matchesApi, store, overlays, device } = useTraining()
  const scope = useSchoolScope()
  // Only the id is kept; the player is looked up in the present list on each render.
  const [athleteId, select] = useState<string>()

  // A player chosen under one scope means nothing in another, so the choice is cleared before the
  // athletes are fetched.
  useLayoutEffect(() => {
    select(undefined)
    if (scope.current()) void store.fetchAthletes()
  }, [store, scope])
  // Without a match id this resolves to undefined and sends no request.
  const { value: match } = useLoad(scope, [matchId], async (wanted) =>
    matchId ? toldCalls(overlays, wanted).read(matchesApi.detail(matchId), '比赛加载失败') : undefined,
  )
  const heatmap = useLoad(scope, [matchId, athleteId], async (wanted) =>
    readHeatmap(await toldCalls(overlays, wanted).read(shotsApi.heatmap(athleteId, matchId), '加载失败')),
  )
  const write = useWrite(scope, [matchId, athleteId])
  // A match offers its own members, otherwise the school's athletes are brought into the same
  // shape. Until the match has loaded there are no members to go by.
  const shooters = matchId
    ? listOf(match?.members)
    : store.athletes.value.map(({ id, name, event }) => ({ athleteId: id, name, mainEvent: event }))
  // Undefined also when the chosen id is not in the list, which `record` relies on to refuse an
  // outsider in a match.
  const shooter = shooters.find((one) => one.athleteId === athleteId)

  /** Whether it is done, and still for this shooter. */
  async function change(call: () => Promise<ApiEnvelope>, failure: string): Promise<boolean> {
    // The reload is part of the write, so the caller's toast or vibration comes after the new
    // figures have been fetched. A failed write skips it.
    const outcome = await write.run(async (current) => {
      const reply = await toldCalls(overlays, current).send(call(), failure)
      if (reply) await heatmap.reload()
      return reply
    })
    // A run can succeed while `send` gave no reply, so both are checked.
    return outcome?.ok === true && outcome.value !== undefined
  }

  return {
    shooters: basketballFirst(shooters),
    shooter,
    heatmap: heatmap.value,
    busy: write.busy,
    select,
    async record(zone, made) {
      if (!athleteId) return overlays.toast('先选一名球员再打点')
      // A match that is still loading has no status and is refused in the same way as one that has
      // ended. Without a match id, neither condition applies.
      if (matchId && !(match?.status === 'live' && shooter))
        return overlays.toast('请确认比赛进行中，并选择本场球员')
      if (await change(() => shotsApi.add({ athleteId, zone, made, matchId }), '记录失败')) device.vibrate()
    },
    async undo() {
      // The page disables its button without a player, so that case passes silently here.
      if (
        athleteId &&
        (await change(() => shotsApi.undo(athleteId, undefined, matchId), '没有可撤销的出手'))
      ) {
        overlays.toast('已撤销上一投')
      }
    },
  }
}
