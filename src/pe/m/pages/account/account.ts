/*
 * Holds the page's picture of the app's account and sends the requests that change it. A snapshot
 * that comes back goes through one function, which clears what belongs to another owner, rebuilds
 * the view, starts or stops polling, and tells the rest of the page. A failure changes the view at
 * most and leaves the last snapshot in place. The start must be called once, as it hooks up the
 * page events and asks for the first status. Password requests and signing out cancel whatever is
 * still out before they are sent.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import { accountErrorText } from '../../../../kit/account/codes.ts'
import { isLinkPhase } from '../../../../kit/account/phases.ts'
import {
  type AccountIdentity,
  type HostAccountSnapshot,
  signedInAccount,
} from '../../../../kit/account/snapshot.ts'
import type { Env, Stop } from '../../../../kit/env/env.ts'
import { dropCloudSessionUnless, dropScopeUnless, isSameOwner, keepFact, keptFact } from './kept.ts'
import type { Onward } from './onward.ts'
import { createAccountRequests, type Outcome, type RequestError } from './requests.ts'
import { type AccountView, CHECKING, INVALID, type KnownFacts, UNAVAILABLE, viewOf } from './view.ts'

export const STATE_EVENT = 'pe-account-state'
export const EXIT_EVENT = 'pe-account-exit'

/** The role, the action, and the action's own fields beside them. */
export type PasswordRequest = { role: AccountIdentity['role']; action: string } & Record<string, string>

export type PasswordReply = (
  snapshot: HostAccountSnapshot | null,
  error: RequestError | 'ACCOUNT_CHANGED' | '',
) => void

/** The app's account as this page knows it, and every way to change it. */
export interface Account {
  readonly view: ReadonlySignal<AccountView>
  /** The last one that was shown. */
  readonly snapshot: ReadonlySignal<HostAccountSnapshot | null>
  readonly signingOut: ReadonlySignal<boolean>
  start(): void
  ask(method: 'status' | 'startLink' | 'devices'): void
  /** Goes before whatever is out. The reply's snapshot is shown before `done` hears of it. */
  password(request: PasswordRequest, done: PasswordReply): void
  signOut(): void
  /** Shows the last snapshot again, with what the phone has learnt since. */
  refresh(): void
  /** Stands under the title until the next snapshot. */
  say(detail: string): void
  displayName(): string
  /** Shows the name that the cloud has saved. False when the phone will have forgotten it on the next page. */
  renamed(owner: AccountIdentity, name: string): boolean
}

const POLL_MS = 2500

/**
 * A teacher and a parent with the same owner count as two accounts here, because the role is
 * compared too.
 */
export function isSameAccount(one: AccountIdentity | null, other: AccountIdentity | null): boolean {
  return isSameOwner(one, other) && one?.role === other?.role
}

