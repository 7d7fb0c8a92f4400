/*
 * Brings the storage keys in line with a backup, either replacing what is there or merging with
 * it. The batch index is never copied as text: its list of batches stays as the restore has just
 * built it, and takeLists fills in the other lists.
 */
import type { KeyStore } from '../../../../kit/env/env.ts'
import { fieldsOf, isMap, parseJson } from '../../../../kit/plain-data.ts'
import {
  type FitnessBatchIndex,
  newestFirst,
  readIndex,
  updateIndex,
  writeIndexStrict,
} from '../batch-index.ts'
import { ARCHIVE_INDEX_KEY, INDEX_KEY, writeStrict } from '../storage-keys.ts'
import { parseArchiveIndex, readArchiveIndex, writeArchiveIndex } from './archives.ts'
import { type BackupContent, isBackedUp } from './backup-file.ts'

/** Writes a backup's storage keys, after its batches and archives have been stored and listed. */
export function restoreKeys(local: KeyStore, backup: BackupContent, replace: boolean): void {
  if (replace) removeOtherKeys(local, backup)
  for (const [key, text] of Object.entries(backup.localStorage)) {
    if (key === INDEX_KEY) updateIndex(local, (index) => takeLists(index, text, replace))
    else if (key === ARCHIVE_INDEX_KEY && !replace) mergeArchiveIndex(local, text)
    else writeStrict(local, key, text)
  }
}

/** An index that lists what has just been restored stays, even when the backup has no copy of it. */
function removeOtherKeys(local: KeyStore, { localStorage, fitness }: BackupContent): void {
  for (const key of local.keys()) {
    if (!isBackedUp(key) || key in localStorage) continue
    // Without a copy in the backup, the index keeps its batches but loses its exempt, special and
    // lookup data.
    if (key === INDEX_KEY && fitness.batches.length > 0) {
      writeIndexStrict(local, { batches: readIndex(local).batches, exempt: {}, special: [] })
    } else if (key !== ARCHIVE_INDEX_KEY || fitness.archives.length === 0) writeStrict(local, key, null)
  }
}

function takeLists(index: FitnessBatchIndex, text: string, replace: boolean): void {
  const { exempt, special, lookup }: Partial<FitnessBatchIndex> = fieldsOf(parseJson(text))
  // When merging, the backup's value wins for a key that both have.
  if (exempt && isMap(exempt)) index.exempt = replace ? exempt : { ...index.exempt, ...exempt }
  if (Array.isArray(special)) index.special = replace ? special : [...index.special, ...special]
  // A lookup is taken whole in both modes; without one, merging keeps the store's own.
  if (lookup) index.lookup = lookup
  else if (replace) delete index.lookup
}

function mergeArchiveIndex(local: KeyStore, text: string): void {
  const backedUp = parseArchiveIndex(text)
  const known = new Set(backedUp.map((entry) => entry?.archive_id))
  const onlyHere = readArchiveIndex(local).filter((entry) => !known.has(entry?.archive_id))
  // With a and b backed up and b and c here, b's entry comes from the backup and c is added, then
  // the list is sorted. Without extra entries the backup's order stands.
  writeArchiveIndex(local, onlyHere.length > 0 ? [...backedUp, ...onlyHere].sort(newestFirst) : backedUp)
}
