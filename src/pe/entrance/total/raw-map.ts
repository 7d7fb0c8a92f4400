import type { EntranceRecord, RawMap } from '../record.ts'

/** A record's raw results by project, whether it holds one result or a map of them. */
export function rawMapOf(record: Pick<EntranceRecord, 'raw' | 'project_id'> | null | undefined): RawMap {
  const raw = record?.raw
  if (raw == null || raw === '') return {}
  if (typeof raw === 'object') return raw
  return record?.project_id ? { [record.project_id]: raw } : {}
}
