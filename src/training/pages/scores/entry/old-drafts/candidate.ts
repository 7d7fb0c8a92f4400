/*
 * Decides which old drafts in local storage can be turned into score inputs for the current team,
 * day and item. The search picks the team's keys and runs the validator on each, which checks the
 * key, the shape of the JSON, the leftover state, the scope and then every pending score. Each
 * check throws on failure, so a draft is taken whole or not at all. The checks build on one
 * another: date and event are confirmed before the scores are read against them.
 */
import type { KeyStore } from '../../../../../kit/env/env.ts'
import {
  entryOf,
  type Fields,
  isBlank,
  isMap,
  isSet,
  listOf,
  parseJson,
} from '../../../../../kit/plain-data.ts'
import { cloudDay, DAY_MS } from '../../../../../kit/time/cloud-days.ts'
import { dayRangeUtc8 } from '../../../../catalogue/utc8-dates.ts'
import { isDateText } from '../../record-date.ts'
import type { Inputs } from '../../typed-scores.ts'
import { checkedKey, isKeyOfTeam, type LegacyCheckContext } from './keys.ts'
import { itemKeyOf, scoreInput } from './values.ts'

interface Original {
  name: string
  rawInput: string
}

/** A draft of the phone's team page whose scores can be taken over as they are. */
export interface LegacyScoreCandidate {
  key: string
  /**
   * The stored text exactly as it was read, so that a later step can tell whether the draft has
   * changed since.
   */
  raw: string
  eventKey: string
  date: string
  inputs: Inputs
  originals: Readonly<Record<string, Original>>
}

const EVENT_FIELDS = ['pending', 'selectedMemberId', 'rawValue', 'fromStopwatch', 'editingIndex']
const MARK_FIELDS = ['absent', 'late', 'leave']
/**
 * A draft with a field outside this list is refused, since an unknown field may carry state that
 * no check here looks at.
 */
const DRAFT_FIELDS = [
  ...EVENT_FIELDS,
  ...MARK_FIELDS,
  'taskRevision',
  'taskRuleFingerprint',
  'ids',
  'date',
  'sessionId',
  'attSession',
  'event',
  'eventChosen',
  'tab',
  'eventDrafts',
  'attDay',
  'attRetry',
  'cloudRetry',
]
const PENDING_FIELDS = ['member_id', 'name', 'rawInput', 'at']
const OLDEST_MS = 90 * DAY_MS

/** The team's old drafts that pass every check, and how many do not. */
export function findLegacyScoreCandidates(
  storage: Pick<KeyStore, 'keys' | 'get'>,
  context: LegacyCheckContext,
) {
  const keys = storage.keys().filter((key) => isKeyOfTeam(key, context))
  // A draft that fails adds an empty list and so drops out without stopping the others. A key
  // whose value has gone is checked as an empty text.
  const candidates = keys.flatMap((key) => {
    try {
      return validateLegacyScoreCandidate(key, storage.get(key) ?? '', context)
    } catch {
      return []
    }
  })
  // With five keys of the team and two drafts that pass, `blocked` is 3. Keys of other teams are
  // in neither number.
  return { candidates, blocked: keys.length - candidates.length }
}

/** Fails with the first thing about the draft that cannot be checked. */
export function validateLegacyScoreCandidate(
  key: string,
  raw: string,
  context: LegacyCheckContext,
): LegacyScoreCandidate {
  const { userId, schoolId, date, eventKey, now } = context
  insist(userId && schoolId && Number.isInteger(now), '当前教师账号、学校或时间尚未核对')
  checkedKey(key, context)
  const draft = parseJson(raw)
  insist(draft !== undefined, '旧草稿 JSON 格式无法读取')
  insist(holdsOnly(draft, DRAFT_FIELDS), '旧草稿有未知字段或格式，原件须继续保留')
  checkScoresOnly(draft)

  insist(draft['date'] === date, '旧草稿日期与当前录分日期不一致')
  insist(isDateText(date), '旧草稿日期格式无法核对')
  // A text can have the form of a date and still name no real day, so the date must survive the
  // way to the start of its day and back.
  insist(cloudDay(dayRangeUtc8(date).start) === date, '旧草稿日期无效')
  const { event, ids, pending } = draft
  insist(typeof event === 'string' && itemKeyOf(event) === eventKey, '旧项目与当前录分项目不一致或尚不支持')
  insist(isSameRoster(listOf(ids), context.memberIds), '旧草稿名单与当前云队员不一致或有重复')
  insist(listOf(pending).length > 0, '旧草稿没有已加入待提交的成绩')
  insist(draft['eventChosen'] !== false, '旧项目尚未明确选定，须回原页面核对')
  checkEventDrafts(draft, event)

  // Kept as a list because it is read twice: for the converted inputs and for the originals. One
  // value that cannot be converted throws and refuses the whole draft.
  const originals = [...originalsOf(listOf(pending), context)]
  const inputs = originals.map(([id, { rawInput }]) => [id, scoreInput(rawInput, event)])
  return {
    key,
    raw,
    eventKey,
    date,
    inputs: Object.fromEntries(inputs),
    originals: Object.fromEntries(originals),
  }
}

