import { signal } from '@preact/signals'
import { type AccountIdentity, signedInAccount } from '../../../../kit/account/snapshot.ts'
import type { Env } from '../../../../kit/env/env.ts'
import { createAccount, isSameAccount, STATE_EVENT } from './account.ts'
import { createOnward } from './onward.ts'
import { createPasswordAuth } from './password/auth.ts'
import { createRename } from './rename.ts'
import { createSwitchCheck } from './switch-check.ts'

export type AccountPage = ReturnType<typeof createAccountPage>

/** `devicePanel` is there when the app lets pages approve computers. */
export function createAccountPage(env: Env, devicePanel: { open(): void } | undefined) {
  const { page } = env
  const onward = createOnward(env)
  const account = createAccount(env, onward)
  const rename = createRename(account)
  const switchCheck = createSwitchCheck(env.local, account)
  const password = createPasswordAuth(env, account)
  const firstStartHint = signal('')
  let renameWanted = page.address().hash === '#rename'
  let shown: AccountIdentity | null = null

  function followHint(): void {
    firstStartHint.value = env.bridge('peAccount') ? onward.firstStartHint() : ''
  }

  /** What was begun for one teacher is not left open for the next. */
  function followAccount(): void {
    const now = signedInAccount(account.snapshot.value)
    if (!isSameAccount(now, shown)) {
      rename.open.value = false
      rename.hint.value = undefined
      switchCheck.asked.value = undefined
    }
    shown = now
    if (!now || !renameWanted) return
    renameWanted = false
    rename.begin()
  }

  return {
    gated: onward.gated,
    firstStartHint,
    account,
    rename,
    switchCheck,
    password,
    openDevices:
      devicePanel?.open ?? (env.app()?.platform() === 'android' ? () => account.ask('devices') : undefined),
    start(): void {
      page.listen(STATE_EVENT, followAccount)
      page.on('online', followHint)
      page.on('offline', followHint)
      followHint()
      // In this order: leaving the page ends the request that is out, and only then sends its cancel.
      account.start()
      password.start()
    },
  }
}
