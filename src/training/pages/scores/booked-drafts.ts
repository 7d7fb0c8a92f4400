import { attempt } from '../../../kit/attempt.ts'
import { fieldsOf, textOf } from '../../../kit/plain-data.ts'
import { canonicalText } from '../../../kit/text/canonical-text.ts'
import type { PageServices } from '../../page-kit/services.ts'
import type { Write } from '../../records/outbox.ts'
import type { ScoreItem } from '../../records/score-attempts.ts'
import type { Athlete } from '../../store/state.ts'
import type { Changes } from '../../vault/contents.ts'
import { ATHLETE_DRAFT, itemField, readAthleteDraft } from './athlete/draft.ts'
import { athleteField, packDraft, readStoredDraft, withoutPending } from './entry/draft/format.ts'
import { readPastedList } from './entry/modes/pasted-list.ts'
import { tsForDate } from './record-date.ts'
import { inputTypeOf, withoutBooked } from './sent-form.ts'

type Services = Pick<PageServices, 'vault' | 'navigation' | 'store'>

interface Booked {
  has(sent: ScoreItem): boolean
  athletes: readonly Athlete[]
}

/** For a batch of these rows: with its receipt, the score drafts no longer call them unconfirmed. */
export const settleWithDrafts =
  (services: Services, items: readonly unknown[]): Write =>
  (changes) =>
    services.vault.trainingStorage.setItems({ ...draftsOnceBooked(services, items), ...changes })

function draftsOnceBooked({ vault, navigation, store }: Services, items: readonly unknown[]): Changes {
  const storage = vault.trainingStorage
  const prefix = navigation.trainingScopedKey('draft', '')
  if (!prefix) return {}
  const texts = new Set(items.map(canonicalText))
  const booked = { has: (sent: ScoreItem) => texts.has(canonicalText(sent)), athletes: store.athletes.peek() }
  const ids = items.map((item) => textOf(fieldsOf(item)['clientRecordId']))

  const drafts = storage.keys().flatMap((key) => {
    const text = (key.startsWith(prefix) && storage.getItem(key)) || ''
    // A school year leaves hundreds of drafts behind: only those that name a row are taken apart.
    if (!ids.some((id) => text.includes(id))) return []
    const onceBooked = key.startsWith(prefix + ATHLETE_DRAFT) ? athleteDraft : entryDraft
    // One that cannot be read stays as it is, and its page says so.
    return [[key, attempt(() => onceBooked(text, booked)) ?? text] as const]
  })
  return Object.fromEntries(drafts)
}

function athleteDraft(text: string, booked: Booked): string {
  const draft = readAthleteDraft(text)
  return JSON.stringify({ ...draft, ...withoutBooked(draft, booked.has, itemField, tsForDate(draft.date)) })
}

function entryDraft(text: string, booked: Booked): string {
  const { draft, retainedDrafts = [] } = readStoredDraft(text) ?? {}
  if (!draft) return text
  const { inputs, attempts = [], pasteMode, pasteText, legacyRecovery } = draft
  const rows = attempts.flatMap(({ last }) => (booked.has(last) ? last : []))
  // A pasted list is one field: it leaves as a whole, or stays with the ids of all its rows.
  if (pasteMode && !saysOnly(pasteText, rows, booked.athletes)) return text
  const left = {
    ...withoutBooked({ inputs, attempts }, booked.has, athleteField),
    pasteText: pasteMode ? '' : pasteText,
    legacyRecovery: withoutPending(
      legacyRecovery,
      rows.map(({ athleteId }) => athleteId),
    ),
  }
  return packDraft({ ...draft, ...left }, retainedDrafts)
}

function saysOnly(list: string, rows: readonly ScoreItem[], athletes: readonly Athlete[]): boolean {
  const { scores, problems } = readPastedList(list, athletes, inputTypeOf(rows[0]?.event))
  const isIn = ({ athleteId, score }: (typeof scores)[number]) =>
    rows.some((row) => row.athleteId === athleteId && row.score === score)
  return problems.length === 0 && scores.every(isIn)
}