function checkScoresOnly(draft: Fields): void {
  // The loose comparison lets a field that is null pass as missing, like one that is undefined.
  const lacks = (...names: string[]) => names.every((name) => draft[name] == null)
  const { attSession = '' } = draft
  insist(lacks('taskRevision', 'taskRuleFingerprint'), '电脑任务草稿须回原电脑核对')
  insist(!isSet(draft['sessionId']), '旧草稿绑定了电脑课次，不能转成云端成绩')
  insist(lacks('cloudRetry', 'attRetry'), '旧提交结果未确认，不能另建成绩输入')
  insist(
    ['', 'morning', 'afternoon'].some((known) => known === attSession) && !isSet(draft['attDay']),
    '旧草稿含未知考勤课次或已记考勤日期，须核对原记录',
  )
  // A mark field may be missing or an empty map; a single entry in it refuses the draft.
  insist(
    MARK_FIELDS.every((name) => !(name in draft) || holdsOnly(draft[name], [])),
    '旧草稿含考勤标记，须先核对原考勤',
  )
  insist(!isBeingEdited(draft), '旧草稿仍有编辑中的输入，不能猜测是否已加入待提交')
}

function checkEventDrafts({ eventDrafts, pending }: Fields, event: string): void {
  if (eventDrafts === undefined) return
  const differs = '旧项目草稿与当前待提交成绩不一致'
  insist(isMap(eventDrafts), differs)
  const own = entryOf(eventDrafts, event)
  insist(isMap(own), differs)
  // The drafts of all events are checked, not just the chosen one, so an unfinished input under
  // another event also refuses the draft.
  for (const one of Object.values(eventDrafts)) {
    insist(holdsOnly(one, EVENT_FIELDS), '旧项目草稿含未知字段，原件须继续保留')
    insist(!isBeingEdited(one), '旧项目仍有编辑中的输入')
  }
  // Compared as JSON text, so the order of the scores and of their fields counts too. An own draft
  // without `pending` differs, because the outer list is known to hold something.
  insist(JSON.stringify(own['pending']) === JSON.stringify(pending), differs)
}

function originalsOf(pending: readonly unknown[], { memberIds, date, now }: LegacyCheckContext) {
  const { start, end } = dayRangeUtc8(date)
  // The time must lie within the day, whose end is excluded. A time equal to `now` passes; one
  // exactly 90 days old does not.
  const isPlausible = (at: number) =>
    Number.isInteger(at) && at >= start && at < end && at <= now && now - at < OLDEST_MS
  const stranger = '旧成绩队员 ID 不在当前云名单或格式异常'
  const originals = new Map<string, Original>()
  for (const score of pending) {
    insist(holdsOnly(score, PENDING_FIELDS), stranger)
    const { member_id: id, name, rawInput, at } = score
    insist(typeof id === 'string' && memberIds.includes(id), stranger)
    insist(typeof name === 'string' && !isBlank(name), '旧成绩缺少队员姓名，不能按 ID 猜测原人')
    insist(typeof rawInput === 'string', '旧成绩原始输入格式异常')
    // Without this, the map would silently keep just the later of two scores for one athlete.
    insist(!originals.has(id), '同一队员在旧草稿中重复，须人工核对')
    insist(typeof at === 'number' && isPlausible(at), '旧成绩记录时间与日期不符、已过期或在未来')
    originals.set(id, { name, rawInput })
  }
  return originals
}

function isSameRoster(ids: readonly unknown[], memberIds: readonly string[]): boolean {
  // Equal sizes rule out duplicates on both sides, and then inclusion one way is enough. For ids
  // a, a and members a, b the set sizes are 1 and 2, so the rosters differ. Order does not matter.
  const sizes = [new Set(ids).size, new Set(memberIds).size, memberIds.length]
  return sizes.every((size) => size === ids.length) && memberIds.every((id) => id !== '' && ids.includes(id))
}

function isBeingEdited({
  selectedMemberId,
  rawValue,
  fromStopwatch = false,
  editingIndex = -1,
}: Fields): boolean {
  // Index 0 means the first entry is being edited; only -1, or a missing field, means none is.
  return isSet(selectedMemberId) || isSet(rawValue) || fromStopwatch !== false || editingIndex !== -1
}

/**
 * Missing fields are fine here; callers check for themselves the ones they need.
 */
function holdsOnly(value: unknown, allowed: readonly string[]): value is Fields {
  return isMap(value) && Object.keys(value).every((name) => allowed.includes(name))
}

function insist(holds: unknown, otherwise: string): asserts holds {
  if (!holds) throw new Error(otherwise)
}
