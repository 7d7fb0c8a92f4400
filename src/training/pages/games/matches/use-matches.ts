/*
 * Loads the matches of a sport and kind together with their season, and offers the writes that
 * change them. Reads go through `useLoad` and are tied to the scope, sport and kind, while writes
 * go through `send` with a failure text for the coach. A saved score or a deletion reloads both
 * reads, because either can change the season's figures as well as the list.
 */
import { useLayoutEffect } from 'preact/hooks'
import { listOf } from '../../../../kit/plain-data.ts'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { LeagueRecord, MatchKind, MatchRecord, SeasonPlayer } from '../../../api/endpoints/matches.ts'
import type { ApiEnvelope } from '../../../api/envelope.ts'
import { succeeded } from '../../../page-kit/replies.ts'
import { type SchoolScope, useUntilReplaced } from '../../../page-kit/scope.ts'
import { type Load, useLoad } from '../../../page-kit/use/load.ts'
import { useWrite } from '../../../page-kit/use/write.ts'
import { useTraining } from '../../../use-training.ts'
import { toldCalls } from '../calls.ts'
import { type MatchForm, newMatch, scoreRefusal } from './entries.ts'

/** The school's matches of one sport and kind, and their season. */
export interface MatchBook {
  list: Load<readonly MatchRecord[]>
  players: readonly SeasonPlayer[]
  leagues: readonly LeagueRecord[]
  creating: boolean
  /** The new match's id. */
  create(form: MatchForm): Promise<string | undefined>
  /** Whether the cloud has it. */
  saveScore(matchId: string, texts: readonly [string, string]): Promise<boolean>
  remove(matchId: string): Promise<void>
}

/**
 * Used both when unwrapping a reply and when wording the error for the toast.
 */
const UNREAD = '加载失败'

const read = async <Data>(call: Promise<ApiEnvelope<Data>>) => succeeded(await call, UNREAD).data

export function useMatches(scope: SchoolScope, sport: string, kind: MatchKind): MatchBook {
  const { matchesApi, overlays } = useTraining()
  // Shared by both loads, the creation and `current`, so that all of them follow the same choice
  // of sport and kind.
  const keys = [sport, kind]
  // Yields nothing usable once the sport, kind or scope has been replaced, even if the scope
  // itself is still current.
  const current = useUntilReplaced((inUse) => () => inUse() && scope.current(), [scope, ...keys])
  const { send } = toldCalls(overlays, current)
  const creation = useWrite(scope, keys)

  // An official kind has leagues and any other has players, never both, so one of the two lists in
  // the book has no source. The official record is asked for without the sport.
  async function readSeason() {
    return kind === 'official'
      ? { leagues: await read(matchesApi.officialRecord()) }
      : { players: (await read(matchesApi.season(sport)))?.players }
  }

  const list = useLoad(scope, keys, async () => listOf(await read(matchesApi.list(sport, kind))))
  const season = useLoad(scope, keys, readSeason)
  // Replaces the list's own `reload` in the book, so the page's retry strip repeats both reads.
  const reload = async () => void (await Promise.all([list.reload(), season.reload()]))
  const error = list.error ?? season.error
  // Out of reach both reads fail: the coach is told once.
  useLayoutEffect(() => {
    // The effect depends on whether there is an error, not on which one, so a second failure while
    // the first still stands is not told again.
    if (error) overlays.toast(failureText(error, UNREAD))
  }, [Boolean(error)])

  return {
    list: { ...list, reload },
    players: listOf(season.value?.players),
    leagues: listOf(season.value?.leagues),
    creating: creation.busy,
    async create(form) {
      const outcome = await creation.run(() =>
        send(matchesApi.create(newMatch(sport, kind, form)), '创建失败'),
      )
      // Undefined covers a creation that did not run, one that failed and a reply without an id.
      return outcome?.ok ? outcome.value?.data?.id : undefined
    },
    async saveScore(matchId, texts) {
      // The texts are checked before `Number` turns them into scores, and a refusal ends here
      // without a request.
      const refusal = scoreRefusal(texts)
      if (refusal) overlays.toast(refusal)
      if (
        refusal ||
        !(await send(matchesApi.updateScore(matchId, Number(texts[0]), Number(texts[1])), '录入失败'))
      ) {
        return false
      }
      overlays.toast('比分已录入', 'success')
      // Not awaited, so the dialog can close as soon as the score is stored while the lists catch
      // up.
      void reload()
      return true
    },
    async remove(matchId) {
      const agreed = await overlays.confirm({
        title: '删除比赛',
        content: '本场的统计、出场时间与比分将一并删除，确定？',
        confirmText: '删除',
        bad: true,
      })
      // The sport, kind or scope may have changed while the question was open, so `current` is
      // asked again before anything is deleted.
      if (agreed && current() && (await send(matchesApi.remove(matchId), '删除失败'))) await reload()
    },
  }
}
