import type { ReadonlySignal } from '@preact/signals'
import type { Stop } from '../../kit/env/env.ts'
import type { KeySource } from '../vault/opening.ts'
import type { HostSnapshot } from './host-snapshot.ts'
import { createAppCalls, type VolumeKey } from './link/app-calls.ts'
import type { LinkDeps, LinkResult } from './link/deps.ts'
import { createExit } from './link/exit.ts'
import { createLanding } from './link/landing.ts'
import { createLinker } from './link/linker.ts'
import { createOfflineGrant } from './link/offline-grant.ts'
import { createLinkStatus, type HostLinkState } from './link/status.ts'
import type { AppRole, Current } from './people.ts'

/** Takes the identity from the phone app or the desktop workbench, and finds it again when it was lost. */
export interface HostAccountBridge {
  readonly linkState: ReadonlySignal<HostLinkState>
  hasHostAccountBridge(): boolean
  /** What the phone app says of its account; nothing when it does not say. */
  askHostAccount(): Promise<HostSnapshot | undefined>
  /** Joins a link that is under way. Unless forced, it rests for ten seconds after a failure. */
  linkFromHost(force?: boolean, returnTo?: string): Promise<LinkResult>
  /** Links, then relaunches at the route, or leaves for where one signs in. */
  ensureAuthFromHost(returnTo: string): Promise<void>
  getLinkState(): HostLinkState
  subscribeLinkState(listener: () => void): Stop
  retryLinkNow(): Promise<void>
  /** Says whether a link that comes back by itself may take the teacher off the page. */
  setAutoRecoveryGuard(mayLeave: Current | null | undefined): void
  /** Whether the offline session was kept or renewed. */
  refreshOfflineTrainingSession(): Promise<boolean>
  finishRevokedTrainingExit(): Promise<void>
  /** Whether the host has confirmed it. */
  logoutFromHost(): Promise<boolean>
  /** Whether the vault is saved and closed; when not, the teacher has been told. */
  prepareTrainingExit(): Promise<boolean>
  openNativeAccount(): Promise<void>
  requestHostTrainingKey: KeySource
  setHostVolumeKeyArm(armed: boolean): Promise<boolean>
  subscribeHostVolumeKeys(listener: (key: VolumeKey) => void): Stop
  /** Drops an identity that the cloud has refused, and starts to link again. */
  handle401For(role: AppRole, current: Current): Promise<void>
}

export function createHostAccountBridge(services: Omit<LinkDeps, 'app' | 'status'>): HostAccountBridge {
  const app = createAppCalls(services.env)
  const status = createLinkStatus()
  const deps = { ...services, app, status }
  const grant = createOfflineGrant(deps)
  const { link, recovery } = createLinker(deps, grant)
  const exit = createExit(deps, recovery)
  const landing = createLanding(deps, link, exit)

  return {
    linkState: status.state,
    hasHostAccountBridge: app.available,
    async askHostAccount() {
      const reply = await app.ask('status')
      return reply?.ok ? reply.snapshot : undefined
    },
    linkFromHost: link,
    ensureAuthFromHost: landing.ensureAuthFromHost,
    getLinkState: () => status.state.value,
    subscribeLinkState: status.subscribe,
    retryLinkNow: recovery.retryNow,
    setAutoRecoveryGuard: recovery.setGuard,
    refreshOfflineTrainingSession: grant.refresh,
    finishRevokedTrainingExit: grant.finishRevoked,
    logoutFromHost: exit.logoutFromHost,
    prepareTrainingExit: exit.prepareTrainingExit,
    openNativeAccount: exit.openNativeAccount,
    requestHostTrainingKey: app.trainingKey,
    setHostVolumeKeyArm: app.armVolumeKeys,
    subscribeHostVolumeKeys: app.onVolumeKey,
    handle401For: landing.handle401For,
  }
}
