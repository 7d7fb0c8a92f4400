/*
 * Defines the failures of the attendance queue and sorts whatever a request threw into one of
 * them. kindOfFailure reads the code, API kind, HTTP status and message of the error and walks
 * RULES from the top. The resulting kind picks the message for the teacher and, through isFinal,
 * decides whether the stored submission is deleted or kept for a retry.
 */
import { fieldsOf, textOf } from '../../../../kit/plain-data.ts'
import { isApiError } from '../../../api/errors.ts'

/**
 * The keys are the source of FailureKind, so a new kind starts here. Texts that promise the
 * submission is saved on the phone belong to kinds outside FINAL_KINDS; moving such a kind into
 * that list would make its text untrue.
 */
const MESSAGES = {
  invalid_input: '提交内容不完整，请重新选择日期、时段、学生和状态。',
  invalid_status: '考勤状态不合法，未提交。请重新选择“准时 / 迟到 / 请假 / 没到”。',
  foreign_student: '所选学生不属于当前学校，未提交。请返回队伍页刷新名单后再试。',
  window: '补记日期必须在最近 30 天内且不能晚于今天，未提交。请改选日期。',
  bad_request: '服务器未接受这次提交（内容有误），未入账。请核对日期、时段和状态后重试。',
  readonly: '当前账号没有提交考勤的权限（只读助教不能提交），未入账。',
  session_expired:
    '登录已过期，这次提交已安全保存在本机（提交编号不变）。重新登录同一账号和学校后点“重试”，不会重复入账。',
  offline:
    '网络未连接，这次是否已入账尚未确认。提交已保存在本机，联网后点“重试”会使用同一提交编号，不会重复入账。',
  timeout:
    '网络超时，这次是否已入账尚未确认。提交已保存在本机，稍后点“重试”会使用同一提交编号，不会重复入账。',
  server: '服务器暂时繁忙，这次是否已入账尚未确认。提交已保存在本机，稍后点“重试”不会重复入账。',
  conflict: '同一提交编号对应的内容与服务器记录不一致，请重新读取核对后再提交。',
  stale: '原签到记录已变化，本次未保存。原选择已保留，请重新读取核对后再提交。',
  not_upgraded: '服务端尚未升级到“按上午/下午提交考勤”，未提交，也不会改走旧接口。请稍后再试或联系管理员。',
  scope_changed: '账号或学校已变化，这次提交仍保存在原账号原学校名下，请切回原账号核对。',
  receipt_incomplete: '服务器回执不完整，是否入账尚未确认。提交已保存在本机，请点“重试”核对。',
  previous_unconfirmed: '上一次提交结果还没有确认，暂时不能提交新的修改。请先联网点“重试”确认上一次结果。',
  storage_failed: '本机暂时无法保存这次提交，因此没有发送到服务器。请重试；原选择已保留。',
  no_session: '请先登录教师账号并选择学校。',
  unknown: '提交结果未能确认，提交已保存在本机，请稍后点“重试”，不会重复入账。',
}

export type FailureKind = keyof typeof MESSAGES

interface Circumstances {
  detail?: string
  retained?: boolean
  operationId?: string | undefined
}

/** Every failure of the queue. Its message is shown as it stands. */
export class AttendanceError extends Error {
  readonly isAttendanceError = true
  readonly kind: FailureKind
  /** The submission is still on the phone, and can be sent again. */
  readonly retained: boolean
  readonly operationId: string | undefined
  /** How many older submissions for the same marks were confirmed on the way. */
  settledEarlier = 0

  /**
   * Without circumstances the error counts as not retained, which suits input that was refused
   * before it was stored. A detail is appended in brackets: invalid_input with 日期无效 ends in
   * （日期无效）.
   */
  constructor(kind: FailureKind, { detail, retained = false, operationId }: Circumstances = {}) {
    super(detail ? `${MESSAGES[kind]}（${detail}）` : MESSAGES[kind])
    this.kind = kind
    this.retained = retained
    this.operationId = operationId
  }
}

/**
 * Delivery returns its failures instead of throwing them, so callers use this check to tell a
 * confirmation from an error.
 */
export const isAttendanceError = (value: unknown): value is AttendanceError =>
  value instanceof AttendanceError

