import type { TrainingApiIndex } from '../../api/endpoints/index.ts'
import type { RecordIntentOutbox } from '../../records/outbox.ts'
import { isFamilyRoute } from '../../routes/route-classes.ts'
import type { TrainingEnv } from '../../training-env.ts'
import type { TrainingVault } from '../../vault/vault.ts'
import type { AppLinkGuard } from '../app-link-guard.ts'
import type { AppSessionStore } from '../app-session.ts'
import type { DesktopTrainingLink } from '../desktop-link.ts'
import type { Identity } from '../identity.ts'
import type { Current } from '../people.ts'
import type { AppCalls } from './app-calls.ts'
import type { LinkFailure, LinkStatus } from './status.ts'

export interface LinkDeps {
  env: TrainingEnv
  identity: Identity
  vault: TrainingVault
  outbox: Pick<RecordIntentOutbox, 'settled'>
  session: AppSessionStore
  desktop: DesktopTrainingLink
  appLink: AppLinkGuard
  api: Pick<TrainingApiIndex, 'appLinkApi'>
  app: AppCalls
  status: LinkStatus
}

/**
 * `offline`: only the phone app's offline session could be had. `sameParent`: it is the parent who was stored before,
 * at the same school.
 */
export type LinkResult =
  { ok: true; offline?: true; sameParent?: boolean } | { ok: false; reason: LinkFailure }

export type Link = (force?: boolean, returnTo?: string) => Promise<LinkResult>

/** What one link asks again after each wait. */
export interface Attempt {
  current: Current
  /** False while a link that runs by itself would take the teacher off their work. */
  mayLeave(): boolean
}

/** Whether the page on the screen works on with a new token, and what was typed on it stays. */
export function outlastsLink({ appLink }: LinkDeps, result: LinkResult): boolean {
  return result.ok && result.sameParent === true && isFamilyRoute(appLink.currentInternalRoute())
}

export function failed(reason: LinkFailure): LinkResult {
  return { ok: false, reason }
}
