import { asMap, asText, fieldsOf, listOf } from '../../../../../kit/plain-data.ts'
import type { RoundLap } from '../../../timing/run-roster/round.ts'
import { readResult } from '../entry/results.ts'
import { type ClassTest, type ClassTestRow, freshTest, measuredSeconds, typedText } from './class-test.ts'
import { type ClassTestItem, presetNamed, type TestItem } from './items.ts'

/** A test in the phone's storage. The members' order is part of it. */
export interface ClassTestDraft {
  /** The sorted students of the list that it was written for. */
  ids: string[]
  date: string
  project: string
  /** The typed result as a number. */
  manualRaw: number | null
  input: string
  inputs: Readonly<Record<string, string>>
  pending: readonly ClassTestRow[]
  selectedUid: string
  /** `raw`: the seconds as text. `key` and `name`: of the runner, or empty. */
  laps: readonly { raw: string; key: string; name: string }[]
  sessionId: string
  /** One more with each save. */
  revision: number
  /** The student whose typed result is a time of the stopwatch. */
  timedUid?: string
  /** Whose turn a correction has interrupted. */
  interruptedUid?: string
  /** Under an item of the teacher's own. */
  preset?: string
}

export interface Restored {
  test: ClassTest
  /** The list has other students than the one that the draft was written for. */
  rosterChanged: boolean
}

interface DraftFor {
  project: string
  preset: ClassTestItem
  ids: readonly string[]
  names: ReadonlyMap<string, string>
}

export function draftOf(
  test: ClassTest,
  { project, preset, ids, names }: DraftFor,
  before: unknown,
): ClassTestDraft {
  const input = typedText(test)
  return {
    ids: [...ids],
    date: test.date,
    project,
    manualRaw: readResult(input, preset) ?? null,
    input,
    inputs: test.inputs,
    pending: test.rows,
    selectedUid: test.current,
    laps: test.laps.map(({ seconds, key }) => ({ raw: String(seconds), key, name: names.get(key) ?? '' })),
    sessionId: test.sessionId,
    revision: (Number(asMap(before)?.['revision']) || 0) + 1,
    ...(test.timed && { timedUid: test.timed }),
    ...(test.interrupted !== null && { interruptedUid: test.interrupted }),
    ...(preset.name !== project && { preset: preset.name }),
  }
}

/**
 * Reads a stored test for the students who are listed now; nothing when it is none. Scores of students who have left
 * the class stay, for as long as the computer may still need them.
 */
export function restore(stored: unknown, ids: readonly string[], fresh: ClassTest): Restored | undefined {
  const draft = asMap(stored)
  if (!draft) return undefined
  const rows = listOf(draft['pending']).flatMap(rowFrom)
  const numbers = new Set(rows.flatMap(({ operations }) => operations.map(({ qid }) => qid)))
  const current = asText(draft['selectedUid'])
  const interrupted = draft['interruptedUid']
  const listed = (uid: string) => ids.includes(uid)
  const inputs = Object.entries(fieldsOf(draft['inputs'])).flatMap(([uid, typed]) =>
    typeof typed === 'string' && typed && listed(uid) ? [[uid, typed] as const] : [],
  )
  const input = typeof draft['input'] === 'string' ? draft['input'] : String(draft['manualRaw'] ?? '')
  const test: ClassTest = {
    date: asText(draft['date']) || fresh.date,
    sessionId: asText(draft['sessionId']) || fresh.sessionId,
    rows,
    current: listed(current) ? current : '',
    interrupted: typeof interrupted === 'string' ? interrupted : null,
    inputs: Object.fromEntries(listed(current) && input ? [...inputs, [current, input]] : inputs),
    timed: asText(draft['timedUid']),
    unassigned: current ? '' : input,
    laps: listOf(draft['laps']).flatMap((lap) => lapFrom(lap, listed, numbers)),
  }
  return { test, rosterChanged: JSON.stringify(draft['ids']) !== JSON.stringify(ids) }
}

/** A stored test as it was written, whoever is listed now. */
export function readTest(stored: unknown): ClassTest | undefined {
  const ids = listOf(fieldsOf(stored)['ids']).map(String)
  return restore(stored, ids, freshTest('', ''))?.test
}

/** The item that a stored test is of; nothing where only the name of the teacher's own one was kept. */
export function storedItem(name: string, stored: unknown): TestItem | undefined {
  const preset = presetNamed(name) ?? presetNamed(asText(fieldsOf(stored)['preset']))
  return preset && { preset, name }
}

/** It has times that are nobody's scores. */
export const hasTimes = (test: ClassTest | undefined): boolean =>
  test !== undefined && (test.laps.length > 0 || measuredSeconds(test) > 0)

/** Nothing has been entered or measured in it. */
export const isEmpty = ({ rows, inputs, unassigned, laps }: ClassTest): boolean =>
  rows.length + Object.keys(inputs).length + unassigned.length + laps.length === 0

/** When the test began, in milliseconds; its name starts with the time. */
export const beganAt = ({ sessionId }: Pick<ClassTest, 'sessionId'>): number =>
  Number.parseInt(sessionId.split('-')[1] ?? '', 36) || 0

function rowFrom(value: unknown): ClassTestRow[] {
  const row = asMap(value)
  const { student_uid, name, score, operations } = row ?? {}
  if (typeof student_uid !== 'string' || typeof score !== 'number') return []
  // What was numbered and stored by this page itself is taken as it stands.
  const known = listOf(operations).filter((one) => asMap(one)?.['payload']) as ClassTestRow['operations']
  return [{ student_uid, name: asText(name), score, operations: known }]
}

/** Earlier versions kept a lap until the outbox had its score: such a one is that score already. */
function lapFrom(value: unknown, listed: (uid: string) => boolean, numbers: ReadonlySet<string>): RoundLap[] {
  const { raw, key, qid } = fieldsOf(value)
  if (typeof raw !== 'string' || !Number.isFinite(Number(raw)) || numbers.has(asText(qid))) return []
  const owner = asText(key)
  return [{ seconds: Number(raw), key: listed(owner) ? owner : '' }]
}