/**
 * A kind listed here makes delivery remove the operation from the file. Kinds that leave open
 * whether the cloud has booked the marks must stay out, or the id needed for a harmless repeat
 * would be lost.
 */
const FINAL_KINDS: readonly FailureKind[] = [
  'invalid_status',
  'foreign_student',
  'window',
  'bad_request',
  'readonly',
  'conflict',
  'stale',
  'not_upgraded',
]

/** The cloud has refused: sending the same again could never succeed. */
export const isFinal = (kind: FailureKind): boolean => FINAL_KINDS.includes(kind)

/**
 * The signs are alternatives: one that fits is enough, and a missing one does not count against
 * the rule. Order therefore matters. A 409 with code ATTENDANCE_STALE is stale, while a bare 409
 * falls through to conflict; a 422 whose message names 补签日期 is a window failure before the general
 * bad_request rule is reached.
 */
interface Rule {
  kind: FailureKind
  code?: string
  apiKinds?: readonly string[]
  status?: (status: number) => boolean
  words?: RegExp
}

const oneOf =
  (...statuses: number[]) =>
  (status: number) =>
    statuses.includes(status)

/** The first rule with any sign that fits decides. */
const RULES: readonly Rule[] = [
  { kind: 'stale', code: 'ATTENDANCE_STALE', words: /原签到记录已变化/ },
  {
    kind: 'conflict',
    code: 'OPERATION_CONFLICT',
    apiKinds: ['conflict'],
    status: oneOf(409),
    words: /同一提交编号内容不同/,
  },
  { kind: 'scope_changed', apiKinds: ['context_changed'], words: /登录或学校已变化/ },
  { kind: 'session_expired', apiKinds: ['session_expired', 'offline_session'], status: oneOf(401) },
  { kind: 'readonly', apiKinds: ['forbidden'], status: oneOf(403), words: /只读账号/ },
  // It comes as "gone", which would otherwise be taken for a cloud that is too old.
  { kind: 'foreign_student', code: 'ATHLETE_REMOVED' },
  { kind: 'not_upgraded', apiKinds: ['not_found', 'gone'], status: oneOf(404) },
  { kind: 'timeout', apiKinds: ['timeout'] },
  { kind: 'offline', apiKinds: ['network'] },
  { kind: 'server', apiKinds: ['server', 'rate_limited'], status: (status) => status >= 500 },
  { kind: 'invalid_status', words: /第 \d+ 条 status 无效|只能是 on_time/ },
  { kind: 'foreign_student', words: /不属于本校/ },
  { kind: 'window', words: /补签日期|超出可补范围|晚于今天/ },
  { kind: 'bad_request', apiKinds: ['bad_request'], status: oneOf(400, 422) },
  {
    kind: 'session_expired',
    words:
      /请先登录|登录已过期|登录已失效|登录态失效|账号已注销|登录凭证|重新登录|重新关联|请先关联教师账号|请联网核对身份/,
  },
  { kind: 'timeout', words: /timeout|timed out|超时|ETIMEDOUT/i },
  { kind: 'offline', words: /request:fail|network|Failed to fetch|网络|连接失败|abort|ERR_|ECONN|offline/i },
  {
    kind: 'bad_request',
    words: /session 必须是|session 无效|item\.session|提交编号|items 必须是|缺少 athleteId/,
  },
]

/** What a failed request means for its submission. */
export function kindOfFailure(error: unknown): FailureKind {
  const told = fieldsOf(error)
  const message = textOf(told['message']) || textOf(told['errMsg'])
  // The first value that is neither missing nor zero wins, and the message is the last resort:
  // "请求失败 (503)" yields 503, hence server. Text that is no number becomes NaN, which fits no
  // status rule.
  const status = Number(
    told['status'] ||
      told['statusCode'] ||
      told['httpStatus'] ||
      /请求失败 \((\d{3})\)/.exec(message)?.[1] ||
      0,
  )
  const apiKind = isApiError(error) ? error.kind : ''
  const fits = (rule: Rule) =>
    rule.code === textOf(told['code']) ||
    rule.apiKinds?.includes(apiKind) ||
    rule.status?.(status) ||
    rule.words?.test(message)
  // An error without a known sign becomes unknown, which is not final, so the submission stays on
  // the phone.
  return RULES.find(fits)?.kind ?? 'unknown'
}
