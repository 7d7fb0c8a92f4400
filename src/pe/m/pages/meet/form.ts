import { type Fields, isSet, textOf } from '../../../../kit/plain-data.ts'
import { sameData } from '../../../../kit/text/canonical-text.ts'
import type { MeetObject } from './tasks.ts'
import { isJumpCount, isScore, isWhole, JUDGES } from './validation.ts'

/** What stands in the form's fields, by the names of the values. */
export type Texts = Readonly<Record<string, string>>

/** Stands for a number field whose text the browser cannot read: it is not empty, and no number. */
export const UNREADABLE = '无法识别'

export const LONGEST_RESULT = 40

export interface MeetMessage {
  type: 'meet_score' | 'perf_result' | 'santiao_result'
  payload: object
}

export function fieldNames({ kind, task }: MeetObject): readonly string[] {
  if (kind === 'team') return ['score_h', 'score_a', 'pen_h', 'pen_a']
  if (kind === 'perf') return ['value']
  return task['kind'] === 'team' ? ['count'] : JUDGES
}

/** The form as it is drawn: with the computer's values. */
export const oldTexts = (object: MeetObject): Texts =>
  Object.fromEntries(fieldNames(object).map((name) => [name, textOf(object.expected[name])]))

/** Another score is another game: its penalties begin with the computer's again. */
export function withText(object: MeetObject, texts: Texts, name: string, text: string): Texts {
  const penalties = name.startsWith('score_') ? pick(oldTexts(object), ['pen_h', 'pen_a']) : {}
  return { ...texts, ...penalties, [name]: text }
}

export const penaltyAllowed = ({ task }: MeetObject, texts: Texts): boolean =>
  ['knockout', 'double_elim'].includes(textOf(task['stageModule'])) &&
  numberOf(texts['score_h']) === numberOf(texts['score_a'])

/** The form's values; null for an empty field. */
export function valuesOf(object: MeetObject, texts: Texts): Fields {
  if (object.kind === 'perf' && !object.expected['rank_only'])
    return { value: texts['value']?.trim() || null }
  const counts = (name: string) => !name.startsWith('pen_') || penaltyAllowed(object, texts)
  return Object.fromEntries(
    fieldNames(object).map((name) => [name, counts(name) ? numberOf(texts[name]) : null]),
  )
}

/** Whether the form says anything else than the computer's books. */
export const hasNews = (object: MeetObject, texts: Texts): boolean =>
  !sameData(valuesOf(object, texts), valuesOf(object, oldTexts(object)))

/** Why the form cannot be sent; empty when it can. */
export function inputError(object: MeetObject, texts: Texts): string {
  const values = valuesOf(object, texts)
  const { score_h, score_a, pen_h, pen_a, value, count } = values
  if (object.kind === 'team') {
    if (![score_h, score_a].every(isScore)) return '比分须为 0 至 999 的整数'
    const isDecided = !penaltyAllowed(object, texts) || ([pen_h, pen_a].every(isScore) && pen_h !== pen_a)
    return isDecided ? '' : '点球比分须完整、为整数且不能相等'
  }
  if (object.kind === 'perf') {
    if (object.expected['rank_only']) return value === null || isWhole(value, 1) ? '' : '名次须为正整数'
    return textOf(value).length > LONGEST_RESULT ? '原始成绩过长，请核对' : ''
  }
  if (!Object.values(values).every(isJumpCount)) return '三跳数值须完整且在 0 至 600 之间'
  return count === undefined || isWhole(count, 0) ? '' : '集体个数须为整数'
}

/** The result with the snapshot that it was entered against. */
export function messageOf(object: MeetObject, texts: Texts): MeetMessage {
  const values = valuesOf(object, texts)
  const head = (ids: string[], snapshot: string[]) => ({
    ...pick(object.task, ids),
    expected: pick(object.expected, snapshot),
  })
  if (object.kind === 'team') {
    const snapshot = ['home', 'away', ...fieldNames(object), 'score_revision']
    return { type: 'meet_score', payload: { ...head(['league_id', 'fixture_id'], snapshot), ...values } }
  }
  if (object.kind === 'perf') {
    const snapshot = ['cls', 'name', 'gender', 'grade', 'event_key', 'rank_only', 'value', 'revision']
    return {
      type: 'perf_result',
      payload: { ...head(['meet_id', 'entry_id', 'event_key'], snapshot), ...values },
    }
  }
  const snapshot = ['item', 'cls', 'name', 'gender', 'grade', 'revision', ...JUDGES, 'count']
  return { type: 'santiao_result', payload: { ...head(['meet_id', 'kind', 'row_id'], snapshot), values } }
}

/** Old or new values, for the review. */
export function reviewText(object: MeetObject, values: Fields): string {
  const shown = (name: string) => {
    if (Number.isNaN(values[name])) return UNREADABLE
    return isSet(values[name]) ? textOf(values[name]) : '未登记'
  }
  if (object.kind !== 'team') return fieldNames(object).map(shown).join(' / ')
  const penalties = isSet(values['pen_h']) ? `（点球 ${shown('pen_h')}:${shown('pen_a')}）` : ''
  return `${shown('score_h')} : ${shown('score_a')}${penalties}`
}

const numberOf = (text = '') => (text.trim() === '' ? null : Number(text))

const pick = <T>(fields: Readonly<Record<string, T>>, names: string[]): Record<string, T> =>
  Object.fromEntries(names.flatMap((name) => (fields[name] === undefined ? [] : [[name, fields[name]]])))