export function createAccount(env: Env, onward: Onward): Account {
  const { page } = env
  const requests = createAccountRequests(env)
  const view = signal(CHECKING)
  const snapshot = signal<HostAccountSnapshot | null>(null)
  const signingOut = signal(false)
  // Holds the name in memory beside its owner, so a fresh name shows even when the phone could not
  // store it.
  let named: { owner: AccountIdentity; name: string } | undefined
  let stopPoll: Stop | undefined

  function poll(wanted: boolean): void {
    // While a link waits, the replies to these polls ask for polling again. The ??= keeps the
    // running timer then, so timers do not pile up. A hidden page gets none.
    if (wanted && page.visible()) stopPoll ??= env.clock.every(POLL_MS, () => send('pollLink'))
    else {
      stopPoll?.()
      stopPoll = undefined
    }
  }

  function interrupt(): void {
    poll(false)
    requests.cancel()
  }

  function knownFacts(owner: AccountIdentity | null): KnownFacts | null {
    // Must come before the name is read, or the next owner would be shown under the last one's
    // name.
    if (!isSameOwner(owner, named?.owner)) named = undefined
    if (!owner) return null
    named ??= { owner, name: keptFact(env, 'displayName', owner) }
    return {
      displayName: named.name,
      schoolName: keptFact(env, 'schoolName', owner),
      phoneMask: keptFact(env, 'phoneMask', owner),
    }
  }

  function show(next: HostAccountSnapshot): void {
    const owner = signedInAccount(next)
    dropScopeUnless(env, owner)
    // While the app boots, a missing account does not yet mean signed out. In any other phase a
    // null owner drops the session.
    if (next.phase !== 'booting') dropCloudSessionUnless(env, owner)
    view.value = viewOf(next, knownFacts(owner))
    poll(isLinkPhase(next.phase))
    // Set before the event goes out, so a listener that reads the signal finds the same snapshot
    // that it was handed.
    snapshot.value = next
    page.emit(STATE_EVENT, next)
    onward.follow(next)
  }

  function showFailure(error: RequestError): void {
    // These two say nothing about the account, only that a request gave way or was not taken, so
    // the view stays as it is.
    if (error === 'CANCELLED' || error === 'BUSY') return
    if (error === 'INVALID_RESPONSE' || error === 'BRIDGE_UNAVAILABLE') {
      view.value = error === 'INVALID_RESPONSE' ? INVALID : UNAVAILABLE
      poll(false)
      return
    }
    const detail = error === 'TIMEOUT' ? '操作响应超时，请重新检查。' : accountErrorText(error)
    // Other errors keep the account on show and add a line with a retry. Polling is not stopped
    // here, so a link that waits survives a single timeout.
    view.value = { ...view.value, detail, retry: true }
  }

  function send(method: string): void {
    requests.send(method, undefined, (outcome: Outcome) => {
      // Cleared on success and on failure alike, or a failed logout would leave its button
      // disabled.
      if (method === 'logout') signingOut.value = false
      if ('snapshot' in outcome) show(outcome.snapshot)
      else showFailure(outcome.error)
    })
  }

  function refresh(): void {
    // Runs the whole path again, event and way on included. Before the first snapshot it does
    // nothing.
    if (snapshot.value) show(snapshot.value)
  }

  /** A request from before the page was put aside would keep this one from being sent. */
  function lookAgain(): void {
    interrupt()
    if (page.visible()) send('status')
  }

  return {
    view,
    snapshot,
    signingOut,
    refresh,
    ask: send,
    start() {
      page.on('visibilitychange', lookAgain)
      page.on('pagehide', interrupt)
      // A first load needs nothing here, as the start sends its own status request.
      page.on('pageshow', ({ restored }) => restored && lookAgain())
      page.listen(EXIT_EVENT, () => {
        dropScopeUnless(env, null)
        dropCloudSessionUnless(env, null)
      })
      send('status')
    },
    password(request, done) {
      // Both refusals come before the interrupt, so a request that cannot be sent leaves polling
      // and any open request alone.
      if (!requests.available()) return done(null, 'BRIDGE_UNAVAILABLE')
      if (signingOut.value) return done(null, 'BUSY')
      interrupt()
      // Taken before sending, because the snapshot may be another one by the time the reply comes.
      const asker = signedInAccount(snapshot.value)
      requests.send('password', request, (outcome) => {
        if ('error' in outcome) return done(null, outcome.error)
        // For a new name, the account now on show and the one in the reply must both be the asker.
        // Asked by a1 at s1 and answered for a1 at s2, it ends as ACCOUNT_CHANGED and nothing is
        // shown. A reply without an account counts as the asker's.
        const shown = [signedInAccount(snapshot.value), outcome.snapshot.account ?? asker]
        if (request.action === 'name' && !shown.every((account) => isSameAccount(account, asker))) {
          return done(null, 'ACCOUNT_CHANGED')
        }
        show(outcome.snapshot)
        done(outcome.snapshot, '')
      })
    },
    signOut() {
      if (signingOut.value) return
      // Listeners hear of the exit before the logout is sent, not once it is answered. The
      // interrupt then clears the way for it.
      page.emit(EXIT_EVENT)
      interrupt()
      signingOut.value = true
      send('logout')
    },
    say(detail) {
      view.value = { ...view.value, detail }
    },
    displayName: () => named?.name ?? '',
    renamed(owner, name) {
      // Set before the refresh, which reads the name from here and would otherwise show the old
      // one. If the owner is no longer the one on show, the refresh drops it again.
      named = { owner, name }
      refresh()
      return keepFact(env, 'displayName', owner, name)
    },
  }
}
