/*
 * Turns the cloud's read endpoints into typed lists and objects, each request going through
 * `apiFetch` and so under the current session. Two helpers settle what a refusal means:
 * `dataOrNull` makes it null, which the list reads pass on as an empty list, while `demand` makes
 * it a rejection. A lost connection or an ended session rejects either way. Four of the reads on
 * `demand` also test that the data is an array, so that a damaged reply is not taken for an empty
 * list.
 */
import type { Fields } from '../../kit/plain-data.ts'
import { dayBoundsOf, normalizeAttendanceSession } from '../../kit/time/cloud-days.ts'
import { demandOk, failure, rowsOf } from './envelope.ts'
import type { Requests } from './requests.ts'
import type { CloudPlan, CloudTeam, CloudTeamDetail } from './team-config.ts'

export interface CloudRecord {
  id: number
  athleteId: string
  score: number
  event: string
  date: number
  groupId: string | null
}

/** The first four take a refusal for "there is none"; the others reject, and never give a part for the whole. */
export interface Reads {
  getTeams(): Promise<CloudTeam[]>
  getTeam(id: string): Promise<CloudTeamDetail | null>
  getPlans(from?: string): Promise<CloudPlan[]>
  getSports(): Promise<Fields | null>
  getSchools(): Promise<{ schoolId: string; name: string }[]>
  /** Without their face photos. */
  getAthletes(params?: { teamId?: string; search?: string }): Promise<Fields[]>
  /** `serverTime` is the `since` of the next reading. */
  getRemovedAthletes(since?: unknown): Promise<{ data: Fields[]; serverTime: number }>
  getRecordsPage(limit: number, offset: number): Promise<CloudRecord[]>
  /** The status of each athlete who has a mark on that day, or half day. */
  getAttendanceDay(date: string, session?: string): Promise<Record<string, string>>
}

/**
 * Encoded so that an id stays one path segment: `a/b` gives `/teams/a%2Fb`.
 */
export const teamPath = (id: unknown) => `/teams/${encodeURIComponent(String(id))}`

const MOST_RECORDS = 100

export function createReads({ apiFetch }: Requests): Reads {
  const demand = async (path: string) => demandOk(await apiFetch(path))
  const dataOrNull = async <Data>(path: string) => {
    const body = await apiFetch(path)
    return ((body.success && body.data) || null) as Data | null
  }

  return {
    getTeams: async () => rowsOf(await dataOrNull('/teams')),
    getTeam: (id) => dataOrNull(teamPath(id)),
    // A `from` that has no day bounds is dropped, and the plans are asked for without a start.
    getPlans: async (from) => rowsOf(await dataOrNull(dayBoundsOf(from) ? `/plans?from=${from}` : '/plans')),
    getSports: () => dataOrNull('/sports/universe'),

    async getSchools() {
      const { data } = await demand('/schools/mine')
      if (!Array.isArray(data)) throw new Error('云端学校列表格式有误')
      return rowsOf<{ schoolId: string; name: string }>(data).map(({ schoolId, name }) => ({
        schoolId,
        name,
      }))
    },

    async getAthletes(params) {
      const { data } = await demand(
        withQuery('/athletes', { teamId: params?.teamId, search: params?.search }),
      )
      if (!Array.isArray(data)) throw failure('ATHLETE_READ_INCOMPLETE', '云端名单读取不完整')
      return rowsOf(data).map(({ facePhotoUrl: _photo, ...athlete }) => athlete)
    },

    async getRemovedAthletes(since) {
      // Missing, unreadable and negative values become 0; a numeric string counts as its number.
      const watermark = Number.isFinite(Number(since)) ? Math.max(0, Number(since)) : 0
      const removed: Fields[] = []
      const cursors = new Set<string>()
      let cursor = 'start'
      // Follows the cursors until a page is not truncated. An empty cursor, or one seen before as
      // in start, a, a, ends the loop and leads to the failure below, which drops the pages read
      // so far. Without the set, a cloud that repeats a cursor would keep this running for ever.
      while (cursor && !cursors.has(cursor)) {
        cursors.add(cursor)
        const page = await demand(withQuery('/athletes/removed', { since: watermark, cursor }))
        const { data, truncated, nextCursor, serverTime } = page
        if (!Array.isArray(data)) throw failure('REMOVED_INCOMPLETE', '云端删除记录读取不完整')
        removed.push(...rowsOf(data))
        if (!truncated) {
          if (!Number.isFinite(serverTime)) throw failure('REMOVED_INCOMPLETE', '云端删除记录缺少游标时间')
          return { data: removed, serverTime: Number(serverTime) }
        }
        cursor = String(nextCursor ?? '')
      }
      throw failure('REMOVED_INCOMPLETE', '云端删除记录分页中断')
    },

    async getRecordsPage(limit, offset) {
      // Tested before anything is sent: limit 100 with offset 0 passes, while a limit of 0, 101 or
      // 1.5 fails.
      const isPage =
        [limit, offset].every(Number.isSafeInteger) && limit >= 1 && limit <= MOST_RECORDS && offset >= 0
      if (!isPage) throw failure('PAGE_INVALID', '成绩页码无效')
      const { data } = await demand(withQuery('/records', { limit, offset }))
      // A cloud that knows no pages sends the school's whole history.
      if (!Array.isArray(data) || data.length > limit) {
        throw failure('PAGE_UNAVAILABLE', '云端暂不支持成绩分页，请先更新云端服务')
      }
      return rowsOf<CloudRecord>(data).map(({ id, athleteId, score, event, date, groupId }) => {
        return { id, athleteId, score, event, date, groupId }
      })
    },

    async getAttendanceDay(date, session) {
      const bounds = dayBoundsOf(date)
      if (!bounds) throw failure('DATE_INVALID', '考勤日期无效')
      const half = normalizeAttendanceSession(session)
      // An unknown session name fails, where undefined or null asks for the whole day.
      if (!half && session !== undefined && session !== null) throw failure('SESSION_INVALID', '考勤课次无效')
      const { data } = await demand(withQuery('/attendance', { from: bounds.start, to: bounds.end }))
      // Outside the afternoon, each mark that does not say afternoon is kept, so one without a
      // session is not lost.
      const marks = rowsOf(data).filter(
        (mark) => !half || (mark['session'] === 'afternoon') === (half === 'afternoon'),
      )
      return firstStatuses(marks)
    },
  }
}

/**
 * The first mark in the cloud's order wins, and later ones for the same athlete are ignored. Ids
 * are compared as text, so 7 and '7' are one athlete; a mark without a status counts as `on_time`.
 */
function firstStatuses(marks: Fields[]): Record<string, string> {
  const statuses = new Map<string, string>()
  for (const { athleteId, status } of marks) {
    if (athleteId && !statuses.has(String(athleteId)))
      statuses.set(String(athleteId), String(status || 'on_time'))
  }
  return Object.fromEntries(statuses)
}

/**
 * Leaves out undefined and empty values but keeps 0, or the first page would go out without its
 * offset: limit 50 and offset 0 give `limit=50&offset=0`.
 */
function withQuery(path: string, fields: Record<string, string | number | undefined>): string {
  const query = Object.entries(fields)
    .filter(([, value]) => value || value === 0)
    .map(([name, value]) => `${name}=${encodeURIComponent(String(value))}`)
    .join('&')
  return query ? `${path}?${query}` : path
}
