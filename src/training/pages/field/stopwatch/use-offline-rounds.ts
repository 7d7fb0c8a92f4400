import { type Signal, signal } from '@preact/signals'
import { useMemo, useState } from 'preact/hooks'
import type { SchoolScope } from '../../../page-kit/scope.ts'
import type { StopwatchRound } from '../../../records/stopwatch-round.ts'
import { useTraining, useTrainingStorage } from '../../../use-training.ts'
import { stopwatchKeyParts } from '../../../vault/keys.ts'

/** Timing without the cloud: the rounds that can go on, and the way back to a linked coach. */
export interface OfflineRounds {
  rounds: readonly { key: string; draft: StopwatchRound }[]
  /** The key of the round that the coach goes on with. */
  chosen: Signal<string>
  trouble: Signal<string>
  relinking: boolean
  relink(): Promise<void>
}

const NOT_RELINKED = '暂时无法联网核对，原计次仍保留在本机'

export function useOfflineRounds(scope: SchoolScope): OfflineRounds {
  const { stopwatches, host, store } = useTraining()
  const [relinking, setRelinking] = useState(false)
  const vaultOpen = useTrainingStorage()
  const { offline } = scope

  const list = useMemo(() => {
    const none = { rounds: [], chosen: signal(''), trouble: signal('') }
    if (!offline || !vaultOpen) return none
    try {
      return { ...none, rounds: stopwatches.preparedStopwatches(offline.userId, offline.schoolId) }
    } catch {
      return { ...none, trouble: signal('已准备计时读取失败，原记录已保留，请重试') }
    }
  }, [scope, vaultOpen])

  async function relink(): Promise<void> {
    if (relinking || !offline || !scope.current()) return
    const [, , team] = stopwatchKeyParts(list.chosen.peek()) ?? []
    setRelinking(true)
    list.trouble.value = ''
    try {
      const linked = await host.linkFromHost(true)
      const { token, user, currentSchoolId } = store.getState()
      if (!linked.ok || linked.offline) list.trouble.value = NOT_RELINKED
      else if (
        token &&
        user?.id === offline.userId &&
        currentSchoolId === offline.schoolId &&
        team !== undefined
      ) {
        // Online the page works under its team's key, which is the one that the round was prepared under.
        await store.setCurrentTeam(typeof team === 'string' ? team : null)
      }
    } catch {
      list.trouble.value = NOT_RELINKED
    } finally {
      setRelinking(false)
    }
  }

  return { ...list, relinking, relink }
}
