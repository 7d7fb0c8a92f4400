import { signal } from '@preact/signals'
import type { HostAccount, HostObjects } from '../../../src/pe/workbench-host/host-window.ts'
import { defaultOwner, otherSchool } from '../../owners.ts'
import type { DeskState } from '../desk/desk.ts'
import type { WorkbenchStatus } from './workbench.ts'

/** Who was signed in when the computer was last asked. */
export const account = signal<WorkbenchStatus['account']>(undefined)

/** Whether that account is one of the cloud's operators. */
export const isOperator = signal(true)

const exitListeners = new Set<() => void>()

const deskState = async (): Promise<DeskState> => (await fetch('/desk/state')).json()

/** Pages that have subscribed hear of it when the account is another one since the last time, or none. */
export async function status(): Promise<WorkbenchStatus> {
  const now: WorkbenchStatus = await (await fetch('/workbench/status')).json()
  const before = account.peek()
  account.value = now.account
  const stays =
    before?.accountId === now.account?.accountId && before?.workspaceId === now.account?.workspaceId
  if (before && !stays) for (const listener of [...exitListeners]) listener()
  return now
}

/** What framed pages may ask about the teacher. */
export const accountAnswers: Omit<HostAccount, 'open'> = {
  status,
  async school() {
    const { accountId, workspaceId } = (await status()).account ?? {}
    const school = [defaultOwner, otherSchool].find((known) => known.workspaceId === workspaceId)
    return { state: school ? 'ready' : 'unknown', accountId, workspaceId, schoolName: school?.schoolName }
  },
  adminAccess: async () => (await status()).phase === 'signedIn' && isOperator.value,
  subscribeExit(listener) {
    exitListeners.add(listener)
    return () => void exitListeners.delete(listener)
  },
}

/** And about the computer, which makes no backups. */
export const computerAnswers: Omit<HostObjects, 'peTeacherAccount'> = {
  peHub: {
    state: async () => ({ ok: true, enabled: !(await deskState()).trouble.silent }),
    async inbox() {
      const { records } = await deskState()
      return { ok: true, total: records.filter(({ state }) => state !== 'committed').length }
    },
  },
  peNativeBackup: { listRestores: async () => ({ ok: true, value: [] }) },
}
