import type { Env } from '../../kit/env/env.ts'
import { type Identity, NO_OWNER } from '../identity/identity.ts'
import { type Current, isSameOwner, type TrainingOwner } from '../identity/people.ts'
import { createOpenVault, type OpenVault } from './open-vault.ts'
import { findVault, type KeySource } from './opening.ts'

export interface CloseOptions {
  signal?: AbortSignal
  /** Asked before and after each wait. */
  canClose?: Current
  /** Runs when all is saved, just before the lock; its failure leaves the vault open. */
  beforeClose?(): Promise<void>
}

/** Holds the one open vault of a page, and decides when it opens and closes. */
export interface Custody {
  held(): OpenVault | undefined
  closing(): boolean
  unlock(keyOf: KeySource): Promise<void>
  settled(): Promise<void>
  lock(): void
  close(options?: CloseOptions): Promise<void>
}

const CANCELLED = '已取消离开当前训练页'

export function createCustody(env: Env, identity: Identity, onChange: () => void): Custody {
  let held: OpenVault | undefined
  /** Raised by whatever a waiting opening or close must not overlook. */
  let generation = 0
  let closing: Promise<void> | undefined
  let opening: { current: Current; done: Promise<void> } | undefined

  function lock(): void {
    generation++
    if (!held) return
    held.freeze(env.clock.now())
    if (held.unsaved()) throw new Error('本机记录尚未保存完成，请稍候或重试保存后再退出')
    held = undefined
    onChange()
  }

  async function unlock(keyOf: KeySource): Promise<void> {
    const owner = identity.owner()
    if (!owner) throw new Error(NO_OWNER)
    if (held && isSameOwner(held.owner, owner) && !held.frozen()) return held.save()
    if (opening?.current()) return opening.done
    if (held?.frozen()) await held.save()
    lock()
    const began = generation
    const current = () => generation === began && isSameOwner(identity.owner(), owner)
    const own = { current, done: open(owner, keyOf, current) }
    opening = own
    await own.done.finally(() => {
      if (opening === own) opening = undefined
    })
  }

  async function open(owner: TrainingOwner, keyOf: KeySource, current: Current): Promise<void> {
    const found = await findVault(env, owner, keyOf, current)
    if (!current()) throw new Error('账号或学校已改变')
    held = createOpenVault(found, onChange)
    onChange()
  }

  async function closeAlone(options: CloseOptions): Promise<void> {
    const vault = held
    const wasFrozen = vault?.frozen()
    const began = vault ? ++generation : generation
    const waitFor = async (step: Promise<void> | undefined) => {
      await whileWanted(step, options)
      if (held !== vault || generation !== began) throw new Error('账号或学校已改变，请返回当前页面核对')
    }
    try {
      vault?.freeze(env.clock.now())
      await waitFor(vault?.save())
      await waitFor(options.beforeClose?.())
      if (vault) lock()
    } catch (error) {
      if (vault && vault === held && !wasFrozen) {
        generation++
        vault.thaw()
      }
      throw error
    }
  }

  async function close(options: CloseOptions = {}): Promise<void> {
    assertWanted(options)
    // Two closes side by side would each take the other for a change of account, and both would fail.
    while (closing)
      await whileWanted(
        closing.catch(() => undefined),
        options,
      )
    if (!held && !options.beforeClose) return
    closing = closeAlone(options).finally(() => {
      closing = undefined
      onChange()
    })
    onChange()
    return closing
  }

  return {
    held: () => held,
    closing: () => closing !== undefined,
    unlock,
    settled: async () => opening?.done.catch(() => undefined),
    lock,
    close,
  }
}

function assertWanted({ signal, canClose }: CloseOptions): void {
  if (signal?.aborted || canClose?.() === false) throw new Error(CANCELLED)
}

/** Waits for the step, but no longer than the close is wanted. */
async function whileWanted(step: Promise<unknown> | undefined, options: CloseOptions): Promise<void> {
  await new Promise((resolve, reject) => {
    const { signal } = options
    signal?.addEventListener('abort', resolve)
    Promise.resolve(step)
      .then(resolve, reject)
      .finally(() => signal?.removeEventListener('abort', resolve))
  })
  assertWanted(options)
}
