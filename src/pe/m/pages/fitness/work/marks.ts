import { type ReadonlySignal, signal } from '@preact/signals'
import type { SharedStore } from '../../../../../kit/env/env.ts'
import { asMap } from '../../../../../kit/plain-data.ts'
import { ITEM_PREFIX } from '../../../hub/outbox/storage/outbox-store.ts'
import type { Payload } from '../../../hub/records.ts'
import type { FitnessSubmission } from './message.ts'
import type { Outgoing } from './work.ts'

/** `local`: the outbox has the result; `received`: the computer has taken it. */
export type Mark = 'local' | 'received'

/** A student's result that has left the draft. */
export interface Sent {
  mark: Mark
  /** Of the record that carries it; empty where that was not kept. */
  qid: string
  /** As long as the phone knows it. */
  raw: number | undefined
  /** It was still on its way while this page was open: what was read of the computer may be older. */
  recent: boolean
}

/** A request to delete a result, until the computer has answered. */
export interface Deletion {
  qid: string
  /** The record of the result that it is meant for. */
  of: string
}

/** Who has a result in one class, batch and item. Whatever writes throws when the phone did not keep it. */
export interface Marks {
  readonly sent: ReadonlySignal<ReadonlyMap<string, Sent>>
  readonly deletions: ReadonlySignal<ReadonlyMap<string, Deletion>>
  /** Reads what other tabs have marked. False: the marks cannot be read, which is not the same as none. */
  reload(): boolean
  /** The outbox has taken this message. */
  keep(message: Outgoing, mark: Mark): void
  /** Rope counts stay on the list after the outbox has forgotten them. They are only shown: false, and no throw. */
  keepCounts(message: Outgoing): boolean
  markReceived(keys: readonly string[]): void
  /** The computer has answered the request. A result that was recorded after it stays in any case. */
  endDeletion(key: string, deleted: boolean): void
}

const QIDS = ':qids'
const COUNTS = ':scores'
const DELETIONS = ':voids'
const ROPE = 'rope_skip_1min'

export function openMarks(local: SharedStore, marksKey: string): Marks {
  const sent = signal<ReadonlyMap<string, Sent>>(new Map())
  const deletions = signal<ReadonlyMap<string, Deletion>>(new Map())
  /** The values of each record by student; the outbox forgets them once they are booked. */
  const carried = new Map<string, Outgoing['results']>()

  function read(key: string): Payload | undefined {
    try {
      const stored: unknown = JSON.parse(local.get(key) ?? '{}')
      return asMap(stored)
    } catch {
      return undefined
    }
  }

  /** An entry that is given as nothing goes. */
  function write(part: string, entries: Payload): void {
    const text = JSON.stringify({ ...read(marksKey + part), ...entries })
    local.withRoom(() => local.set(marksKey + part, text))
    if (local.get(marksKey + part) !== text) throw new Error('完成标记保存失败')
  }

  function valuesIn(qid: string): Outgoing['results'] {
    const values = carried.get(qid) ?? valuesOf(read(ITEM_PREFIX + qid))
    carried.set(qid, values)
    return values
  }

  function reload(): boolean {
    const marks = read(marksKey)
    const [qids, counts] = [read(marksKey + QIDS), read(marksKey + COUNTS)]
    const found = new Map<string, Sent>()
    for (const [key, mark] of Object.entries(marks ?? {})) {
      if (mark !== 'local' && mark !== 'received') continue
      const qid = String(qids?.[key] ?? '')
      const count = counts?.[key]
      const value = valuesIn(qid)[key]
      const raw = value ?? (typeof count === 'number' ? count : undefined)
      found.set(key, { mark, qid, raw, recent: value !== undefined })
    }
    if (JSON.stringify([...found]) !== JSON.stringify([...sent.peek()])) sent.value = found
    const asked = Object.entries(read(marksKey + DELETIONS) ?? {}) as [string, Deletion][]
    if (asked.length > 0 || deletions.peek().size > 0) deletions.value = new Map(asked)
    return marks !== undefined
  }

  reload()
  return {
    sent,
    deletions,
    reload,
    keep({ qid, results, deletes }, mark) {
      if (deletes) {
        write(DELETIONS, { [deletes]: { qid, of: sent.peek().get(deletes)?.qid ?? '' } })
      } else {
        const keys = Object.keys(results)
        carried.set(qid, results)
        write(QIDS, forAll(keys, qid))
        write('', forAll(keys, mark))
      }
      reload()
    },
    keepCounts({ results, payload }) {
      const { records = [] } = payload as Partial<FitnessSubmission>
      try {
        if (records.some(({ items }) => ROPE in items)) write(COUNTS, results)
        return true
      } catch {
        return false
      }
    },
    markReceived(keys) {
      write('', forAll(keys, 'received'))
      reload()
    },
    endDeletion(key, deleted) {
      const isMeant = (sent.peek().get(key)?.qid ?? '') === deletions.peek().get(key)?.of
      const parts = deleted && isMeant ? ['', QIDS, COUNTS, DELETIONS] : [DELETIONS]
      for (const part of parts)
        if (read(marksKey + part)?.[key] !== undefined) write(part, { [key]: undefined })
      reload()
    },
  }
}

const forAll = (keys: readonly string[], value: string) => Object.fromEntries(keys.map((key) => [key, value]))

function valuesOf(item: Payload | undefined): Outgoing['results'] {
  const { records } = Object(item?.['type'] === 'fitness' && item['data']) as Partial<FitnessSubmission>
  const values = (Array.isArray(records) ? records : []).flatMap((record) => {
    const [result] = Object.values(record?.items ?? {})
    return typeof result?.raw === 'number' ? [[record.student_uid, result.raw]] : []
  })
  return Object.fromEntries(values)
}
