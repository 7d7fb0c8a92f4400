import type { Reminder } from './notifications.ts'

/** What the account bridge tells pages unasked. */
export type AccountEvent =
  | { event: 'analysisScopeInvalidated' }
  | { event: 'homeSessionInvalidated' }
  | { event: 'volumeKey'; key: 'down' | 'up' }

/** What happens in the app while a page is open. */
export type AppEvent =
  | { kind: 'account'; message: AccountEvent }
  | { kind: 'back' }
  | { kind: 'notification'; notification: Partial<Reminder> & { extra?: unknown } }
  | { kind: 'leave' }
  | { kind: 'return' }
