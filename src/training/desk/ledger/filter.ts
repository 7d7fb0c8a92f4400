/*
 * Narrows the ledger by search text, event, class and time window, and builds the options for the
 * event and class pickers. The functions hold no state: the filter, the members and the current
 * time come in as arguments. A record must pass all four conditions, and the result keeps the
 * order of the input.
 */
import { isSet } from '../../../kit/plain-data.ts'
import { DAY_MS } from '../../../kit/time/cloud-days.ts'
import type { SubEvent } from '../../catalogue/sub-events.ts'
import type { ScoreRecord } from '../../records/records-api.ts'
import { subEventName } from '../formats.ts'
import { type DeskMember, inChineseOrder, type MemberMap } from '../team.ts'

/**
 * Days as strings, because they double as the values of the picker; '0' stands for no time limit
 * and is tested before any arithmetic.
 */
export const WINDOWS = [
  { value: '30', label: '最近30天' },
  { value: '90', label: '最近90天' },
  { value: '0', label: '全部时间' },
] as const

export interface LedgerFilter {
  search: string
  subEvent: string
  className: string
  days: (typeof WINDOWS)[number]['value']
}

/**
 * Shared by the option lists and the filter, where it switches the condition off. The ledger view
 * compares with the same literal for its labels.
 */
const ALL = 'all'

export const NO_FILTER: LedgerFilter = { search: '', subEvent: ALL, className: ALL, days: '0' }
export const FIRST_FILTER: LedgerFilter = { ...NO_FILTER, days: '90' }

export const LEDGER_INCOMPLETE = '云成绩原账未能完整读取，请稍后重试'

export function filteredLedger(
  records: readonly ScoreRecord[],
  members: MemberMap,
  { search, subEvent, className, days }: LedgerFilter,
  now: number,
): ScoreRecord[] {
  // A search of blanks alone is empty after trimming and filters nothing.
  const wanted = search.trim().toLowerCase()
  return records.filter((record) => {
    // May be undefined for someone outside the member map; such a record passes with all classes
    // but never with a particular one.
    const member = members.get(record.athleteId)
    return (
      (subEvent === ALL || subEvent === record.event) &&
      (className === ALL || className === member?.className) &&
      (days === '0' || record.date >= now - Number(days) * DAY_MS) &&
      (!wanted || recordSearchText(record, member).includes(wanted))
    )
  })
}

/** Only items in which the team has results, unless it has none at all. */
export function subEventOptions(subEvents: readonly SubEvent[], records: readonly ScoreRecord[]) {
  // Records on high jump alone reduce the picker to that one item; with no records the whole list
  // is offered, so the picker isn't left bare.
  const used = new Set(records.map(({ event }) => event))
  const occurring = subEvents.filter(({ key }) => used.has(key))
  const offered = occurring.length > 0 ? occurring : subEvents
  return [{ value: ALL, label: '全部项目' }, ...offered.map(({ key, label }) => ({ value: key, label }))]
}

export function classOptions(roster: readonly DeskMember[]) {
  // The Set removes the repeats that arise when several athletes share a class.
  const classes = [...new Set(roster.map(({ className }) => className))].sort(inChineseOrder)
  return [{ value: ALL, label: '全部班级' }, ...classes.map((name) => ({ value: name, label: name }))]
}

/**
 * Joins the fields with blanks and lowers the case to match the search text. A search can
 * therefore run across neighbouring fields, such as a name followed by the class, and a score is
 * found by its digits.
 */
function recordSearchText({ event, score }: ScoreRecord, member: DeskMember | undefined): string {
  return [member?.name, member?.className, event && subEventName(event), score]
    .filter(isSet)
    .join(' ')
    .toLowerCase()
}
