/*
 * Reads what the desk shows from the cloud and from the local queue, and gives the cloud reads one
 * shape of value, error and reload. Each cloud read runs through `useRead`, which reloads when its
 * scope or keys change and turns a failure into text. The team's records are then cut out of the
 * school's ledger on the page, so changing the team does not fetch that ledger again.
 */
import { signal } from '@preact/signals'
import { useMemo } from 'preact/hooks'
import { listOf } from '../../kit/plain-data.ts'
import { failureText } from '../../kit/text/failure-text.ts'
import type { AttendanceStats } from '../api/endpoints/attendance.ts'
import type { TrainingPlan } from '../api/endpoints/plans.ts'
import { succeeded } from '../page-kit/replies.ts'
import type { SchoolScope } from '../page-kit/scope.ts'
import { useLoad } from '../page-kit/use/load.ts'
import type { ScoreRecord, ScoreSeries } from '../records/records-api.ts'
import { useTraining } from '../use-training.ts'
import { type DeskLocalQueue, readLocalQueue } from './local-queue.ts'
import { recordsForTeam } from './team.ts'
import type { DeskTeam } from './use-team.ts'

/** Without a value and without an error it is still being read. */
export interface DeskRead<T> {
  value: T | undefined
  error: string
  reload(): Promise<void>
}

export interface DeskReads {
  plans: DeskRead<readonly TrainingPlan[]>
  /** The team's, newest first. `truncated`: the cloud holds more than it has sent. */
  records: DeskRead<readonly ScoreRecord[]> & { truncated: boolean }
  attendance: DeskRead<AttendanceStats>
  growth: DeskRead<readonly ScoreSeries[]>
  queue: DeskLocalQueue & { reload(): void }
}

export function useDeskReads(scope: SchoolScope, team: DeskTeam, today: string, subEvent: string): DeskReads {
  const { plansApi, recordsApi, attendanceApi } = useTraining()
  // Until the roster is read there is no id here, which holds back the attendance and growth
  // reads; the id then appears as a key and starts them.
  const readyTeam = team.ready ? team.id : undefined

  const plans = useRead(scope, [today], '训练计划读取失败', async (failure) =>
    listOf(succeeded(await plansApi.list(today), failure).data),
  )
  const ledger = useRead(scope, [], '成绩读取失败', async (failure) =>
    succeeded(await recordsApi.list(), failure),
  )
  const attendance = useRead(scope, [readyTeam], '出勤统计读取失败', async (failure) => {
    // No value and no error: the card goes on waiting instead of showing a failure.
    if (!readyTeam) return undefined
    return succeeded(await attendanceApi.stats({ period: 'month', teamId: readyTeam }), failure).data
  })
  // The request names the sub-event but no team, so whoever uses the series has to narrow it to
  // the members, as the report export does.
  const growth = useRead(scope, [readyTeam, subEvent], '成长数据读取失败', async (failure) => {
    if (!readyTeam || !subEvent) return undefined
    return listOf(succeeded(await recordsApi.stats({ subEvent }), failure).data?.series)
  })
  // Stays undefined while the ledger is unread, so that waiting is not mistaken for a team without
  // records.
  const teamRecords = useMemo(
    () => ledger.value && recordsForTeam(listOf(ledger.value.data), team.memberIds),
    [ledger.value, team.memberIds],
  )

  return {
    plans,
    records: { ...ledger, value: teamRecords, truncated: ledger.value?.truncated === true },
    attendance,
    growth,
    queue: useLocalQueue(scope),
  }
}

function useRead<T>(
  scope: SchoolScope,
  keys: readonly unknown[],
  failure: string,
  read: (failure: string) => Promise<T | undefined>,
): DeskRead<T> {
  const { value, error, reload } = useLoad(scope, keys, () => read(failure))
  // The value is dropped on failure, so a read does not show old data beside an error.
  if (error) return { value: undefined, error: failureText(error, `${failure}，请重试`), reload }
  return { value, error: '', reload }
}

function useLocalQueue(scope: SchoolScope): DeskReads['queue'] {
  const training = useTraining()
  // Read at once while the memo is built, so the first draw already has the queue. A new scope
  // brings a new owner and a new signal.
  const { snapshot, reload } = useMemo(() => {
    const owner = { userId: scope.userId ?? '', schoolId: scope.schoolId ?? '' }
    const snapshot = signal(readLocalQueue(training, owner))
    return {
      snapshot,
      reload() {
        // A reload kept from a replaced scope does nothing.
        if (scope.current()) snapshot.value = readLocalQueue(training, owner)
      },
    }
  }, [scope])
  return { ...snapshot.value, reload }
}
