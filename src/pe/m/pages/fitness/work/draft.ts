import { isMembers, type Payload } from '../../../hub/records.ts'
import { type FitnessLap, groupSizeOf, type Outgoing, type Work } from './work.ts'

/** What a stored draft stands for, also one of an earlier version; nothing when it is no draft. */
export function readWork(draft: unknown): Work | undefined {
  if (!isMembers(draft)) return undefined
  const { taskRevision, groupIndex, testGender, manualRaw, manualText, pending, lanes } = draft
  const chosen = text(draft['manualStudentKey'])
  return {
    taskRevision: typeof taskRevision === 'number' ? taskRevision : null,
    taskRuleFingerprint: text(draft['taskRuleFingerprint']) || null,
    ids: texts(draft['ids']),
    grade: Number(draft['grade']) || null,
    day: text(draft['day']),
    pending: (isMembers(pending) ? pending : {}) as Work['pending'],
    laps: rows(draft['laps']).map(readLap),
    timedRoundId: text(draft['timedRoundId']),
    submittedRoundId: text(draft['submittedRoundId']),
    manualRaw: text(manualRaw) || null,
    manualText: typeof manualText === 'string' ? manualText : text(manualRaw),
    manualStudentKey: chosen,
    retestKey: draft['retestKey'] === chosen ? chosen : '',
    groupSize: groupSizeOf(draft['groupSize']),
    groupIndex: Number.isInteger(groupIndex) ? Math.max(-1, Number(groupIndex)) : -1,
    testOrder: draft['testOrder'] === 'roster' ? 'roster' : 'number',
    testGender: testGender === 'male' || testGender === 'female' ? testGender : 'all',
    lanes: (isMembers(lanes) ? lanes : {}) as Work['lanes'],
    lanesFrozen: draft['lanesFrozen'] === true,
    outgoing: rows(draft['outgoing']) as unknown as Outgoing[],
    carriedFrom: texts(draft['carriedFrom']),
  }
}

/** A retest outlives the page only together with its chosen student. */
export const writeWork = (work: Work): Work =>
  work.retestKey === work.manualStudentKey ? work : { ...work, retestKey: '' }

/** Whether the records that a draft holds for sending follow from its rows. */
export function pendingMatchesLaps({ laps, pending }: Pick<Work, 'laps' | 'pending'>): boolean {
  const expected = new Map<string, number>()
  for (const { ids, project, raw } of laps.filter(({ assigned }) => assigned)) {
    for (const key of ids) expected.set(JSON.stringify([key, project]), raw)
  }
  const held = Object.entries(pending).map(([key, record]) =>
    // Older drafts hold the bare value.
    Object.entries(record?.items ?? {}).map(
      ([item, result]) => expected.get(JSON.stringify([key, item])) === Number(result?.raw ?? result),
    ),
  )
  return (
    held.flat().length === expected.size && held.every((items) => items.length > 0 && items.every(Boolean))
  )
}

function readLap(row: Payload): FitnessLap {
  const ids = texts(row['ids'])
  return {
    ...row,
    project: text(row['project']),
    raw: Number(row['raw']),
    text: text(row['text']) || text(row['raw']),
    source: row['source'] === 'manual' ? 'manual' : 'timer',
    names: texts(row['names']),
    ids,
    assigned: row['assigned'] !== false && ids.length > 0,
    needsReview: row['needsReview'] === true,
    unknown: row['unknown'] === true,
  }
}

const text = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')
const texts = (list: unknown) => (Array.isArray(list) ? list.map(String) : [])
const rows = (list: unknown) => (Array.isArray(list) ? list.filter(isMembers) : [])
