/*
 * Gathers the account, hub, backup and stored figures into one summary for the signed-in teacher.
 * The account status is read before and after the other questions, and figures are given only when
 * both readings name the same owner. A side question that fails becomes an empty answer and leaves
 * just its own part null, whereas a failing status call fails the whole read.
 */
import { isSignedInPhase } from '../../kit/account/phases.ts'
import type { KeyStore } from '../../kit/env/env.ts'
import { type Fields, fieldsOf } from '../../kit/plain-data.ts'
import type { HostObjects } from './host-window.ts'

/** The teacher's workbench at a glance. Null is unknown, never none. Without a steady teacher: `teacher` alone. */
export interface WorkbenchSummary {
  teacher: Fields
  local?: { classes: number | null; students: number | null; pending: number | null }
  connection?: { enabled: boolean } | null
  backup?: { lastBackupAt: number; count: number } | null
}

export async function readSummary(host: HostObjects | undefined, local: KeyStore): Promise<WorkbenchSummary> {
  if (!host) return { teacher: { phase: 'unavailable' } }
  const { peTeacherAccount: account, peHub: hub, peNativeBackup: backups } = host
  const before = fieldsOf(await account.status())
  const owner = signedInOwner(before)
  if (!owner) return { teacher: before }

  const [hubState, restores, school] = await Promise.all([
    answerOf(() => hub?.state()),
    answerOf(() => backups?.listRestores()),
    answerOf(() => account.school?.()),
  ])
  const enabled = hubState['ok'] === true ? hubState['enabled'] : undefined
  // The inbox waits for the hub's state, as it is asked only when the hub is enabled. Otherwise
  // the empty answer makes `pending` null.
  const inbox = enabled === true ? await answerOf(() => hub?.inbox()) : {}

  const teacher = fieldsOf(await account.status())
  if (!isSameOwner(owner, signedInOwner(teacher))) return { teacher }
  return {
    teacher: { ...teacher, schoolName: isSameOwner(owner, school) ? schoolNameOf(school) : null },
    local: {
      classes: storedCount(local, 'mingtai.classes.v1'),
      students: storedCount(local, 'mingtai.students.v1'),
      pending: totalOf(inbox),
    },
    connection: typeof enabled === 'boolean' ? { enabled } : null,
    backup: backupOf(restores),
  }
}

/**
 * Takes a function, not a promise, so that a synchronous throw also ends as an empty answer.
 */
async function answerOf(ask: () => unknown): Promise<Fields> {
  try {
    return fieldsOf(await ask())
  } catch {
    return {}
  }
}

/**
 * A signed-in phase without an account id counts as no owner.
 */
function signedInOwner({ phase, account }: Fields): Fields | undefined {
  const owner = fieldsOf(account)
  return isSignedInPhase(phase) && owner['accountId'] ? owner : undefined
}

/**
 * Both ids must match: the same account in another workspace is another owner.
 */
function isSameOwner(one: Fields, other: Fields | undefined): boolean {
  return one['accountId'] === other?.['accountId'] && one['workspaceId'] === other?.['workspaceId']
}

function schoolNameOf({ state, schoolName }: Fields): string | null {
  // The length is measured before trimming. A name of blanks alone ends as null.
  const usable = state === 'ready' && typeof schoolName === 'string' && schoolName.length <= 128
  return (usable && schoolName.trim()) || null
}

/**
 * Zero is a real total; -1, 1.5 or an answer that is not `ok` gives null.
 */
function totalOf({ ok, total }: Fields): number | null {
  return ok === true && Number.isSafeInteger(total) && Number(total) >= 0 ? Number(total) : null
}

function backupOf({ ok, value }: Fields): NonNullable<WorkbenchSummary['backup']> | null {
  if (ok !== true || !Array.isArray(value)) return null
  const times = value
    .map((backup) => fieldsOf(backup)['committedAt'])
    .map((time) => (typeof time === 'number' ? time : Date.parse(String(time))))
  // An unreadable time is left out of the maximum, but its backup still counts. An empty list
  // gives 0 for both, which differs from null, the unknown.
  return { lastBackupAt: Math.max(0, ...times.filter(Number.isFinite)), count: value.length }
}

/**
 * A key that was never stored counts as an empty list, so 0. Broken JSON or a value such as `{}`
 * gives null.
 */
function storedCount(local: KeyStore, key: string): number | null {
  try {
    const list: unknown = JSON.parse(local.get(key) ?? '[]')
    return Array.isArray(list) ? list.length : null
  } catch {
    return null
  }
}
