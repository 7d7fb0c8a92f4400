/*
 * Leads out of the application by two ways, to the account page or through a sign-out, and closes
 * the vault before either. Going to the account page first leaves time for late receipts and
 * limits the wait for the save; if that fails, the teacher is told and stays. Signing out clears
 * this side first and asks the host last.
 */
import { pause } from '../../../kit/time/pause.ts'
import type { LinkDeps } from './deps.ts'
import type { Recovery } from './recovery.ts'

/** The ways out of the application. Each saves and closes the vault first, or stays. */
export interface Exit {
  prepareTrainingExit(): Promise<boolean>
  openNativeAccount(): Promise<void>
  logoutFromHost(): Promise<boolean>
}

const SAVE_LIMIT_MS = 15_000
/**
 * Added to the limit above, an exit waits about 17 seconds at most, provided that the vault heeds
 * the signal.
 */
const LAST_RECEIPTS_MS = 2000
const ACCOUNT_PAGE = '/pe/m/account.html'

export function createExit(
  { env, vault, outbox, session, desktop, app, status }: LinkDeps,
  recovery: Recovery,
): Exit {
  async function prepareTrainingExit(): Promise<boolean> {
    // A receipt that finds the vault closed leaves its record waiting, though the cloud has it.
    await Promise.race([outbox.settled(), pause(env.clock, LAST_RECEIPTS_MS)])
    const giveUp = new AbortController()
    const stopTimer = env.clock.after(SAVE_LIMIT_MS, () => giveUp.abort())
    try {
      await vault.closeTrainingStorage({ signal: giveUp.signal })
      return true
    } catch {
      env.overlays.toast('本机计时尚未保存，请重新读取后再退出或切换账号')
      return false
    } finally {
      // Runs after success and failure alike, so no timer is left behind to abort a close that has
      // ended.
      stopTimer()
    }
  }

  return {
    prepareTrainingExit,
    async openNativeAccount() {
      const workbench = desktop.desktopTrainingHost()
      // The vault is not closed unless there is somewhere to go.
      if (!(app.available() || workbench) || !(await prepareTrainingExit())) return
      if (app.available()) env.page.open(ACCOUNT_PAGE, 'replace')
      else await workbench?.open()
    },
    async logoutFromHost() {
      status.beginSignOut()
      // After a finished sign-out there is no link left to watch, so a repeated call may go
      // through.
      const current = status.signedOut ? () => true : status.watch()
      try {
        await vault.closeTrainingStorage()
        // Something else took over during the close, so its session must not be cleared.
        if (!current()) return false
        session.clearAppSession()
      } catch {
        return false
      }
      status.signedOut = true
      recovery.stop()
      status.set({ phase: 'idle', reason: undefined })
      // This side is signed out by now. False from here means that the host has not confirmed it,
      // not that the session is still held.
      const reply = await app.ask('logout')
      return reply?.ok === true && reply.snapshot.phase === 'signedOut'
    },
  }
}
