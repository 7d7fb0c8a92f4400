import type { Scope } from '../../../page-kit/scope.ts'
import { useLoad } from '../../../page-kit/use/load.ts'
import type { Athlete } from '../../../store/state.ts'
import type { TrainingStore } from '../../../store/store.ts'
import { useTrainingStore } from '../../../use-training.ts'

export interface Members {
  athletes: readonly Athlete[]
  /** What to say while some member's name is not known; empty when all are. */
  lack: string
  reload(): Promise<void>
}

/** The current team's athletes. A member whom the store does not know has it read them all anew. */
export function useMembers(scope: Scope): Members {
  const store = useTrainingStore()
  const memberIds = store.teamMemberIds.value
  const { error, loading, reload } = useLoad(scope, [memberIds], () => completeProfiles(store))
  const athletes = store.athletes.value.filter(({ id }) => memberIds.includes(id))
  const lack = error?.message ?? (loading ? '正在读取本队队员资料…' : '本队队员资料尚未取得')
  return { athletes, lack: knowsAll(store) ? '' : lack, reload }
}

async function completeProfiles(store: TrainingStore): Promise<void> {
  if (knowsAll(store)) return
  const before = store.athletes.peek()
  await store.fetchAthletes(true)
  if (store.athletes.peek() === before) throw new Error('队员资料读取失败，请重试。原考勤保留。')
  if (!knowsAll(store)) throw new Error('本队队员资料尚未齐全，请重新读取。原考勤保留。')
}

function knowsAll({ athletes, teamMemberIds }: TrainingStore): boolean {
  const known = new Set(athletes.peek().map(({ id }) => id))
  return teamMemberIds.peek().every((id) => known.has(id))
}
