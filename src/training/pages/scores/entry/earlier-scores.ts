import { attempt } from '../../../../kit/attempt.ts'
import { fieldsOf, isMap, listOf, parseJson } from '../../../../kit/plain-data.ts'
import { isDateText } from '../record-date.ts'
import { choiceOfItem, type ItemChoice, itemOf } from './choice.ts'
import { draftDefinition, readStoredDraft } from './draft/format.ts'
import type { Entry } from './session.ts'
import { readLapRows } from './tools/lap-rows.ts'
import { LAPS } from './tools/laps.ts'

/** Scores or finishes that were left unsaved, on an earlier day or under another item of today. */
export interface EarlierScores {
  /** Of the vault. */
  key: string
  date: string
  choice: ItemChoice
  teamOnly: boolean
  /** Where finishes wait: their training session. */
  sessionId?: string
}

/** The newest of the entry's team that the page can show, but for its own; finishes only `withStopwatch`. */
export function findEarlierScores(
  entry: Entry,
  today: string,
  withStopwatch: boolean,
): EarlierScores | undefined {
  const { services, place } = entry
  const prefix = services.navigation.trainingScopedKey('draft', '')
  if (!prefix || !services.vault.trainingStorageReady()) return undefined
  return (
    services.vault.trainingStorage
      .keys()
      .flatMap((key) => (key.startsWith(prefix) && readKey(key, prefix, place.teamId)) || [])
      .filter(({ date, choice }) => date < today || (date === today && choice.key !== place.item.key))
      .filter(({ sessionId }) => withStopwatch || sessionId === undefined)
      // The vault lists them in the order in which they were begun.
      .reverse()
      .sort((one, other) => other.date.localeCompare(one.date))
      .find((one) => isWaiting(entry, one, today))
  )
}

/** Whether a coach could still save or clear any of it. */
export function isWaiting(
  { services, roster }: Entry,
  { key, date, teamOnly, sessionId }: EarlierScores,
  today: string,
): boolean {
  const text = services.vault.trainingStorage.getItem(key)
  // Without members there is nobody to give a finish to, and the stopwatch stays closed.
  if (sessionId !== undefined) {
    return roster.members.value.length > 0 && (attempt(() => readLapRows(text)) ?? []).length > 0
  }
  // A school year leaves hundreds of empty drafts behind, and to read one in full takes its time.
  const { inputs, pasteText } = fieldsOf(parseJson(text))
  if (pasteText === '' && isMap(inputs) && Object.keys(inputs).length === 0) return false
  const stored = readStoredDraft(text)
  // One that cannot be read has to be looked at.
  if (!stored?.draft) return stored !== undefined
  const { draft } = stored
  // What is left of a list on the day itself has just been seen, and must not hide an earlier day's scores.
  const left = date === today ? roster.linesWithNames(draft.pasteText) : draft.pasteText
  return roster.reaches({ ...draft, pasteText: left }, teamOnly)
}

function readKey(key: string, prefix: string, wantedTeam: string | null): EarlierScores | undefined {
  const name = key.slice(prefix.length)
  const isLaps = name.startsWith(LAPS)
  const [teamId, id, date, last] = listOf(parseJson(isLaps ? name.slice(LAPS.length) : name))
  if (teamId !== wantedTeam || typeof id !== 'string' || !isDateText(date)) return undefined
  if (!isLaps) {
    const choice = choiceOfItem(id)
    return choice && { key, date, choice, teamOnly: last === true }
  }
  const definition = typeof last === 'string' ? last : ''
  const choice = choiceOfItem(fieldsOf(parseJson(definition))['key'])
  // The stopwatch shows no finishes of an item that has changed since.
  const isShown = choice && definition === draftDefinition(itemOf(choice))
  return isShown ? { key, date, choice, teamOnly: true, sessionId: id } : undefined
}
