/*
 * Turns stored data of uncertain shape into a complete Work, and back into what may be stored.
 * readWork takes each field by itself and puts a default where the type does not fit, so one bad
 * field does not cost the rest of the draft. Rows pass through readLap, while the contents of
 * pending, lanes and outgoing are cast and not checked. pendingMatchesLaps then tells whether the
 * records held for sending agree with the rows.
 */
import { fieldsOf, isMap, mapsIn, scalarText } from '../../../../../kit/plain-data.ts'
import type { Payload } from '../../../hub/records.ts'
import { type FitnessLap, groupSizeOf, type Outgoing, type Work } from './work.ts'

/** What a stored draft stands for, also one of an earlier version; nothing when it is no draft. */
export function readWork(draft: unknown): Work | undefined {
  if (!isMap(draft)) return undefined
  const { taskRevision, groupIndex, testGender, manualRaw, manualText, pending, lanes, interruptedKey } =
    draft
  // Read first because the retest mark depends on it: a stored retestKey that names anyone but the
  // chosen student is dropped.
  const chosen = scalarText(draft['manualStudentKey'])
  // Bad numbers fall to the field's default: a groupIndex of 2.5, "3" or -4 becomes -1, and a
  // grade that is zero or no number becomes null.
  return {
    taskRevision: typeof taskRevision === 'number' ? taskRevision : null,
    taskRuleFingerprint: scalarText(draft['taskRuleFingerprint']) || null,
    ids: texts(draft['ids']),
    grade: Number(draft['grade']) || null,
    day: scalarText(draft['day']),
    pending: fieldsOf(pending) as Work['pending'],
    laps: mapsIn(draft['laps']).map(readLap),
    toRepeat: mapsIn(draft['toRepeat']).map(readLap),
    timedRoundId: scalarText(draft['timedRoundId']),
    submittedRoundId: scalarText(draft['submittedRoundId']),
    manualRaw: scalarText(manualRaw) || null,
    manualText: typeof manualText === 'string' ? manualText : scalarText(manualRaw),
    manualStudentKey: chosen,
    retestKey: draft['retestKey'] === chosen ? chosen : '',
    interruptedKey: typeof interruptedKey === 'string' ? interruptedKey : null,
    groupSize: groupSizeOf(draft['groupSize']),
    groupIndex: Number.isInteger(groupIndex) ? Math.max(-1, Number(groupIndex)) : -1,
    testOrder: draft['testOrder'] === 'roster' ? 'roster' : 'number',
    testGender: testGender === 'male' || testGender === 'female' ? testGender : 'all',
    lanes: fieldsOf(lanes) as Work['lanes'],
    lanesFrozen: draft['lanesFrozen'] === true,
    outgoing: mapsIn(draft['outgoing']) as unknown as Outgoing[],
    carriedFrom: texts(draft['carriedFrom']),
  }
}

/** A retest outlives the page only together with its chosen student. */
export const writeWork = (work: Work): Work =>
  work.retestKey === work.manualStudentKey ? work : { ...work, retestKey: '' }

/** Whether the records that a draft holds for sending follow from its rows. */
export function pendingMatchesLaps({ laps, pending }: Pick<Work, 'laps' | 'pending'>): boolean {
  // Keyed by student and item as a JSON pair, so two different pairs cannot run together into one
  // key. If a student has two rows for an item, the later one counts.
  const expected = new Map<string, number>()
  for (const { ids, project, raw } of laps.filter(({ assigned }) => assigned)) {
    for (const key of ids) expected.set(JSON.stringify([key, project]), raw)
  }
  // One list of yes or no for each student, one entry for each item. A record without a row finds
  // undefined and fails; so does a raw value that is NaN.
  const held = Object.entries(pending).map(([key, record]) =>
    // Older drafts hold the bare value.
    Object.entries(record?.items ?? {}).map(
      ([item, result]) => expected.get(JSON.stringify([key, item])) === Number(result?.raw ?? result),
    ),
  )
  // The count catches rows that have no record: two expected and one held is a mismatch. A
  // student's record without items fails too, while an empty draft with nothing held matches.
  return (
    held.flat().length === expected.size && held.every((items) => items.length > 0 && items.every(Boolean))
  )
}

/**
 * Spreads the stored row first, so fields not named here, such as roundId, survive, and the
 * checked values then replace their raw ones. A row without an assigned flag counts as assigned if
 * it has students; one without students never does.
 */
function readLap(row: Payload): FitnessLap {
  const ids = texts(row['ids'])
  return {
    ...row,
    project: scalarText(row['project']),
    raw: Number(row['raw']),
    text: scalarText(row['text']) || scalarText(row['raw']),
    source: row['source'] === 'manual' ? 'manual' : 'timer',
    names: texts(row['names']),
    ids,
    assigned: row['assigned'] !== false && ids.length > 0,
    needsReview: row['needsReview'] === true,
    unknown: row['unknown'] === true,
  }
}

/**
 * Numbers become strings, so an id stored as 7 still equals the key "7".
 */
const texts = (list: unknown) => (Array.isArray(list) ? list.map(String) : [])
