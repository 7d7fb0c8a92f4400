import type { KeyStore } from '../../../kit/env/env.ts'
import { type Fields, fieldsOf, isMap, listOf, parseJson, textOf } from '../../../kit/plain-data.ts'
import { SUB_EVENTS } from '../../catalogue/sub-events.ts'

/** Only counts: nobody knows whose such a draft is, so no name and no score is shown. */
export interface LegacyTeamDraftSummary {
  date: string
  event: string
  pending: number
  attendance: number
  members: number
  unreadable: boolean
}

const PREFIX = 'pe-m-form-draft:team:'

/** The results and marks that the phone's team page has left on this device; nothing when the storage cannot be read. */
export function readLegacyTeamDrafts(
  local: Pick<KeyStore, 'keys' | 'get'>,
): LegacyTeamDraftSummary[] | undefined {
  try {
    const texts = local
      .keys()
      .filter(isLegacyKey)
      .sort()
      .map((key) => local.get(key))
    return texts
      .filter((text) => text !== null)
      .map(parseJson)
      .filter(holdsWork)
      .map(summaryOf)
  } catch {
    return undefined
  }
}

/** False on a phone that a parent holds, or has locked. */
export function trainingRoleAllowed(local: Pick<KeyStore, 'get'>): boolean {
  try {
    return !['parent', 'locked'].includes(local.get('pe-app-active-role') ?? '')
  } catch {
    return false
  }
}

export function summaryLine(draft: LegacyTeamDraftSummary, number: number): string {
  if (draft.unreadable) return `登记草稿 ${number}：原文格式待核对`
  const event = draft.event === 'lj' ? 'long_jump' : draft.event
  const item = Object.values(SUB_EVENTS)
    .flat()
    .find(({ key }) => key === event)
  return [
    `登记草稿 ${number}：${draft.date || '日期未明'}`,
    `项目 ${item?.label ?? '待核对'}`,
    `待录成绩 ${draft.pending}`,
    `考勤标记 ${draft.attendance}`,
    `名单 ${draft.members} 人`,
  ].join(' · ')
}

/** Drafts of that page's cloud mode are left to score entry, which can take them over. */
function isLegacyKey(key: string): boolean {
  const objectAt = key.lastIndexOf(':team:')
  return key.startsWith(PREFIX) && objectAt >= PREFIX.length && !key.includes(':cloud:', objectAt + 1)
}

/** A score that was typed, and is in no list yet, is a result as well. */
function holdsWork(stored: unknown): boolean {
  const { unreadable, pending, attendance } = summaryOf(stored)
  const lists = [stored, ...Object.values(fieldsOf(fieldsOf(stored)['eventDrafts']))]
  const isTyped = lists.some((list) => textOf(fieldsOf(list)['rawValue']).trim() !== '')
  return unreadable || isTyped || pending + attendance > 0
}

function summaryOf(stored: unknown): LegacyTeamDraftSummary {
  const draft = fieldsOf(stored)
  const event = textIf(draft['event'], /^[A-Za-z0-9]{1,20}$/)
  const marked = ['absent', 'late', 'leave'].flatMap((mark) => Object.keys(fieldsOf(draft[mark])))
  return {
    date: textIf(draft['date'], /^\d{4}-\d{2}-\d{2}$/),
    event,
    pending: pendingScores(draft, event),
    attendance: new Set(marked).size,
    members: listOf(draft['ids']).length,
    unreadable: !isMap(stored),
  }
}

/** The open item's rows stand both at the top and among those of all items. */
function pendingScores(draft: Fields, event: string): number {
  const rowsOf = (holder: unknown) => listOf(fieldsOf(holder)['pending']).length
  return Object.entries(fieldsOf(draft['eventDrafts'])).reduce(
    (count, [key, entry]) => (key === event ? Math.max(count, rowsOf(entry)) : count + rowsOf(entry)),
    rowsOf(draft),
  )
}

const textIf = (value: unknown, form: RegExp) => (typeof value === 'string' && form.test(value) ? value : '')
