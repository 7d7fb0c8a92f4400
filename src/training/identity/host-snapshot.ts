import { fieldsOf, isMap, textOf } from '../../kit/plain-data.ts'

export interface HostAccount {
  role: string
  accountId: string
  /** The school. */
  workspaceId: string
  /** Not a number where the host names no time. */
  expiresAt: number
}

/** What the phone app or the desktop workbench says of its account. */
export interface HostSnapshot {
  phase: string
  persistence: string
  /** Changes with the account; missing where the host gives no whole number. */
  revision: number | undefined
  errorCode: string
  account: HostAccount | undefined
}

export function readHostSnapshot(told: unknown): HostSnapshot {
  const { phase, persistence, revision, errorCode, account } = fieldsOf(told)
  return {
    phase: textOf(phase),
    persistence: textOf(persistence),
    revision: Number.isSafeInteger(revision) ? Number(revision) : undefined,
    errorCode: textOf(errorCode),
    account: isMap(account) ? readAccount(account) : undefined,
  }
}

/** Equal for two answers of the same sign-in; nothing when nobody is signed in. */
export function hostIdentityText({ phase, revision, account }: HostSnapshot): string | undefined {
  if ((phase !== 'signedIn' && phase !== 'offline') || !account || revision === undefined) return undefined
  return JSON.stringify([revision, account.role, account.accountId, account.workspaceId])
}

function readAccount(account: unknown): HostAccount {
  const { role, accountId, workspaceId, expiresAt } = fieldsOf(account)
  return {
    role: textOf(role),
    accountId: textOf(accountId),
    workspaceId: textOf(workspaceId),
    expiresAt: Number.isFinite(expiresAt) ? Number(expiresAt) : Number.NaN,
  }
}
