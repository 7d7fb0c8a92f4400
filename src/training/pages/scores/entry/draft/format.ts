/*
 * Turns a score draft into its stored text and back, refusing typed input it cannot read rather
 * than repairing it. `packDraft` writes the bare draft or, once older drafts are kept, an envelope
 * holding the active draft as a nested string; `readStoredDraft` undoes this through `unpackDraft`
 * and then `draftIfReadable`. A text that parses as JSON but fails either step still comes back
 * with its raw text and a null draft, so a caller can put it under review. Nothing here keeps
 * state or touches storage.
 */
import * as v from 'valibot'
import { fieldsOf, isMap, parseJson } from '../../../../../kit/plain-data.ts'
import { ALL } from '../../../../catalogue/class-labels.ts'
import type { SubEvent } from '../../../../catalogue/sub-events.ts'
import {
  type ScoreAttemptSnapshot,
  type ScoreRow,
  trackScoreAttempts,
} from '../../../../records/score-attempts.ts'
import type { FieldOf } from '../../sent-form.ts'
import { type Inputs, isInputs } from '../../typed-scores.ts'

/** What the coach sets on the page. */
export interface DraftForm {
  inputs: Inputs
  pasteText: string
  pasteMode: boolean
  filterClass: string
  filterEvent: string
}

/** The phone page's draft from which the inputs were taken over, and whose scores have not been sent since. */
export interface LegacyRecoveryMark {
  key: string
  raw: string
  pendingIds: string[]
}

export interface ScoreEntryDraft extends DraftForm {
  /** Missing in drafts from before items could change. */
  definition: string | undefined
  attempts?: ScoreAttemptSnapshot
  legacyRecovery?: LegacyRecoveryMark | undefined
}

/** A stored text, taken apart as far as it can be read. */
export interface DraftReviewItem {
  storedRaw: string
  /** The text of the active draft. */
  raw: string
  /** Null when it cannot be read. */
  draft: ScoreEntryDraft | null
  retainedDrafts: readonly string[]
}

/**
 * One shared object that pages compare by identity to detect unsaved input, so replace it with a
 * copy and never change it in place.
 */
export const EMPTY_FORM: DraftForm = {
  inputs: {},
  pasteText: '',
  pasteMode: false,
  filterClass: ALL,
  filterEvent: ALL,
}

const UNREADABLE = '草稿格式待核'
const RETAINED_FORMAT = 'score-entry-retained-v1'

const filledText = v.pipe(v.string(), v.nonEmpty())
const retainedScoreDrafts = v.strictObject({
  format: v.literal(RETAINED_FORMAT),
  activeRaw: v.string(),
  retainedDrafts: v.pipe(v.array(v.string()), v.nonEmpty()),
})
const recoveryMark = v.strictObject({
  key: filledText,
  raw: filledText,
  pendingIds: v.pipe(
    v.array(filledText),
    v.check((ids) => new Set(ids).size === ids.length),
  ),
})

export const athleteField: FieldOf = ({ athleteId }) => athleteId

/** Typed values mean something only under the same text. */
export const draftDefinition = ({ key, label, unit, inputType, higherBetter }: SubEvent): string =>
  JSON.stringify({ key, label, unit, inputType, higherBetter })

export function packDraft(draft: ScoreEntryDraft, retainedDrafts: readonly string[]): string {
  // `JSON.stringify` leaves out undefined members, so a draft without a recovery mark is stored
  // without that key, which `parseDraft` accepts.
  const activeRaw = JSON.stringify(draft)
  if (retainedDrafts.length === 0) return activeRaw
  return JSON.stringify({ format: RETAINED_FORMAT, activeRaw, retainedDrafts })
}

/** Nothing when the text holds no draft at all. Never fails. */
export function readStoredDraft(storedRaw: string | null): DraftReviewItem | undefined {
  if (storedRaw === null || parseJson(storedRaw) === null) return undefined
  try {
    const { raw, retainedDrafts } = unpackDraft(storedRaw)
    return { storedRaw, raw, retainedDrafts, draft: draftIfReadable(raw) }
  } catch {
    // The envelope itself was malformed, so the whole text counts as the active draft; starting
    // over then retains all of it.
    return { storedRaw, raw: storedRaw, retainedDrafts: [], draft: null }
  }
}

export function draftIfReadable(raw: string): ScoreEntryDraft | null {
  try {
    return parseDraft(raw)
  } catch {
    return null
  }
}

export function unsubmittedInputs(inputs: Inputs, rows: readonly ScoreRow[]): Inputs {
  // Goes by athlete alone, not by event or score: inputs for a and b with a row for a leave only
  // b.
  const sent = new Set(rows.map(({ athleteId }) => athleteId))
  return Object.fromEntries(Object.entries(inputs).filter(([id]) => !sent.has(id)))
}

/** These athletes' scores need no further comparison with the cloud. */
export function withoutPending(
  mark: LegacyRecoveryMark | undefined,
  athleteIds: readonly string[],
): LegacyRecoveryMark | undefined {
  // Returns a copy, and keeps the mark even when no id is left: pending a and b without a leaves
  // b, without both an empty list.
  return mark && { ...mark, pendingIds: mark.pendingIds.filter((id) => !athleteIds.includes(id)) }
}

function unpackDraft(text: string): Pick<DraftReviewItem, 'raw' | 'retainedDrafts'> {
  const stored = fieldsOf(parseJson(text))
  // A single envelope key is enough to demand the full strict shape; otherwise a damaged envelope
  // would pass for a bare draft with no inputs, as `parseDraft` fills in missing ones.
  if (!Object.keys(retainedScoreDrafts.entries).some((name) => name in stored)) {
    return { raw: text, retainedDrafts: [] }
  }
  if (!v.is(retainedScoreDrafts, stored)) throw new Error(UNREADABLE)
  return { raw: stored.activeRaw, retainedDrafts: stored.retainedDrafts }
}

function parseDraft(text: string): ScoreEntryDraft {
  const stored = parseJson(text)
  if (!isMap(stored)) throw new Error(UNREADABLE)
  const { inputs = {}, pasteText = '', legacyRecovery } = stored
  if (!isInputs(inputs) || typeof pasteText !== 'string') throw new Error(UNREADABLE)
  // A damaged mark makes the whole draft unreadable, since dropping it would silently forget which
  // scores are still pending.
  if (legacyRecovery !== undefined && !v.is(recoveryMark, legacyRecovery)) {
    throw new Error('旧成绩恢复标记无法核对')
  }
  // Filters of the wrong type fall back to `ALL`, because unlike inputs they hold no typed scores.
  const textIn = (name: string) => (typeof stored[name] === 'string' ? stored[name] : undefined)
  return {
    inputs,
    pasteText,
    pasteMode: stored['pasteMode'] === true,
    filterClass: textIn('filterClass') ?? ALL,
    filterEvent: textIn('filterEvent') ?? ALL,
    definition: textIn('definition'),
    attempts: trackScoreAttempts(() => '', stored['attempts']).snapshot(),
    legacyRecovery,
  }
}
