/*
 * Checks that a change to the store happens whole or not at all, whether the page ends midway, the
 * storage refuses a write or the request itself is turned down. `inUse` builds the same filled
 * computer anew for each run, so the contents of separate runs can be compared. The later tests
 * cover damaged lists, older journal entries, merging a backup and databases that cannot be read.
 */
import { expect, test } from 'vitest'
import { openDatabase } from '../../../kit/env/database.ts'
import { exportPhotosPackage } from './backup/photos.ts'
import type { FitnessStore } from './create-store.ts'
import { imported, testComputer } from './testing/computer.ts'

const EXEMPT = { seq: 1, grade: 6, grade_text: '六年级', class_text: '63', name: '学生1', note: '' }
const ARCHIVE = {
  format: 'mingtai.pe-archive.v1',
  archive_id: 'a1',
  exported_at: '2025-07-01',
  records: imported(6),
}
const BACKUP = {
  format: 'mingtai.pe-backup.v1',
  localStorage: { 'mingtai.pe-team.v1': 'theirs' },
  fitness: {
    batches: [{ meta: { batch_id: 'b9' }, records: imported(1, 2) }],
    archives: [{ meta: { archive_id: 'a9' }, records: imported(6) }],
  },
}

/** A batch with a voided row and an exempt list, an archive, and rows that have lost their batch. */
async function inUse() {
  const computer = testComputer({ local: { 'mingtai.pe-points.v1': 'ours' } })
  const { store, tab, world } = computer.openWindow()
  await store.saveBatch({ batch_id: 'lost' }, imported(4))
  // `pop` takes the last batch off the list while its rows stay, so this must come before `b1` is
  // saved.
  await store.updateIndex((index) => index.batches.pop())
  await store.saveBatch({ batch_id: 'b1', n: 4 }, imported(5, 6, 6, 5))
  // `G0` is the first row, of grade 5. That leaves 3 visible rows, 2 of them of grade 6, and the
  // tests below count on these numbers.
  await store.voidBatchRecords('b1', (row) => row.student_uid === 'G0')
  await store.setExempt('b1', [EXEMPT])
  await store.importArchive(ARCHIVE)
  return { ...computer, store, tab, world }
}

/**
 * Each test runs a change on a fresh store. The backup is cloned because it is shared, and a
 * restore that altered it would spoil the next run.
 */
const CHANGES: [string, (store: FitnessStore) => Promise<unknown>][] = [
  ['a save', (store) => store.saveBatch({ batch_id: 'b1', n: 2 }, imported(5, 5))],
  ['a save under an orphan’s id', (store) => store.saveBatch({ batch_id: 'lost' }, imported(3, 3))],
  ['a delete', (store) => store.deleteBatch('b1')],
  ['a graduation', (store) => store.archiveGrade6('b1')],
  ['an archive’s delete', (store) => store.deleteArchive('a1')],
  ['a replacing restore', (store) => store.restoreAll(structuredClone(BACKUP), 'replace')],
]

test.each(CHANGES)('%s, ended after any write, leaves the store as before or as after', async (_, change) => {
  const whole = await inUse()
  const before = await whole.contents()
  const start = whole.machine.writes
  // An undisturbed run first gives the number of writes and the two states that are allowed.
  await change(whole.store)
  const writes = whole.machine.writes - start
  const after = await whole.contents()
  // A change that altered nothing would make the comparisons below meaningless.
  expect(after).not.toEqual(before)

  // With 5 writes, a page that ends after write 1, 2, 3 or 4 must leave the state from before, and
  // only the fifth makes the change final. `contents` looks through a new window, so what that
  // window takes back on opening is counted in.
  for (let last = 1; last <= writes; last++) {
    const { machine, tab, store, contents } = await inUse()
    machine.crashAfterWrites(last)
    await tab.outcome(change(store))
    expect(await contents(), `write ${last}`).toEqual(last === writes ? after : before)
  }
})

test.each(CHANGES)('%s that the storage refuses fails and leaves everything', async (_, change) => {
  const { openWindow, world, contents } = await inUse()
  const before = await contents()
  // Only `set` fails; reading and removing keys and the database still work. The undoing must
  // therefore manage without setting a key.
  const set = () => {
    throw new Error('full')
  }
  await expect(change(openWindow({ local: { ...world.local, set } }).store)).rejects.toThrow('full')
  expect(await contents()).toEqual(before)
})

