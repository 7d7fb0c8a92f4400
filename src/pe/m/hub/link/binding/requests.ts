/*
 * Sends one request over the app's bridge and lets a reply through only when its success, account
 * and format hold. Failures of the exchange itself are sorted out first, then the content is
 * checked. The caller's `revision` object links several requests: the first accepted reply fills
 * it, and later ones must match.
 */
import { isCount } from '../../../../../kit/plain-data.ts'
import { HubError } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import type { Payload } from '../../records.ts'
import type { AccountRevision, StorageBindingReply } from '../services.ts'

const REPLY_MS = 8000

export const HEX_64 = /^[0-9a-f]{64}$/

export type StorageMethod = 'hubStorageBindingRead' | 'hubStorageBindingCommit'

type Deps = Pick<HubServices, 'bridge' | 'scope'>

export function bindingError(message: string, code?: string): HubError {
  return new HubError(message, { storageBindingUnavailable: true, ...(code && { code }) })
}

/** Asks the app for, or hands it, the protected record of a pairing; every reply must be of one and the same account. */
export async function askProtectedStorage(
  hub: Deps,
  method: StorageMethod,
  params: Payload,
  scope: string,
  revision: AccountRevision,
): Promise<StorageBindingReply> {
  const reply = await exchange(hub, method, params)
  if (reply['ok'] !== true || !('binding' in reply)) {
    // The first non-empty name wins: an empty code with errorCode 'X' gives 'X', and neither gives
    // the fallback.
    const code = [reply['code'], reply['errorCode'], 'HUB_STORAGE_UNAVAILABLE'].find((name) => name)
    throw bindingError('原电脑资料来源无法安全读取或保存，请升级或重新核对；原件仍保留', String(code))
  }
  const { accountRevision, selectionRevision, selectedTokenDigest } = reply
  // The stored scope is read after the wait, so a switch made meanwhile is noticed. With no
  // revision noted, a reply of 4 is compared with itself; once 4 is noted, a reply of 5 fails.
  const sameAccount =
    reply['ownerScope'] === scope &&
    hub.scope.stored() === scope &&
    isCount(accountRevision) &&
    (revision.accountRevision ?? accountRevision) === accountRevision
  if (!sameAccount) throw bindingError('原生账号或学校在资料核对期间变化，原件仍保留')
  // Null is accepted as an answer, but a left-out digest becomes the text 'undefined' and fails,
  // as do upper-case digits.
  const digestFits = selectedTokenDigest === null || HEX_64.test(String(selectedTokenDigest))
  if (!isCount(selectionRevision) || !digestFits) {
    throw bindingError('原生资料选源格式无法核验，请升级后重新核对')
  }
  // Written after the last check, so a refused reply leaves the caller's revision as it was.
  revision.accountRevision = accountRevision
  return reply as unknown as StorageBindingReply
}

async function exchange(hub: Deps, method: string, params: Payload): Promise<Payload> {
  const reply = await hub.bridge.ask({ method, params, waitMs: REPLY_MS })
  // An object is the app's reply; the failures of the exchange come as strings.
  if (typeof reply === 'object') return reply
  if (reply === 'no bridge')
    throw bindingError('当前 APP 不支持受保护的资料来源，请升级后重新连接；原件仍保留')
  if (reply === 'timeout') throw bindingError('原电脑资料来源读取超时，请稍后重试；原件仍保留')
  throw bindingError('原电脑资料来源接口不可用，请升级 APP；原件仍保留')
}
