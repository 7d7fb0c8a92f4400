import { listOf, parseJson } from '../../../../../kit/plain-data.ts'

/** All that an old draft has to agree with. */
export interface LegacyCheckContext {
  userId: string
  schoolId: string
  teamId: string | null
  date: string
  eventKey: string
  /** The roster as the cloud has just given it. */
  memberIds: readonly string[]
  now: number
}

const PREFIX = 'pe-m-form-draft:team:'
/** A JSON list of texts, whose own brackets and colons end nothing; then the object's id. */
const SCOPE_AND_OBJECT = /^(\[(?:"(?:[^"\\]|\\.)*"|[^"[\]])*\]):(.*)$/s

/** Whether the key is that of a draft which the phone's team page keeps for this coach, school and team. */
export const isKeyOfTeam = (key: string, context: LegacyCheckContext): boolean =>
  after(scopedObject(key, context), `team:${context.teamId}`) !== undefined

/** Fails unless the draft was made for the team's roster in the cloud, and for nothing else. */
export function checkedKey(key: string, context: LegacyCheckContext): void {
  const { userId, schoolId, teamId, memberIds } = context
  const object = scopedObject(key, context)
  if (object === undefined) throw new Error('旧草稿没有当前教师账号和学校的明确归属')
  const afterTeam = teamId ? after(object, `team:${teamId}`) : undefined
  if (afterTeam === undefined) throw new Error('旧草稿队伍与当前队伍不一致')
  if (!afterTeam.startsWith(':cloud:'))
    throw new Error('旧草稿没有可核对的云端来源，原本机或电脑草稿须回原处核对')
  const afterOrigin = after(afterTeam, `:cloud:${encoded([userId, schoolId])}`)
  if (afterOrigin === undefined) throw new Error('旧云草稿的账号或学校归属不一致')
  const rest = afterOrigin.startsWith(':roster:')
    ? after(afterOrigin, `:roster:${encoded([...memberIds].sort())}`)
    : afterOrigin
  if (rest === undefined) throw new Error('旧草稿名单快照与当前队员不一致')
  if (rest) throw new Error('旧草稿含任务或未知范围，需回原页面核对')
}

function scopedObject(key: string, { userId, schoolId }: LegacyCheckContext): string | undefined {
  const [, scope = '', object] =
    (key.startsWith(PREFIX) && SCOPE_AND_OBJECT.exec(key.slice(PREFIX.length))) || []
  const [owner, destination, ...more] = listOf(parseJson(scope))
  if (typeof owner !== 'string' || typeof destination !== 'string' || !destination || more.length > 0) {
    return undefined
  }
  return JSON.stringify(parseJson(owner)) === JSON.stringify([userId, schoolId]) ? object : undefined
}

/** What follows whole leading parts; nothing when the text does not begin with them. */
function after(text: string | undefined, parts: string): string | undefined {
  return text === parts || text?.startsWith(`${parts}:`) ? text.slice(parts.length) : undefined
}

const encoded = (ids: readonly string[]) => encodeURIComponent(JSON.stringify(ids))
