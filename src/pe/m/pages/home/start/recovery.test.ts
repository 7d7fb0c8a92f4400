/*
 * Runs the recovery on a test clock against a stub home. Each test changes `world` (newest
 * configuration, pairing, busy flag), lets time pass and counts the reloads asked for.
 */
import { signal } from '@preact/signals'
import { expect, test } from 'vitest'
import { testPhone } from '../../../../../kit/env/test-env.ts'
import type { HubConfig } from '../../../hub/records.ts'
import type { HomeContext } from '../context.ts'
import { versionOf } from './config-version.ts'
import { startRecovery } from './recovery.ts'

const account = { accountId: 'a1', workspaceId: 's1', role: 'teacher' as const, expiresAt: 0 }
const config = (name: string): HubConfig => ({ ok: true, students: [], classes: [{ id: '3', name }] })

function openHome() {
  const phone = testPhone()
  const { env } = phone.openTab()
  const world = { newest: config('三班'), pair: 'one', reloads: 0, busy: false }
  const hub = {
    verifyNativeAccount: async () => undefined,
    stablePairBinding: async () => ({ tokenDigest: world.pair }),
    verifiedOwner: () => account,
    draftScope: () => 'pc',
    cachedConfig: () => world.newest,
    async getConfig() {
      // The recovery ignores what `getConfig` returns and waits for this event; without it the
      // regular question would lead to no comparison.
      env.page.emit('pe-m-config')
      return world.newest
    },
  }
  const home = {
    env,
    hub,
    account,
    config: world.newest,
    destination: 'pc',
    pairBinding: { tokenDigest: 'one' },
    panel: signal('home'),
    selected: signal(undefined),
    unresolvedClass: '',
    onTab: () => () => undefined,
    reload: () => void world.reloads++,
  }
  startRecovery(home as unknown as HomeContext, () => world.busy)
  return { phone, world }
}

test('a newer configuration waits for the teacher, and draws the page anew once', async () => {
  const { phone, world } = openHome()
  await phone.clock.advance(60_000)
  expect(world.reloads).toBe(0)

  world.newest = config('四班')
  world.busy = true
  // Reaches the question at 120 s, five seconds before the end. The news is then at hand, but the
  // busy page only looks again each second, which is why one more second is enough below.
  await phone.clock.advance(65_000)
  expect(world.reloads).toBe(0)
  world.busy = false
  await phone.clock.advance(1000)
  expect(world.reloads).toBe(1)
  // The stub never really reloads, so the old configuration is still the one compared. Three more
  // questions give the same reason, which the session already holds.
  await phone.clock.advance(180_000)
  expect(world.reloads).toBe(1)
})

test('what another computer has is none of its business', async () => {
  const { phone, world } = openHome()
  world.newest = config('四班')
  // No longer equals the pairing the home was opened with, so the newer configuration is passed
  // over.
  world.pair = 'another'
  await phone.clock.advance(60_000)
  expect(world.reloads).toBe(0)
})

test('versions are those that other pages of the phone have kept', () => {
  expect(versionOf('abc')).toBe('1a47e90b-89e6a893')
})