test('what is refused writes nothing', async () => {
  const { store, openWindow, machine } = await inUse()
  // `lost` is off the list, so `batches[0]` is `b1`. This is itself a write, which is why the
  // count is read after it.
  await store.updateIndex((index) => Object.assign(index.batches[0] ?? {}, { reported_at: 'today' }))
  const writes = machine.writes
  const unlocked = openWindow({ locks: undefined }).store
  for (const [, change] of CHANGES) {
    await expect(change(unlocked)).rejects.toMatchObject({ code: 'FITNESS_BATCH_LOCK_UNAVAILABLE' })
  }
  await expect(store.saveBatch({ batch_id: 'b1' }, [])).rejects.toMatchObject({
    code: 'FITNESS_BATCH_REPORTED',
  })
  await expect(store.archiveGrade6('b2')).rejects.toThrow('批次不存在')
  // The first file has the right format but no contents; the second names a database that a backup
  // may not bring.
  for (const file of [{ format: BACKUP.format }, { ...BACKUP, idb: { 'mingtai-accounts': {} } }]) {
    await expect(store.restoreAll(file, 'replace')).rejects.toThrow('不是合法的备份包')
  }
  expect(machine.writes).toBe(writes)
})

// The first text is broken JSON. The second parses, but its `batches` is an object instead of a
// list; its `special` must still outlive the save.
test.each(['{', '{"batches":{"b0":{}},"special":[{"name":"学生0"}]}'])(
  'an index that holds %s lists no batch, and takes the next one',
  async (text) => {
    const { store } = testComputer({ local: { 'mingtai.pe-fitness.v1': text } }).openWindow()
    const special = store.getSpecial()
    await store.saveBatch({ batch_id: 'b1' }, imported(5))
    expect(store.index()).toMatchObject({ batches: [{ batch_id: 'b1' }], special })
  },
)

test('a journal from before snapshots held every row is still replayed', async () => {
  const { store, openWindow } = await inUse()
  // The entry holds a full export and is never finished, and then all rows are cleared, as if the
  // page had ended there. The next window has to replay it: 4 rows, 1 of them voided, load as 3.
  await store._beginRecoveryJournal('restoreAll:replace', await store.exportAll())
  await store._clearAllDetailLocked()
  const later = openWindow().store
  expect(await later.loadBatch('b1')).toHaveLength(3)
  expect(later.getExempt('b1')).toEqual([EXEMPT])
})

test('a merge keeps the archives that are here, and counts rows that find no store', async () => {
  const { store, world } = await inUse()
  if (!world.databases) throw new Error('no databases')
  // This database exists but has only `records`. The `honours` row finds no store and the `calls`
  // row no database, which makes the 2 skipped.
  const team = await openDatabase(world.databases, {
    name: 'mingtai-pe-team',
    version: 1,
    upgrade: (made) => void made.createObjectStore('records', { keyPath: 'id' }),
  })
  const row = { key: 1, value: { id: 1 } }
  const file = {
    ...structuredClone(BACKUP),
    localStorage: { [store.ARCH_KEY]: '[{"archive_id":"a9"}]' },
    idb: {
      'mingtai-pe-team': { stores: { records: [row], honours: [row] } },
      'mingtai-pe-class': { stores: { calls: [row] } },
    },
  }
  expect(await store.restoreAll(file, 'merge')).toEqual({ restored: 1, archives: 1, skipped: 2 })
  expect(store.archIndex().map(({ archive_id }) => archive_id)).toEqual(['a1', 'a9'])
  expect(await team.getAll('records')).toEqual([row.value])
  expect((await exportPhotosPackage(world)).n).toBe(0)
  // Only the fitness and team databases: neither the merge nor the photo export may create one
  // that was missing.
  expect(await world.databases.databases()).toHaveLength(2)
})

test('a backup that cannot read a database fails, and a graduation goes on without it', async () => {
  const { openWindow, world } = await inUse()
  const real = world.databases
  if (!real) throw new Error('no databases')
  const open: typeof real.open = (name, version) => {
    // The store's own database still opens, so only reading the others fails.
    if (name !== 'mingtai-pe-fitness') throw new Error('unreadable')
    return real.open(name, version)
  }
  const broken = openWindow({ databases: { ...real, open } })
  await expect(broken.store.exportAll()).rejects.toThrow('unreadable')
  await expect(exportPhotosPackage(broken.world)).rejects.toThrow('unreadable')
  expect(await broken.store.archiveGrade6('b1')).toMatchObject({ removed: 2, pkg: { exempt: [EXEMPT] } })
})
