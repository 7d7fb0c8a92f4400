/*
 * Turns the phone's roster and records into the checked form that a transfer carries.
 * `readContent` checks the amounts, then goes row by row and rebuilds each from its known fields,
 * with sets shared across the rows to catch repeated ids. Invalid input throws a `HubError` with a
 * text for the teacher, so callers get complete content or none.
 */
import { asMap, fieldsOf } from '../../../../kit/plain-data.ts'
import { HubError } from '../hub-error.ts'
import type { TransferSource } from '../mhub-api.ts'
import type { ComputerIdentity, OwnerIds, Payload } from '../records.ts'
import { MANUAL_RECOVERY, RECOVERABLE } from './recoverable.ts'

export const TYPES = [
  'rollcall',
  'classscore',
  'fitness',
  'entrance',
  'queueview',
  'points',
  'final',
] as const

/** How many records one transfer holds. */
export const MOST_ENTRIES = 5000
const MOST_STUDENTS = 2000

/** A student of the phone's own roster, as a transfer carries them. */
export interface TransferStudent {
  uid: string
  name: string
  className: string
  number: string
  gender: string
  grade: string
}

export interface TransferContent {
  roster: TransferStudent[]
  entries: TransferSource[]
}

/** The teacher and school, without anything else; refuses malformed ids. */
export function readOwner(owner: unknown): OwnerIds {
  const { accountId, workspaceId } = fieldsOf(owner)
  if (!isId(accountId, 128) || !isId(workspaceId, 128)) throw new HubError('账号或学校归属无效')
  return { accountId, workspaceId }
}

/** Students and records in the one form that is sent. A single bad row refuses everything: nothing is left out. */
export function readContent(roster: unknown, entries: unknown, mostEntries = MOST_ENTRIES): TransferContent {
  // The limits are inclusive: by default 5000 records pass, and 5001 are refused before a single
  // row is read.
  const fits =
    Array.isArray(roster) &&
    roster.length <= MOST_STUDENTS &&
    Array.isArray(entries) &&
    entries.length <= mostEntries
  if (!fits) throw new HubError('本机资料数量超出单次传输上限')
  const uids = new Set<string>()
  const qids = new Set<string>()
  const content = {
    roster: roster.map((row) => readStudent(row, uids)),
    entries: entries.map((entry) => readEntry(entry, qids)),
  }
  // Either list may be empty, but not both.
  if (roster.length + entries.length === 0) throw new HubError('没有可送到电脑核对的本机名单或登记')
  return content
}

function readStudent(row: unknown, seen: Set<string>): TransferStudent {
  const { uid, name, className, number, gender, grade } = fieldsOf(row)
  if (!isId(uid, 80) || seen.has(uid) || !isShortText(name, 40) || !isShortText(className, 50)) {
    throw new HubError('本机名单存在无效或重复学生，请先核对名单')
  }
  seen.add(uid)
  return {
    uid,
    name,
    className,
    number: filledText(number),
    gender: filledText(gender),
    grade: filledText(grade),
  }
}

function readEntry(value: unknown, seen: Set<string>): TransferSource {
  const fields = fieldsOf(value)
  const { qid, type, at } = fields
  const data = asMap(fields['data'])
  // A `qid` has 8 to 80 letters, digits or hyphens after `q-`, so `q-1234567` is one short and
  // refused. `at` just has to be filled; its format is not checked.
  const valid =
    typeof qid === 'string' &&
    /^q-[A-Za-z0-9-]{8,80}$/.test(qid) &&
    !seen.has(qid) &&
    TYPES.some((known) => known === type) &&
    typeof at === 'string' &&
    at !== ''
  if (!valid || !data) throw new HubError('本机登记含无法核对的记录，请先在本机待处理记录中检查')
  seen.add(qid)
  return { qid, type: type as string, data, at, ...readRecovery(type as string, fields) }
}

/** What a record carries that goes back to its first computer; points and term-end results always do. */
function readRecovery(
  type: string,
  fields: Payload,
): Pick<TransferSource, 'originalDestination' | 'recoveryMode' | 'originalComputerIdentity'> {
  const { originalDestination: destination, recoveryMode, originalComputerIdentity: identity } = fields
  // Comes before the lookup below, so a final result without the manual recovery mode is refused
  // whatever else it carries.
  if (type === 'final' && recoveryMode !== MANUAL_RECOVERY) {
    throw new HubError('期末成绩只能经原电脑核对恢复送达，原件仍保留')
  }
  const recovery = RECOVERABLE.get(type)
  // Being present is enough: even a member set to `undefined` makes the record one that goes back,
  // and its destination must then hold up.
  const goesBack =
    type === 'points' ||
    ['originalDestination', 'recoveryMode', 'originalComputerIdentity'].some((member) => member in fields)
  // Ordinary records leave here without recovery members. For a type that `RECOVERABLE` does not
  // list, those it came with are dropped.
  if (!recovery || !goesBack) return {}
  // The destination has to end in a colon and 1 to 8 digits or letters from a to f, in lower case.
  const known =
    typeof destination === 'string' &&
    destination.length <= 300 &&
    /^https?:\/\/.+:[0-9a-f]{1,8}$/.test(destination)
  if (!known || recoveryMode !== MANUAL_RECOVERY) {
    throw new HubError(`原${recovery.label}目的地或恢复确认无法核验，原件仍保留`)
  }
  // The computer's identity is passed on as it came; its form is not checked here.
  return {
    originalDestination: destination,
    recoveryMode,
    ...(identity ? { originalComputerIdentity: identity as ComputerIdentity } : {}),
  }
}

function isId(value: unknown, longest: number): value is string {
  return typeof value === 'string' && value.length <= longest && /^[A-Za-z0-9_-]+$/.test(value)
}

export function isShortText(value: unknown, longest: number): value is string {
  return typeof value === 'string' && value.trim() !== '' && value.length <= longest
}

/**
 * A falsy value becomes empty text, 0 included, while 12 becomes '12'.
 */
function filledText(value: unknown): string {
  return value ? String(value) : ''
}
