/*
 * Checks that saving a roster loses no unreadable earlier one and reports a write that did not
 * take.
 */
import { expect, test } from 'vitest'
import { hubPhone } from '../testing/hub-phone.ts'
import { LOCAL_ROSTER_KEY, readLocalRoster, saveLocalRoster } from './local-roster.ts'

const rows = [{ uid: 'L-1', name: '小明' }]

test('a save keeps every damaged roster aside, and fails when it cannot be read back', async () => {
  const { tab, hub } = await hubPhone().pair()
  const { local } = tab.env
  // The first text does not parse; the second does, but its row is no object. Each needs a place
  // of its own.
  const damaged = ['[{"uid":"L-0"', '[null]']
  for (const text of damaged) {
    local.set(hub.scope.ownedKey(LOCAL_ROSTER_KEY), text)
    expect(readLocalRoster(tab.env, hub)).toEqual([])
    saveLocalRoster(tab.env, hub, rows)
  }
  expect(readLocalRoster(tab.env, hub)).toEqual(rows)
  expect(local.keys().map((key) => local.get(key))).toEqual(expect.arrayContaining(damaged))

  // Its `set` does nothing, so reading back finds the earlier rows.
  const forgetful = { local: { ...local, set: () => undefined } }
  expect(() => saveLocalRoster(forgetful, hub, [])).toThrow('名单未能写入本机')
})
