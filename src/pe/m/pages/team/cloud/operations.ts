import type { SharedStore } from '../../../../../kit/env/env.ts'
import { isMap } from '../../../../../kit/plain-data.ts'
import type { CloudAttendanceItem } from '../../../../team-cloud/writes.ts'

export interface AttendanceInfo {
  /** Members with a mark. */
  explicit: number
  /** Members added as on time. */
  present: number
  /** Members left alone, because the cloud had a record of them. */
  kept: number
  noReadback: boolean
  day: string
  session: string
}

/** An attendance request, from before it is first sent until the cloud acknowledges it. */
export interface PendingAttendanceOp {
  opId: string
  scope: string
  teamId: string
  day: string
  session: string
  items: CloudAttendanceItem[]
  info: AttendanceInfo
}

/** Whether two requests are about the same team, day and half of it. */
export const isSameCall = (one: PendingAttendanceOp, other: PendingAttendanceOp): boolean =>
  one.teamId === other.teamId && one.day === other.day && one.session === other.session

/** The requests of one account and school. Each member fails when the list cannot be read, or not be kept. */
export function openOperations(local: SharedStore, scope: string) {
  const key = `pe-m-team-att-ops-v1:${encodeURIComponent(scope)}`

  function all(): PendingAttendanceOp[] {
    try {
      const stored: unknown = JSON.parse(local.get(key) ?? '[]')
      if (Array.isArray(stored) && stored.every((one): boolean => isMap(one))) return stored
    } catch {
      // Said below.
    }
    throw new Error('本机待确认考勤记录无法读取，请勿提交')
  }

  function write(operations: PendingAttendanceOp[]): void {
    const text = JSON.stringify(operations)
    try {
      local.withRoom(() => local.set(key, text))
      if (local.get(key) === text) return
    } catch {
      // Said below.
    }
    throw new Error('考勤操作未能持久保存，请勿提交')
  }

  return {
    all,
    add: (operation: PendingAttendanceOp) => write([...all(), operation]),
    /** The earlier ones of its half day go with it: sent now, they would overwrite this correction. */
    retire(operation: PendingAttendanceOp) {
      const operations = all()
      const own = operations.findIndex((one) => one.opId === operation.opId)
      write(operations.filter((one, at) => at > own || !isSameCall(one, operation)))
    },
  }
}
