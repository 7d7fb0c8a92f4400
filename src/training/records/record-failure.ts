/*
 * Sorts a failed submission into one of eight kinds and words it for the teacher.
 * `describeRecordFailure` reads the classified error and its body, `kindOf` picks the kind, and
 * the kind picks the text from `TEXTS`. `isRejectedBeforeCommit` stands apart: it goes by the
 * status and the classifier's kind, and lets the outbox skip or drop what was refused.
 */
import { fieldsOf, listOf } from '../../kit/plain-data.ts'
import {
  type ErrorInfo,
  errorInfo,
  isNetworkUncertain,
  isPermissionError,
  isSessionError,
} from '../api/error-classifier.ts'

export interface RecordFailure {
  kind: 'session' | 'permission' | 'removed' | 'foreign' | 'conflict' | 'network' | 'invalid' | 'other'
  /** For the teacher; each one says that the input was kept. */
  message: string
  /** The removed athletes and those of another school. */
  athleteIds: string[]
  removedIds: string[]
  /** False when the batch may have been booked. */
  batchRolledBack: boolean
}

const FINAL_STATUSES = [400, 403, 404, 409, 410, 422]

const TEXTS: Record<RecordFailure['kind'], (told: string) => string> = {
  session: () => '登录已过期或账号/学校已变化，成绩没有提交。请重新登录后回到本页，输入已保留，再点保存。',
  // Read-only assistants get a text of their own. A message that starts with 请求失败 tells the
  // teacher nothing more, so it is left out of the brackets.
  permission: (told) =>
    told.includes('只读')
      ? '你是只读助教，不能登记成绩；输入已保留，请联系学校管理员。'
      : `当前账号没有登记成绩的权限，成绩没有提交${told.startsWith('请求失败') ? '' : `（${told}）`}；输入已保留。`,
  removed: () => '本批含已被云端删除的学员，整批未入账。请核对名单、移除这些学员的成绩后再保存；输入已保留。',
  foreign: () =>
    '本批含不在当前学校名单里的学员（已被删除、已转校或名单没刷新），整批未入账。请刷新名单核对；输入已保留。',
  conflict: () =>
    '云端这条成绩已被别的设备改成其他内容，本批整体退回未入账。请到成绩历史核对后再保存；输入已保留。',
  network: () =>
    '网络不稳，无法确认云端是否已收到。输入已保留；直接再点保存是安全的（沿用同一提交编号，不会重复入账）。',
  invalid: (told) => `${told}；输入已保留，改正后可重新保存。`,
  other: (told) => `${told}；输入已保留。`,
}

/** Whether the cloud has certainly booked nothing of it. */
export function isRejectedBeforeCommit(error: unknown): boolean {
  // A failure without a status counts as 0, which is not in the list, so it is never taken for a
  // refusal.
  const { status = 0, kind } = errorInfo(error)
  return FINAL_STATUSES.includes(status) && kind !== 'context_changed'
}

export function describeRecordFailure(error: unknown): RecordFailure {
  const info = errorInfo(error)
  const body = fieldsOf(info.body)
  const removedIds = textsIn(body['removedIds'])
  // One id can also stand in the message alone: 学生 a7 不属于本校 gives `a7`. Without a match this is
  // undefined, which `textsIn` drops.
  const named = /学生\s+(\S+)\s+不属于本校/.exec(info.message)?.[1]
  const foreignIds = textsIn([...listOf(body['foreignIds']), named])
  const kind = kindOf(info, removedIds, foreignIds)
  return {
    kind,
    message: TEXTS[kind](info.message),
    athleteIds: [...new Set([...removedIds, ...foreignIds])],
    removedIds,
    batchRolledBack: kind !== 'network',
  }
}

/**
 * The first match wins, so the order matters. With both removed and foreign ids the kind is
 * `removed`, though `athleteIds` names both groups. The wording test comes last, so that an
 * uncertain network failure is not shown as invalid input because of a word in its message.
 */
function kindOf(info: ErrorInfo, removedIds: string[], foreignIds: string[]): RecordFailure['kind'] {
  const { code, message } = info
  if (isSessionError(info)) return 'session'
  if (isPermissionError(info)) return 'permission'
  if (code === 'ATHLETE_REMOVED' || removedIds.length > 0) return 'removed'
  if (code === 'ATHLETE_NOT_IN_SCHOOL' || foreignIds.length > 0) return 'foreign'
  if (code === 'RECORD_CONFLICT' || message.includes('云端这条成绩已是其他内容')) return 'conflict'
  if (isNetworkUncertain(info)) return 'network'
  return /日期|毫秒|成绩数值|越界|格式|缺少|必须|不是有效/.test(message) ? 'invalid' : 'other'
}

function textsIn(list: unknown): string[] {
  return listOf(list).filter((entry) => typeof entry === 'string')
}
