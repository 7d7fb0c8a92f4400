import type { AccountIdentity, PairOperation } from '../records.ts'

/** The counters and marks by which a late step notices that its teacher or computer is gone. */
export interface Epochs {
  /** The account was confirmed during this page's life and not hidden or dropped since. Always true in a plain browser. */
  verified: boolean
  accountGeneration: number
  pairGeneration: number
  storageGeneration: number
  /** A pairing is being made. */
  connecting: boolean
  snapshot(): PairOperation
  /** Whether the snapshot still holds; never throws. */
  holds(operation: PairOperation | undefined): boolean
  /** Throws the pair-changed error unless the snapshot holds. */
  require(operation: PairOperation): void
  /** The same after a wait: while the page is hidden for a return check it waits on, and does not judge. */
  confirm(operation: PairOperation): Promise<void>
}

/** The owner scope: the text that binds stored work to one teacher and school. */
export interface OwnerScope {
  /** The scope of the session's account record, verified or not; empty without one. */
  stored(): string
  /** The verified scope, or the owner-scope refusal. */
  required(): string
  ownedKey(key: string): string
  /** The role is parent or locked: rosters are hidden and teacher work is refused. */
  restrictedRole(): boolean
  formScope(): string
}

export interface AccountGate {
  /** The whole gate: account, then the pairing's storage binding. */
  verifyNativeAccount(force?: boolean | 'navigation'): Promise<void>
  /** The account alone. */
  verifyIdentity(force?: boolean | 'navigation'): Promise<void>
  setAccountScope(account: AccountIdentity | null): void
  returnPending(): boolean
  /** Resolves when no return check runs: at once on a page that is not masked. */
  settled(): Promise<void>
}
