import type { Env, KeyStore } from '../../kit/env/env.ts'
import { isMap, parseJson } from '../../kit/plain-data.ts'
import type { Current, TrainingOwner } from '../identity/people.ts'
import type { Contents } from './contents.ts'
import { createCipher } from './format.ts'
import { belongsTo, STOPWATCH_PREFIX } from './keys.ts'
import type { Found } from './open-vault.ts'
import { slotOf } from './slot.ts'

/** Gives the owner's 32 key bytes. With `exists` there is a record, and no new key may be made. */
export type KeySource = (owner: TrainingOwner, exists: boolean) => Promise<Uint8Array<ArrayBuffer>>

/** What an earlier version kept outside the vault: as it is stored there, and as the vault takes it. */
interface LooseEntry {
  key: string
  stored: string
  text: string
}

const DIFFERENT = '旧记录与加密记录不同，两份均保留，请先核对'

/** Reads an owner's vault, and moves in what earlier versions left in the open. Nothing goes before it is saved. */
export async function findVault(
  env: Env,
  owner: TrainingOwner,
  keyOf: KeySource,
  current: Current,
): Promise<Found> {
  const confirm = (message = '账号或学校已改变') => {
    if (!current()) throw new Error(message)
  }
  const slot = slotOf(env.databases, owner)
  let committed = await slot.read()
  confirm()
  const oldCopy = env.local.get(slot.name)
  const cipher = await createCipher(env, owner, await keyOf(owner, committed !== null || oldCopy !== null))
  confirm()
  const contents = await cipher.unseal(committed ?? oldCopy)
  if (committed !== null && oldCopy !== null && (await cipher.unseal(oldCopy)).json() !== contents.json()) {
    throw new Error(DIFFERENT)
  }
  confirm()
  const loose = looseEntries(env.local, owner, contents)

  async function moveIn(originals: readonly Omit<LooseEntry, 'text'>[]): Promise<void> {
    committed = await slot.swap(committed, () => cipher.seal(contents))
    confirm('账号或学校已改变，原资料已保留')
    for (const { key, stored } of originals) removeOriginal(env.local, key, stored)
  }

  // In two steps: an old copy that outlived a record with more in it would never be its equal again.
  if (oldCopy !== null) await moveIn([{ key: slot.name, stored: oldCopy }])
  if (loose.length > 0) {
    contents.apply(Object.fromEntries(loose.map(({ key, text }) => [key, text])))
    await moveIn(loose)
  }
  return { owner, slot, cipher, contents, committed }
}

function looseEntries(local: KeyStore, owner: TrainingOwner, contents: Contents): LooseEntry[] {
  const keys = local.keys().filter((key) => belongsTo(owner, key))
  return keys.map((key) => {
    const stored = local.get(key) ?? ''
    const value = parseJson(stored)
    if (!isMap(value)) throw new Error('旧本机记录无法读取，原资料已保留，请核对后重试')
    const text = key.startsWith(STOPWATCH_PREFIX) ? JSON.stringify(value) : stored
    if ((contents.get(key) ?? text) !== text) throw new Error(DIFFERENT)
    return { key, stored, text }
  })
}

function removeOriginal(local: KeyStore, key: string, stored: string): void {
  if (local.get(key) !== stored) throw new Error('旧记录已变化，请重新读取')
  local.remove(key)
  if (local.get(key) !== null) throw new Error('旧记录已加密，原副本尚未清理，请重试')
}
