/*
 * Checks the opening of databases on simulated phones, whose tabs share what is stored while
 * separate phones share nothing. The tests cover looking without creating, upgrades that succeed
 * or fail, and a tab that dies between writes.
 */
import { expect, test } from 'vitest'
import { type DatabasePlan, openDatabase, openExistingDatabase } from './database.ts'
import { type TestPhone, testPhone } from './test-env.ts'

const plan: DatabasePlan<unknown> = {
  name: 'school',
  version: 1,
  // The store has no key path, so each `put` below hands over its key.
  upgrade: (database) => void database.createObjectStore('rows'),
}

function openTab(phone: TestPhone) {
  const tab = phone.openTab()
  const { databases } = tab.env
  if (!databases) throw new Error('The tab has no databases')
  return { tab, databases }
}

test('tabs of a phone share a database, and looking for one makes none', async () => {
  const phone = testPhone()
  const [first, second] = [openTab(phone).databases, openTab(phone).databases]
  expect(await openExistingDatabase(first, 'school')).toBeUndefined()
  // The abandoned upgrade leaves not even an empty database behind.
  expect([await first.databases(), phone.writes]).toEqual([[], 0])

  await (await openDatabase(first, plan)).put('rows', '李明', 1)
  expect(await (await openExistingDatabase(second, 'school'))?.getAll('rows')).toEqual(['李明'])
  expect(await openTab(testPhone()).databases.databases()).toEqual([])
})

test('an upgrade ends older connections, and one that fails changes nothing', async () => {
  const phone = testPhone()
  const heard: unknown[] = []
  const old = await openDatabase(openTab(phone).databases, { ...plan, closed: () => heard.push('closed') })
  await old.put('rows', '李明', 1)
  const { databases } = openTab(phone)
  const upgrade: typeof plan.upgrade = (database, _, oldVersion) => {
    database.createObjectStore('archive')
    // The old connection's 'closed' is the first entry, so the first try pushes the second and
    // throws; the retry pushes the third and passes. Both tries see old version 1, so the failed
    // one was rolled back.
    if (heard.push(oldVersion) === 2) throw new Error('The first try fails')
  }
  await expect(openDatabase(databases, { ...plan, version: 2, upgrade })).rejects.toThrow()
  const upgraded = await openDatabase(databases, { ...plan, version: 2, upgrade })
  expect([heard, await upgraded.getAll('rows')]).toEqual([['closed', 1, 1], ['李明']])
})

// Write 1 is the upgrade, write 2 the transaction with both rows, write 3 the note. Row 3 never
// lands, as even the last case crashes before it.
test.each([
  [1, [], null],
  [2, [1, 2], null],
  [3, [1, 2], 'noted'],
])(
  'a crash after write %i leaves whole transactions, and the tab hears no more',
  async (writes, keys, note) => {
    const phone = testPhone()
    const { tab, databases } = openTab(phone)
    const steps: number[] = []
    const work = async () => {
      const database = await openDatabase(databases, plan)
      steps.push(1)
      const both = database.transaction('rows', 'readwrite')
      // It waits for its turn, and is still open at each later crash.
      const last = database.put('rows', '赵强', 3)
      await Promise.all([both.store.put('李明', 1), both.store.put('王芳', 2), both.done])
      steps.push(2)
      tab.env.local.set('note', 'noted')
      await last
      steps.push(3)
    }
    phone.crashAfterWrites(writes)
    void work()
    await phone.clock.settle()

    const after = openTab(phone)
    // An upgrade has to wait for older connections to close, so this opening ends only if the dead
    // tab's no longer stands in the way.
    const database = await openDatabase(after.databases, { ...plan, version: 2, upgrade() {} })
    expect([await database.getAllKeys('rows'), after.tab.env.local.get('note')]).toEqual([keys, note])
    // The write that the crash follows is stored but never reported to the tab: after 2 writes
    // both rows exist, yet only step 1 was noted.
    expect(steps).toHaveLength(writes - 1)
  },
)
