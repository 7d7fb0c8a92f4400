/*
 * Builds the set of calls with which an operator reads and changes the cloud's data. They share
 * one kept key and go through `ask`, which checks the right to ask, sends the key and turns the
 * reply into a result. A login sends its key on trial and keeps it only after success; the other
 * calls send the kept key. What comes in from callers or the cloud is taken as unknown and brought
 * into shape by the helpers at the end.
 */
import { CLOUD_API } from '../../kit/cloud-api.ts'
import { clamp } from '../../kit/numbers.ts'
import { type Fields, fieldsOf, listOf, textOf } from '../../kit/plain-data.ts'
import { FEEDBACK_TYPES, feedbackTypeLabel, fmtTime, maskPhone, statusMeta } from './labels.ts'
import { createOperatorKey, KEY_STORAGE } from './operator-key.ts'
import {
  ADMIN_NOT_READY_MSG,
  type AdminFailure,
  type AdminRequest,
  type AdminResult,
  type AdminWorld,
  failure,
  NETWORK_MSG,
  request,
  stale,
  WRONG_KEY_MSG,
} from './requests.ts'

export type AdminDash = ReturnType<typeof createAdminDash>

export function createAdminDash(world: AdminWorld) {
  const key = createOperatorKey(world.session)
  const ask = (wish: AdminRequest) => request(world, key, wish)
  // Raised by each login that has a key and by each logout, so a trial can tell that it has been
  // overtaken. The key's epoch cannot serve here, as it does not change until a key is kept or
  // cleared.
  let attempt = 0

  // Shapes the body of a success only; a failure passes through as it came, with its code and any
  // epoch.
  async function read<Data>(path: string, shape: (body: Fields) => Data): Promise<AdminResult<Data>> {
    const result = await ask({ method: 'GET', path })
    return result.ok ? { ...result, data: shape(result.data) } : result
  }

  const poolAction = (name: string) => (id: unknown) =>
    ask({ method: 'POST', path: `/api/standards/admin/${name}`, body: { entry_id: textOf(id) } })

  return {
    API_BASE: CLOUD_API,
    KEY_STORAGE,
    ADMIN_NOT_READY_MSG,
    NETWORK_MSG,
    WRONG_KEY_MSG,
    FEEDBACK_TYPES,

    /** Tries the key with the lightest read there is, and keeps it only when the cloud takes it. */
    async login(typed: unknown): Promise<{ ok: true } | AdminFailure> {
      const secret = textOf(typed).trim()
      if (!secret) return failure('empty', '请输入管理员密钥')
      const own = ++attempt
      // Counts as current until the next attempt or logout: if attempt 3 is waiting and a logout
      // makes the counter 4, its answer is dropped.
      const trial = { key: secret, current: () => attempt === own }
      const result = await ask({ method: 'GET', path: '/api/feedback?limit=1', trial })
      // Checked again after the await, so that an overtaken login neither stores its key nor
      // reports an old refusal.
      if (!trial.current()) return stale()
      if (!result.ok) return result
      key.keep(secret)
      return { ok: true }
    },
    logout(): void {
      attempt += 1
      key.clear()
    },
    getAdminKey: key.get,
    isLoggedIn: () => key.get() !== '',
    /** Clears the key when this refusal is its own: a late one for an earlier key changes nothing. */
    invalidateIfCurrent(result: { code?: string; sessionEpoch?: number } | undefined): boolean {
      const refused = result?.code === 'unauthorized' && result.sessionEpoch === key.epoch()
      if (refused) key.clear()
      return refused
    },

    fetchUsers(limit?: unknown, offset?: unknown) {
      // A limit that is missing, zero or no number becomes 20, and an offset below 0 becomes 0.
      const query = `limit=${numberOf(limit) || 20}&offset=${Math.max(0, numberOf(offset))}`
      return read(`/api/admin/dashboard/users?${query}`, ({ data }) => normalizeUsers(data))
    },
    fetchFeedback: (filter?: { limit?: unknown; is_read?: unknown }) =>
      read(`/api/feedback?${feedbackQuery(fieldsOf(filter))}`, ({ items, total }) => ({
        items: listOf(items),
        total: numberOf(total),
      })),
    async markFeedbackRead(id: unknown): Promise<AdminResult> {
      const result = await ask({ method: 'PUT', path: `/api/feedback/${inPath(id)}/read` })
      if (!result.ok || isReadReceipt(result.data, id)) return result
      // Keeps the reply's status and data, but turns `ok` to false and adds the code and message.
      return { ...result, ...failure('invalid_receipt', '服务器未确认已读，请刷新后重试') }
    },
    fetchStandardsPool: () =>
      read('/api/standards/admin/pool', ({ total, groups }) => ({
        total: numberOf(total),
        groups: listOf(groups),
      })),
    fetchStandardDetail: (id: unknown) => ask({ method: 'GET', path: `/api/standards/${inPath(id)}` }),
    promoteStandard: poolAction('promote'),
    revokeStandard: poolAction('revoke'),
    clearSuspect: poolAction('clear-suspect'),

    maskPhone,
    fmtTime,
    normalizeUsers,
    feedbackTypeLabel,
    statusMeta,
  }
}

/**
 * Goes through text, so 12 and '12' give the same; what is no number gives 0, which callers use as
 * "not given".
 */
const numberOf = (value: unknown) => Number(textOf(value)) || 0

/**
 * Escapes the id so that it stays one path segment: 'a/b' becomes 'a%2Fb'.
 */
const inPath = (id: unknown) => encodeURIComponent(textOf(id))

function normalizeUsers(overview: unknown) {
  const { summary, users } = fieldsOf(overview)
  return { summary: { total_users: numberOf(fieldsOf(summary)['total_users']) }, users: listOf(users) }
}

function feedbackQuery({ limit, is_read: isRead }: Fields): string {
  // The fallback comes before the bounds: 0 or 'many' gives 50, -5 gives 1 and 1000 gives 500.
  const most = `limit=${clamp(numberOf(limit) || 50, 1, 500)}`
  // Compared strictly, so 2 or true is left out of the query instead of being sent on.
  return [0, 1, '0', '1'].some((known) => known === isRead) ? `${most}&is_read=${isRead}` : most
}

function isReadReceipt({ success, id, is_read: isRead }: Fields, asked: unknown): boolean {
  // The receipt's id must be a whole number, while the asked one may be text: '7' matches 7.
  return success === true && Number.isSafeInteger(id) && id === Number(asked) && isRead === 1
}
