import type { RoundLap } from '../../../timing/run-roster/round.ts'
import { readResult } from '../entry/results.ts'
import { type ClassTest, type ClassTestRow, typedText } from './class-test.ts'
import type { ClassTestItem } from './items.ts'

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
    selectedUid: test.selected,
    laps: test.laps.map(({ seconds, key }) => ({ raw: String(seconds), key, name: names.get(key) ?? '' })),
    sessionId: test.sessionId,
    revision: (Number(record(before)?.['revision']) || 0) + 1,
  }
}

/**
 * Reads a stored test for the students who are listed now; nothing when it is none. Scores of students who have left
 * the class stay, for as long as the computer may still need them.
 */
export function restore(stored: unknown, ids: readonly string[], fresh: ClassTest): Restored | undefined {
  const draft = record(stored)
  if (!draft) return undefined
  const rows = list(draft['pending']).flatMap(rowFrom)
  const numbers = new Set(rows.flatMap(({ operations }) => operations.map(({ qid }) => qid)))
  const selected = text(draft['selectedUid'])
  const listed = (uid: string) => ids.includes(uid)
  const inputs = Object.entries(record(draft['inputs']) ?? {}).flatMap(([uid, typed]) =>
    typeof typed === 'string' && typed && listed(uid) ? [[uid, typed] as const] : [],
  )
  const input = typeof draft['input'] === 'string' ? draft['input'] : String(draft['manualRaw'] ?? '')
  const test: ClassTest = {
    date: text(draft['date']) || fresh.date,
    sessionId: text(draft['sessionId']) || fresh.sessionId,
    rows,
    selected: listed(selected) ? selected : '',
    inputs: Object.fromEntries(listed(selected) && input ? [...inputs, [selected, input]] : inputs),
    unassigned: selected ? '' : input,
    laps: list(draft['laps']).flatMap((lap) => lapFrom(lap, listed, numbers)),
  }
  return { test, rosterChanged: JSON.stringify(draft['ids']) !== JSON.stringify(ids) }
}

/** Nothing has been entered or measured in it. */
export const isEmpty = ({ rows, inputs, unassigned, laps }: ClassTest): boolean =>
  rows.length + Object.keys(inputs).length + unassigned.length + laps.length === 0

/** When the test began, in milliseconds; its name starts with the time. */
export const beganAt = ({ sessionId }: Pick<ClassTest, 'sessionId'>): number =>
  Number.parseInt(sessionId.split('-')[1] ?? '', 36) || 0

function rowFrom(value: unknown): ClassTestRow[] {
  const row = record(value)
  const { student_uid, name, score, operations } = row ?? {}
  if (typeof student_uid !== 'string' || typeof score !== 'number') return []
  // What was numbered and stored by this page itself is taken as it stands.
  const known = list(operations).filter((one) => record(one)?.['payload']) as ClassTestRow['operations']
  return [{ student_uid, name: text(name), score, operations: known }]
}

/** Earlier versions kept a lap until the outbox had its score: such a one is that score already. */
function lapFrom(value: unknown, listed: (uid: string) => boolean, numbers: ReadonlySet<string>): RoundLap[] {
  const { raw, key, qid } = record(value) ?? {}
  if (typeof raw !== 'string' || !Number.isFinite(Number(raw)) || numbers.has(text(qid))) return []
  const owner = text(key)
  return [{ seconds: Number(raw), key: listed(owner) ? owner : '' }]
}

function list(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : []
}

function record(value: unknown): Readonly<Record<string, unknown>> | undefined {
  const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value)
  return isRecord ? (value as Readonly<Record<string, unknown>>) : undefined
}

function text(value: unknown): string {
  return typeof value === 'string' ? value : ''
}
