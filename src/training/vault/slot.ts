import type { Databases } from '../../kit/env/env.ts'
import type { TrainingOwner } from '../identity/people.ts'
import { trainingOwnerHash } from './keys.ts'
import { type StorePlan, withStrictStore } from './strict-store.ts'

/** The place of one owner's record in the database. */
export interface Slot {
  readonly name: string
  read(): Promise<string | null>
  /**
   * Stores what `make` gives, and gives it back; fails when another page has changed the record. `make` runs
   * once the database is open, so that the tap which asked for the save is drawn first.
   */
  swap(expected: string | null, make: () => Promise<string>): Promise<string>
}

const VAULTS: StorePlan = {
  database: 'lanyue-training-data-v1',
  store: 'vaults',
  cannotOpen: '本机记录存储无法打开，请检查空间后重试',
  notDurable: '当前系统不能确认本机保存，请更新APP或系统后重试',
  notWritten: '本机保存失败，请检查存储空间后重试',
}

export function slotOf(databases: Databases | undefined, owner: TrainingOwner): Slot {
  const name = `pe-training-vault-v1:${trainingOwnerHash(owner)}`
  return {
    name,
    read: () =>
      withStrictStore(databases, VAULTS, async (store) => {
        const record = await store.get(name).catch(() => false)
        if (record == null || typeof record === 'string') return record ?? null
        throw new Error('本机加密记录无法读取，原资料已保留')
      }),
    swap: (expected, make) =>
      withStrictStore(databases, VAULTS, async (store) => {
        const record = await make()
        return store.update(name, (found) => {
          if ((found ?? null) === expected) return record
          throw new Error('其他页面已修改本机记录，请保留本页并核对，暂未覆盖原资料')
        })
      }),
  }
}
