/*
 * Judges whether records and form drafts with the destination 'local' can be tied to a roster that
 * is already here. recordReason() and draftReason() first check the outer shape, then have
 * studentsOf() turn the class name into a map from uid to name, and hold the students in the
 * content against that map. The first check that fails decides the text. Nothing is stored or
 * changed here.
 */
import { asMap } from '../../../../../kit/plain-data.ts'
import type { LocalRosterEntry, Payload } from '../../records.ts'
import { classKey } from './roster.ts'

const DATE = /^\d{4}-\d{2}-\d{2}$/

/** Why a record from before accounts existed cannot be taken over; empty when it can. */
export function recordReason(value: unknown, roster: readonly LocalRosterEntry[]): string {
  const item = asMap(value)
  if (!item || item['ownerScope'] || item['destination'] !== 'local') return '来源或原目的地无法核验'
  if (item['type'] !== 'rollcall' && item['type'] !== 'classscore') return '此类登记尚无安全认领规则'
  const data = asMap(item['data'])
  const className = data?.['className']
  if (!data || typeof className !== 'string' || !className || !DATE.test(String(data['date']))) {
    return '登记内容或班级日期无法核验'
  }
  // The roster has to be taken over before its records: without students of this class there is
  // nothing to check them against.
  const students = studentsOf(roster, className)
  if (students.size === 0) return '请先认领对应的本机名单'
  if (item['type'] === 'classscore') {
    const { scores } = data
    const sound = Array.isArray(scores) && scores.length > 0 && scores.every((row) => isScored(row, students))
    return sound ? '' : '课堂测试学生或成绩无法核验'
  }
  // The snapshot has to match the class as the roster has it now: uids a and b against a class of
  // a, b and c are refused.
  const whole =
    (data['mode'] === 'all-present' || data['mode'] === 'exceptions') &&
    isWholeClass(data['rosterUids'], students)
  if (!whole) return '旧点名缺少可核验的完整名单快照'
  // A list may be left out, but null in its place is refused.
  const known = ['absent', 'late', 'leave'].every((list) => {
    const rows = data[list]
    return (
      rows === undefined || (Array.isArray(rows) && rows.every((row) => isInClass(row, className, students)))
    )
  })
  return known ? '' : '点名学生标识无法核验'
}

/** The page and class that a draft from before accounts existed was made for. */
export function readDraftKey(key: string): { page: string; className: string } | undefined {
  const [, page, work] = /^pe-m-form-draft:(rollcall|class):local:(.+)$/s.exec(key) ?? []
  if (!page || !work) return undefined
  // The class pattern is greedy and runs to the last colon: 'class:A:B:x' gives 'A:B'. Work that
  // fits neither pattern gives an empty class name, which draftReason() turns away.
  const [, className = ''] = (page === 'rollcall' ? /^rollcall:(.+)$/s : /^class:(.+):/s).exec(work) ?? []
  return { page, className }
}

/** Why such a draft cannot be taken over; empty when it can. */
export function draftReason(key: string, value: unknown, roster: readonly LocalRosterEntry[]): string {
  const place = readDraftKey(key)
  const draft = asMap(value)
  if (!place || !draft) return '草稿来源或格式无法核验'
  if (!place.className || !Array.isArray(draft['ids']) || !DATE.test(String(draft['date']))) {
    return '草稿班级、日期或名单快照无法核验'
  }
  const students = studentsOf(roster, place.className)
  if (students.size === 0 || !isWholeClass(draft['ids'], students)) return '请先认领一致的本机名单'
  if (place.page === 'class') {
    const { pending } = draft
    // Unlike the scores of a finished record, the pending rows of a draft may be empty.
    const sound = Array.isArray(pending) && pending.every((row) => isScored(row, students))
    return sound ? '' : '课堂测试草稿内容无法核验'
  }
  const known = ['absent', 'late', 'leave', 'leaveKind', 'leaveReturn'].every((member) => {
    const marks = asMap(draft[member])
    return marks !== undefined && Object.keys(marks).every((uid) => students.has(uid))
  })
  return known ? '' : '点名草稿学生标识无法核验'
}

/** Names by uid. */
type Students = ReadonlyMap<string, string>

function studentsOf(roster: readonly LocalRosterEntry[], className: string): Students {
  const key = classKey(className)
  return new Map(roster.filter((row) => classKey(row.className) === key).map(({ uid, name }) => [uid, name]))
}

/**
 * Order doesn't matter, but repeats do: a, a against students a and b has the right length, yet
 * its set holds one uid.
 */
function isWholeClass(uids: unknown, students: Students): boolean {
  return (
    Array.isArray(uids) &&
    uids.length === students.size &&
    new Set(uids).size === students.size &&
    uids.every((uid) => students.has(uid))
  )
}

function isNamed(row: Payload | undefined, students: Students): boolean {
  const name = students.get(row?.['student_uid'] as string)
  return name !== undefined && name === row?.['name']
}

/**
 * Number.isFinite() converts nothing, so the text '85' is no score.
 */
function isScored(value: unknown, students: Students): boolean {
  const row = asMap(value)
  return isNamed(row, students) && Number.isFinite(row?.['score'])
}

function isInClass(value: unknown, className: string, students: Students): boolean {
  const row = asMap(value)
  const named = row?.['class_text']
  return isNamed(row, students) && (!named || classKey(named) === classKey(className))
}
