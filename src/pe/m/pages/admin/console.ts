import { signal } from '@preact/signals'
import type { AdminDash } from '../../../admin/create-admin-dash.ts'
import type { AdminResult } from '../../../admin/requests.ts'

export type Console = ReturnType<typeof createConsole>

/** The operator's key and what becomes of it. `notify` says something that must not be missed. */
export function createConsole(dash: AdminDash, notify: (text: string) => void) {
  const loggedIn = signal(dash.isLoggedIn())
  const checking = signal(false)
  const refusal = signal('')

  function showLogin(): void {
    refusal.value = ''
    loggedIn.value = false
  }

  return {
    dash,
    notify,
    loggedIn,
    checking,
    refusal,
    async login(key: string): Promise<void> {
      if (checking.value) return
      checking.value = true
      const result = await dash.login(key)
      checking.value = false
      loggedIn.value = result.ok
      refusal.value = result.ok ? '' : result.message || '登录失败，请重试'
    },
    logout(): void {
      dash.logout()
      notify('已退出（密钥已清除）')
      showLogin()
    },
    /** True for an answer that concerns the key, and is dealt with: its caller shows nothing of it. */
    authFail(result: AdminResult<unknown>): boolean {
      if (result.ok) return false
      if (dash.invalidateIfCurrent(result)) {
        notify('管理员密钥已失效，请重新登录')
        showLogin()
      }
      return ['stale_session', 'unauthorized', 'owner_required'].includes(result.code)
    },
  }
}
