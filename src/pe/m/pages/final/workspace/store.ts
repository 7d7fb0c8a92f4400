import { type ReadonlySignal, signal } from '@preact/signals'
import { toHex } from '../../../../../kit/bytes/encodings.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf, isMap, listOf } from '../../../../../kit/plain-data.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { LocalFinalBatch } from '../../../../final/local-batch/batch.ts'
import type { MHub } from '../../../hub/mhub-api.ts'

/** What the phone knows of the last time that a batch went to a computer. */
export interface LocalFinalTransferRecord {
  transferId: string
  revision: string
  destination: string
  at: string
  committed?: true
  businessId?: string
  confirmedAt?: string
}

export interface LocalFinalStore {
  version: 1
  batches: readonly LocalFinalBatch[]
  /** By batch id. */
  transfers?: Readonly<Record<string, LocalFinalTransferRecord>>
}

/** The exams that one teacher keeps on the phone alone. */
export interface BatchStore {
  /** As it was last read or written, or why it cannot be read; nothing before `load`. */
  readonly shown: ReadonlySignal<LocalFinalStore | string | undefined>
  load(): void
  /** Throws for another teacher or school than the one that the page was opened for. */
  checkScope(): void
  read(): LocalFinalStore
  /** Changes what is stored now, in one step: another tab's change is never overwritten. */
  update(change: (store: LocalFinalStore) => LocalFinalStore): void
}

const STORE_KEY = 'pe-m-final-local-batches.v1'
const DAMAGED = '手机里的期末考试记录异常，请先备份并核对，不会覆盖原数据'

export function openBatchStore({ local }: Pick<Env, 'local'>, hub: Pick<MHub, 'ownedKey'>): BatchStore {
  const key = hub.ownedKey(STORE_KEY)
  const shown = signal<LocalFinalStore | string | undefined>(undefined)
  const checkScope = () => {
    if (hub.ownedKey(STORE_KEY) !== key) throw new Error('教师账号或学校已切换，请重新打开期末成绩')
  }
  const read = () => {
    checkScope()
    return storeOf(local.get(key))
  }
  return {
    shown,
    checkScope,
    read,
    load() {
      try {
        shown.value = read()
      } catch (error) {
        shown.value = errorText(error, DAMAGED)
      }
    },
    update(change) {
      const next = change(read())
      local.withRoom(() => local.set(key, JSON.stringify(next)))
      shown.value = next
    },
  }
}

/** Without what was noted of the batch's last transfer: the computer has another version of it now. */
export function withoutTransfer(store: LocalFinalStore, id: string): LocalFinalStore {
  if (!store.transfers) return store
  const { [id]: _, ...transfers } = store.transfers
  return { ...store, transfers }
}

export function newLocalId({ random }: Pick<Env, 'random'>): string {
  if (!random.bytes) throw new Error('当前环境不能生成安全的考试编号')
  return `local-final-${toHex(random.bytes(12))}`
}

function storeOf(text: string | null): LocalFinalStore {
  if (!text) return { version: 1, batches: [] }
  let stored: unknown
  try {
    stored = JSON.parse(text)
  } catch (cause) {
    throw new Error(DAMAGED, { cause })
  }
  const { version, batches } = fieldsOf(stored)
  if (version !== 1 || !Array.isArray(batches) || !batches.every(isBatch)) throw new Error(DAMAGED)
  return stored as LocalFinalStore
}

function isBatch(batch: unknown): boolean {
  const { projects, students } = fieldsOf(batch)
  return [projects, students].every((list) => Array.isArray(list) && listOf(list).every(isMap))
}
