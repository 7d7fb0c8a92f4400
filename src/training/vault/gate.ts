/*
 * Opens or locks the vault as the owner changes, and reduces everything that can block the page to
 * one computed view. An effect calls `open` at the start and again when the shown owner or the
 * link signal changes. The outcome goes into `opened` and `error`, which `view` combines with
 * `leaving`, the vault's state and the link phase, so an asynchronous step only has to set a
 * signal. The buttons' work reports its failures through the same `error`.
 */
import { batch, computed, effect, type ReadonlySignal, type Signal, signal, untracked } from '@preact/signals'
import { failureText } from '../../kit/text/failure-text.ts'
import type { HostAccountBridge } from '../identity/host-account-bridge.ts'
import type { Identity } from '../identity/identity.ts'
import type { TrainingEnv } from '../training-env.ts'
import { browserKey } from './browser-key.ts'
import { trainingOwnerKey } from './keys.ts'
import type { KeySource } from './opening.ts'
import type { TrainingVault, VaultStatus } from './vault.ts'

export type GateView =
  | { kind: 'nothing' }
  | { kind: 'rescue'; saving: boolean; error: string }
  | { kind: 'strip'; status: VaultStatus; error: string }
  | { kind: 'error'; error: string }
  | { kind: 'progress'; leaving: boolean }

/** Opens the vault for each new owner and after each new link, and says what must stand over the page. */
export interface StorageGate {
  readonly view: ReadonlySignal<GateView>
  /** Set by whoever leaves the application: the screen is blocked at once, and the closed vault is no failure. */
  readonly leaving: Signal<boolean>
  /** Opens anew, from the start. */
  reload(): void
  retrySave(): void
  rescue(): Promise<void>
  copyRecords(): Promise<void>
}

interface GateDeps {
  env: TrainingEnv
  identity: Identity
  vault: TrainingVault
  host: HostAccountBridge
}

export function createStorageGate({ env, identity, vault, host }: GateDeps): StorageGate {
  const { offline } = identity
  // Being a string, the key compares by content: a refreshed user object with the same id and
  // school does not open the vault again.
  const ownerKey = computed(() => shownOwnerKey(identity))
  const opened = signal(false)
  const error = signal('')
  const leaving = signal(false)
  // Number of the latest `open`. If run 1 fails after run 2 has begun, 1 is no longer the newest,
  // and its failure must not replace what run 2 finds.
  let newest = 0

  const keyOf: KeySource = (owner, exists) =>
    host.hasHostAccountBridge() ? host.requestHostTrainingKey(owner, exists) : browserKey(env, owner, exists)

  async function open(): Promise<void> {
    const run = ++newest
    batch(() => {
      // A vault that is already ready counts as open during the new run, so the page is not masked
      // while it is checked again.
      opened.value = vault.trainingStorageReady()
      error.value = ''
    })
    // With no owner but a revoked offline session neither branch runs: the vault stays held for
    // the rescue. Locking fails over unsaved records, and that failure is shown like one of
    // opening.
    try {
      // A link stores the owner before the pages hear of them.
      if (identity.owner()) await vault.unlockTrainingStorage(keyOf)
      else if (!offline.hasRevokedTrainingSession()) vault.lockTrainingStorage()
      if (run === newest) opened.value = true
    } catch (failure) {
      if (run !== newest) return
      batch(() => {
        opened.value = false
        error.value = failureText(failure, '本机加密存储未就绪，原记录已保留')
      })
    }
  }

  async function attempt(work: () => Promise<unknown>, fallback: string): Promise<void> {
    error.value = ''
    try {
      await work()
    } catch (failure) {
      error.value = failureText(failure, fallback)
    }
  }

  function view(): GateView {
    const { ready, status, closing, recoveryPending, error: saveError } = vault.state.value
    if (!ownerKey.value) {
      // Without a shown owner the page is blocked only if a vault still waits to be rescued.
      if (!recoveryPending) return { kind: 'nothing' }
      return { kind: 'rescue', saving: status === 'saving', error: saveError || error.value }
    }
    if (opened.value && ready && !leaving.value) return { kind: 'strip', status, error: saveError }
    const underWay = leaving.value || closing || host.linkState.value.phase === 'linking'
    // An error goes before progress, or a failed opening would look like endless loading. A vault
    // that was opened but is no longer ready, with nothing under way, falls through to the error
    // below.
    if (!error.value && (!opened.value || underWay))
      return { kind: 'progress', leaving: leaving.value || closing }
    return { kind: 'error', error: error.value || '本机记录尚未保存完成，请重新读取后再退出或切换账号。' }
  }

  effect(() => {
    // Reading `value` is what subscribes the effect; the value itself is not used.
    for (const cause of [ownerKey, identity.links]) cause.value
    // Signals that `open` reads before its first await would otherwise become causes as well and
    // could start it again.
    untracked(() => void open())
  })
  env.page.on('visibilitychange', () => {
    if (!env.page.visible() || !offline.hasOfflineTrainingSession()) return
    host.refreshOfflineTrainingSession().catch(() => (error.value = '本机身份复核失败，请重试'))
  })

  return {
    view: computed(view),
    leaving,
    reload: () => void open(),
    // A failed save leaves its text in the vault, and the strip gets it from there.
    retrySave: () => void vault.flushTrainingStorage().catch(() => undefined),
    rescue: () => attempt(host.finishRevokedTrainingExit, '本机保存失败，请重试'),
    // The export runs inside the work, so that its throw, when nothing waits for rescue, also ends
    // up in `error`.
    copyRecords: () => attempt(() => env.device.copyText(vault.exportTrainingRecovery()), '复制失败，请重试'),
  }
}

/**
 * A token outranks the offline session. While it is there but the user or school is not yet known,
 * the key is empty, which counts as no owner.
 */
function shownOwnerKey({ signedIn, offline }: Identity): string {
  if (!signedIn.token.value) return offline.session.value ? trainingOwnerKey(offline.session.value) : ''
  const userId = signedIn.user.value?.id
  const schoolId = signedIn.currentSchoolId.value
  return userId && schoolId ? trainingOwnerKey({ userId, schoolId }) : ''
}
