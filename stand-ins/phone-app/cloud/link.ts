/*
 * Signs the account in with a code that is confirmed elsewhere, one phase per `poll`. `start`
 * fetches a verifier and shows the code; later polls lead from `linking` over `exchanging` and
 * `persisting` to the sign-in. The phase is kept by `account`, the verifier and the opened session
 * here.
 */
import type { OpenedSession } from '../../cloud/accounts/sessions.ts'
import type { Account } from '../account.ts'
import { Refusal } from '../refusal.ts'
import type { CloudClient } from './client.ts'

/** Sign-in by a code that is confirmed elsewhere. */
export interface LinkSignIn {
  start(): Promise<void>
  /** Once the code is confirmed, every ask brings the link one phase further. */
  poll(): Promise<void>
}

export function createLinkSignIn(cloud: CloudClient, account: Account): LinkSignIn {
  let verifier = ''
  let opened: OpenedSession | undefined

  // Returns the change instead of making it, so that `poll` can drop it when the phase has moved
  // on during the request.
  async function nextStep(): Promise<() => void> {
    if (account.phase() === 'exchanging') {
      opened = await cloud.post<OpenedSession>('/app-link/exchange', { verifier })
      return () => account.advanceLink('persisting')
    }
    const { status } = await cloud.post<{ status: string }>('/app-link/status', { verifier })
    if (status === 'approved') return () => account.advanceLink('exchanging')
    return status === 'pending'
      ? () => account.advanceLink('linking')
      : () => account.signOut('LINK_NOT_AVAILABLE')
  }

  // A lost connection leaves the result open and is only reported; any other refusal ends the
  // link.
  const afterFailure = ({ code }: Refusal) =>
    code === 'NETWORK_UNAVAILABLE'
      ? () => account.report('LINK_RESULT_UNKNOWN')
      : () => account.signOut('LINK_EXCHANGE_FAILED')

  return {
    async start() {
      if (account.identity()) throw new Refusal('LINK_NOT_AVAILABLE')
      const link = await cloud
        .post<{ verifier: string; code: string; expiresAt: number }>('/app-link/start', { role: 'teacher' })
        .catch((error: Refusal) => {
          throw error.code === 'NETWORK_UNAVAILABLE' ? error : new Refusal('LINK_START_FAILED')
        })
      verifier = link.verifier
      // Someone may have signed in during the request; the code must not replace that.
      if (!account.identity()) account.showLink({ code: link.code, expiresAt: link.expiresAt })
    },
    async poll() {
      const phase = account.phase()
      if (phase === 'persisting' && opened) return account.signIn(opened)
      if (phase !== 'linking' && phase !== 'exchanging') return
      const step = await nextStep().catch(afterFailure)
      // The link may have been given up while the cloud was asked.
      if (account.phase() === phase) step()
    },
  }
}
