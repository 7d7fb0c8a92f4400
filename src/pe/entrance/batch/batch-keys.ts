import { listOf, textOf } from '../../../kit/plain-data.ts'
import { type EntranceRecord, PHONE_ENTRY } from '../record.ts'

type Dated = Pick<EntranceRecord, 'batch' | 'test_date'>

const ALL_BATCHES = '__ALL__'
const KEY_SEPARATOR = '\u001f'

/** The batches that a teacher can choose among, by label. */
export function distinctBatchKeys(records?: readonly Dated[] | null): { key: string; label: string }[] {
  const labels = new Map<string, string>()
  for (const record of listOf(records).filter(Boolean)) {
    labels.set(batchKey(record), `${record.batch || PHONE_ENTRY}（${textOf(record.test_date)}）`)
  }
  return [...labels].map(([key, label]) => ({ key, label })).sort((a, b) => a.label.localeCompare(b.label))
}

/** The records of the chosen batches. When none of these exists any more: all records, and `out.pruned` is set. */
export function scopeByBatchKeys<T extends Dated>(
  records: readonly T[],
  scope?: string | null,
  out?: { pruned?: boolean },
): readonly T[] {
  if (!scope || scope === ALL_BATCHES) return records
  const keys = new Set(scope.split(KEY_SEPARATOR))
  const chosen = listOf(records).filter((record) => record && keys.has(batchKey(record)))
  if (chosen.length > 0) return chosen
  if (out) out.pruned = true
  return records
}

function batchKey({ batch, test_date }: Dated): string {
  return `${textOf(batch)}|${textOf(test_date)}`
}
