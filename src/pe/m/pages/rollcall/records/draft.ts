import { asMap, asText, type Fields, fieldsOf } from '../../../../../kit/plain-data.ts'
import type { Away, Mark, Marks, Pupil } from '../marking/marks.ts'
import { NO_MARKS } from '../marking/marks.ts'
import type { SentRollCall } from './message.ts'

/** A roll call that is being taken, or that was sent and is not yet in the computer's books. */
export interface RollCall {
  date: string
  marks: Marks
  /** The day on which somebody was marked last. */
  markedOn: string
  submission: SentRollCall | null
}

/** A roll call in the phone's storage. Its members' order is part of it. */
export interface RollCallDraft {
  date: string
  /** The sorted student keys of the list that it was taken from. */
  ids: string[]
  absent: Record<string, 1>
  late: Record<string, 1>
  /** The reason. */
  leave: Record<string, string>
  leaveKind: Record<string, '请假' | '见习'>
  leaveReturn: Record<string, string>
  submission: SentRollCall | null
  /** Missing where that was the day of the roll call itself. */
  markedOn?: string
}

export interface Restored {
  call: RollCall
  /** From a version that sent without a number: the computer may have it already. */
  legacy: boolean
  /** Marks of students who are no longer listed. */
  dropped: number
  /** The list has other students than the one that it was taken from. */
  rosterChanged: boolean
}

export function draftOf(
  { date, marks, markedOn, submission }: RollCall,
  pupils: readonly Pupil[],
): RollCallDraft {
  const collect = <Value>(states: readonly Away[], value: (mark: Mark) => Value) =>
    Object.fromEntries(
      [...marks].filter(([, { state }]) => states.includes(state)).map(([key, mark]) => [key, value(mark)]),
    )
  const away = ['请假', '见习'] as const
  return {
    date,
    ids: idsOf(pupils),
    absent: collect(['缺勤'], () => 1),
    late: collect(['迟到'], () => 1),
    leave: collect(away, ({ reason }) => reason),
    leaveKind: collect(away, ({ state }) => (state === '见习' ? state : '请假')),
    leaveReturn: collect(away, ({ returnDate }) => returnDate),
    submission,
    ...(markedOn !== date && { markedOn }),
  }
}

/** Reads a stored draft for the present list of students; nothing when it is none. */
export function restore(stored: unknown, pupils: readonly Pupil[]): Restored | undefined {
  const draft = asMap(stored)
  const { date, ids, absent, late, leave, submission } = draft ?? {}
  const parts = [asMap(absent), asMap(late), asMap(leave)]
  if (!draft || typeof date !== 'string' || !Array.isArray(ids) || parts.includes(undefined)) return undefined

  const marks = marksOf(draft)
  const listed = new Map([...marks].filter(([key]) => pupils.some((pupil) => pupil.key === key)))
  return {
    call: {
      date,
      marks: listed.size > 0 ? listed : NO_MARKS,
      markedOn: asText(draft['markedOn']) || date,
      submission: sent(submission),
    },
    legacy: !('submission' in draft),
    dropped: marks.size - listed.size,
    rosterChanged: JSON.stringify(ids) !== JSON.stringify(idsOf(pupils)),
  }
}

/** A student who stands in several lists is taken for what weighs most. */
function marksOf(draft: Fields): Marks {
  const [absent, late, leave] = [asMap(draft['absent']), asMap(draft['late']), asMap(draft['leave'])]
  const [kinds, returns] = [fieldsOf(draft['leaveKind']), fieldsOf(draft['leaveReturn'])]
  const plain = (list: object | undefined, state: Away): [string, Mark][] =>
    Object.keys(list ?? {}).map((key) => [key, { state, reason: '', returnDate: '' }])
  return new Map([
    ...Object.entries(leave ?? {}).map(([key, reason]): [string, Mark] => {
      const state = kinds[key] === '见习' ? '见习' : '请假'
      return [key, { state, reason: asText(reason), returnDate: asText(returns[key]) }]
    }),
    ...plain(late, '迟到'),
    ...plain(absent, '缺勤'),
  ])
}

/** What was numbered and stored by this page itself is taken as it stands. */
export function sent(value: unknown): SentRollCall | null {
  const { qid, at, binding, payload } = fieldsOf(value)
  const whole = typeof qid === 'string' && typeof at === 'string' && asMap(binding) && asMap(payload)
  return whole ? (value as SentRollCall) : null
}

/** What the teacher must know of the roll call that was found on the phone. */
export function noticeOf(found: Restored | undefined, movedAside: boolean, today: string): string {
  if (movedAside) return '旧点名记录待核对：手机草稿无法读取，原内容已保留'
  if (!found || found.legacy || found.call.submission) return ''
  const { call, rosterChanged, dropped } = found
  const { date, marks } = call
  const notices = []
  if (date !== today) notices.push(unsentNotice(date))
  if (rosterChanged && marks.size + dropped > 0) {
    const gone = dropped > 0 ? `；${dropped} 人已不在名单，标记没有带过来` : ''
    notices.push(`名单已变化，仍在名单里的学生的标记已保留，请核对${gone}`)
  }
  return notices.join('。')
}

export const unsentNotice = (date: string): string =>
  `这是 ${date} 没提交的点名：直接提交会记在那一天；要点今天的名，把上方日期改成今天`

function idsOf(pupils: readonly Pupil[]): string[] {
  return pupils.map(({ key }) => key).sort()
}
