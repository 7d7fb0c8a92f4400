import type { ScoreListRecord } from '../list/score-list.tsx'
import { statusLabels } from '../list/status.ts'
import type { ScoreListSummary } from '../list/summary.ts'
import { type ComputerScoreRow, computerValue } from './merge-text.ts'

/** What a page works on: its results belong to this class, batch and project. */
export interface ScoreReadbackContext {
  domain: 'fitness' | 'final' | 'entrance'
  classId: string
  batchId?: string | undefined
  project: string
  projectLabel?: string | undefined
  unit?: string | undefined
  students: readonly RosterStudent[]
  /** Of the configuration; the computer's answer has to name the same. */
  owner?: { accountId: string; workspaceId: string } | null | undefined
  /** The page has no computer's roster. */
  local?: boolean | undefined
}

export interface RosterStudent {
  student_uid: string
  name: string
  [more: string]: unknown
}

/** One row for each student, from the phone or the computer, and those who have none. */
export interface MergedScores {
  merged: ScoreListRecord[]
  missing: ScoreListRecord[]
}

export type ScoreFilter = 'all' | 'queued' | 'received' | 'committed' | 'needs' | 'missing'

const FILTERS: Readonly<Record<ScoreFilter, { label: string; states: readonly (string | undefined)[] }>> = {
  all: { label: '全部', states: [] },
  queued: { label: '保存在手机', states: ['local', 'queued'] },
  received: { label: '已收待核对', states: ['received'] },
  committed: { label: '电脑已保存', states: ['committed'] },
  needs: { label: '需处理', states: ['failed', 'unknown'] },
  missing: { label: '未录', states: ['missing'] },
}

/**
 * The phone's own records and the computer's rows in one list. A record of the phone decides on its student: what
 * still waits there is newer than what the computer holds.
 */
export function mergeScores(
  context: ScoreReadbackContext,
  records: readonly ScoreListRecord[],
  rows: readonly ComputerScoreRow[],
  { complete, eligible }: { complete: boolean; eligible: (student: RosterStudent) => boolean },
): MergedScores {
  const roster = new Map(context.students.map((student) => [student.student_uid, student]))
  const merged = new Map<string, ScoreListRecord>()
  const add = (record: ScoreListRecord) => {
    const student = roster.get(record.studentUid ?? '')
    if (!student || merged.has(student.student_uid)) return
    const { name, state = 'unknown' } = record
    merged.set(student.student_uid, { ...record, state, name: name || student.name })
  }
  for (const record of records) add(record)
  for (const row of rows) {
    add({
      studentUid: row.student_uid,
      raw: computerValue(row, context),
      unit: '',
      state: 'committed',
      statusText: statusLabels.committed,
    })
  }

  const times = new Map<string, number>()
  for (const { student_uid: uid } of context.students) times.set(uid, (times.get(uid) ?? 0) + 1)
  const isMissing = ({ student_uid: uid, name }: RosterStudent) =>
    !!uid?.trim() && !!name?.trim() && times.get(uid) === 1 && !merged.has(uid)
  return {
    merged: [...merged.values()],
    missing: context.students
      .filter((student) => isMissing(student) && eligible(student))
      .map(({ student_uid: studentUid, name }) => ({
        studentUid,
        name,
        state: 'missing',
        statusText: complete ? '本项目尚未登记' : '手机尚无记录，电脑状态待核对',
      })),
  }
}

/** Students without a record are only counted under `all`; they have a filter of their own. */
export function selectScores({ merged, missing }: MergedScores, filter: ScoreFilter): ScoreListRecord[] {
  if (filter === 'all') return merged
  return [...merged, ...missing].filter(({ state }) => FILTERS[filter].states.includes(state))
}

/** The filters in their order, as the teacher reads them. */
export function filterLabels(
  scores: MergedScores,
  complete: boolean,
): { filter: ScoreFilter; label: string }[] {
  return (Object.keys(FILTERS) as ScoreFilter[]).map((filter) => {
    const label = filter === 'missing' && !complete ? '手机未录' : FILTERS[filter].label
    return { filter, label: `${label} ${selectScores(scores, filter).length}` }
  })
}

export function isScoreFilter(key: string): key is ScoreFilter {
  return Object.hasOwn(FILTERS, key)
}

export function countScores({ merged, missing }: MergedScores): ScoreListSummary {
  const having = (...states: string[]) => merged.filter(({ state }) => states.includes(state ?? '')).length
  return {
    entered: merged.length,
    remaining: missing.length,
    queued: having('local', 'queued'),
    unsettled: merged.length - having('committed'),
  }
}
