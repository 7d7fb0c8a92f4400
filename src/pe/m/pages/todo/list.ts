import { type Fields, fieldsOf, isMap, listOf, textOf } from '../../../../kit/plain-data.ts'

export interface TodoItem {
  title: string
  date: string
  clock: string
  note: string
}

/** The list, where the home page reads it too, and the fields of the next item as they stand. */
export interface TodoDraft extends TodoItem {
  items: readonly TodoItem[]
  /** The id of the submission that is under way. */
  sid?: string | undefined
  /** Its phone alarms, by the places of their items; 0 for an item without one. */
  alarmIds?: readonly number[] | undefined
}

export interface Day {
  heading: string
  /** `place` is the item's place in the list. */
  rows: { item: TodoItem; place: number }[]
}

export const isTimed = ({ date, clock }: TodoItem): boolean => date !== '' && clock !== ''

export const readItem = ({ title, date, clock, note }: Fields): TodoItem => ({
  title: textOf(title),
  date: textOf(date),
  clock: textOf(clock),
  note: textOf(note),
})

/** The item as it enters the list. */
export const tidied = ({ title, date, clock, note }: TodoItem): TodoItem => ({
  title: title.trim(),
  date,
  clock,
  note: note.trim(),
})

/** Date and time of the next item come back only with a text that they belong to. */
export function readTodoDraft(draft: Fields, today: string): TodoDraft {
  const next = readItem(draft)
  const begun = `${next.title}${next.note}`.trim() !== ''
  const items = listOf(draft['items']).filter((item) => isMap(item) && typeof item['title'] === 'string')
  const sid = textOf(draft['sid'])
  return {
    items: items.map((item) => readItem(fieldsOf(item))),
    ...next,
    ...(!begun && { date: today, clock: '' }),
    ...(sid && { sid, alarmIds: listOf(draft['alarmIds']).map(Number) }),
  }
}

export const todoMessage = ({ sid, items, alarmIds }: TodoDraft) => ({
  sid,
  items: items.map((item, at) => (alarmIds?.[at] ? { ...item, reminderDevice: 'phone' } : item)),
})

/** The items by their dates and times. */
export function byDay(items: readonly TodoItem[], today: string, tomorrow: string): Day[] {
  const when = ({ date, clock }: TodoItem) => date + clock
  const rows = items.map((item, place) => ({ item, place }))
  rows.sort((a, b) => when(a.item).localeCompare(when(b.item)))
  return [...new Set(rows.map(({ item }) => item.date))].map((date) => ({
    heading: headingOf(date, today, tomorrow),
    rows: rows.filter(({ item }) => item.date === date),
  }))
}

function headingOf(date: string, today: string, tomorrow: string): string {
  if (date === today) return '今天'
  if (date === tomorrow) return '明天'
  const [, month, day] = /^\d{4}-(\d\d)-(\d\d)$/.exec(date) ?? []
  return month ? `${Number(month)}月${Number(day)}日` : date || '未设置日期'
}
