import { expect, test } from 'vitest'
import { testCloud } from '../../../stand-ins/cloud/testing.ts'
import { otherSchool } from '../../../stand-ins/owners.ts'
import { testPhone } from '../../kit/env/test-env.ts'
import { createIdentity } from '../identity/identity.ts'
import { createPresets } from './presets.ts'
import { ruleTemplateOf, timerPresetOf } from './whitelists.ts'

const PATH = '/sync/work/timer-default'
/**
 * Only the rounds vary, so the number tells which save a value came from.
 */
const timer = (rounds: number) => ({ durationMs: 30_000, rounds, restMs: 0 })

async function school() {
  const cloud = await testCloud()
  // Passing an earlier phone opens another tab on it, which plays a restart with the storage kept;
  // without one the device starts empty.
  function device(phone = testPhone({ fetch })) {
    const env = { ...phone.openTab().env, API_BASE: cloud.origin, INTEGRATED_TRAINING: true }
    const identity = createIdentity(env)
    const signIn = (schoolId: string, token: string) => {
      identity.appStorage.set('authUser', { id: 'a1' })
      identity.appStorage.set('currentSchoolId', schoolId)
      identity.tokenStorage.setStorageSync('authToken', token)
    }
    signIn('s1', cloud.control.tokenFor())
    return { phone, signIn, sync: createPresets(env, identity).timerPresetSync }
  }
  return { cloud, device }
}

test('takes only whole seconds within the limits, and only the built-in rule', () => {
  // 100 rounds is still allowed, and the extra name is dropped rather than refused.
  expect(timerPresetOf({ ...timer(100), name: '冲刺' })).toEqual(timer(100))
  const refused = [
    timer(0),
    timer(101),
    timer(1.5),
    { ...timer(1), durationMs: 1500 },
    { ...timer(1), restMs: -1000 },
  ]
  expect(refused.map(timerPresetOf)).toEqual(refused.map(() => null))
  // Unlike the timer, the rule is refused when it has an extra key or is wrapped in an array.
  const rule = { templateId: 'fitness-builtin-v2' }
  expect([rule, { ...rule, more: 1 }, [rule]].map(ruleTemplateOf)).toEqual([rule, null, null])
})

test('a value that the cloud did not get is pushed after a restart, and the last of two quick saves wins', async () => {
  const { cloud, device } = await school()
  const first = device()
  await expect(first.sync.save(timer(0))).rejects.toThrow('计时预设无效')
  expect([await first.sync.pull(), first.sync.status()]).toEqual([null, null])
  cloud.control.failNext(503, PATH)
  expect(await first.sync.save(timer(2))).toBe('queued')

  const { sync } = device(first.phone)
  // Array items are evaluated in order, so the first status is taken before the pull and the last
  // after it: the pull itself pushed the queued value.
  expect([sync.status(), await sync.pull(), sync.status()]).toEqual(['queued', timer(2), 'saved'])
  expect(await Promise.all([sync.save(timer(3)), sync.save(timer(4))])).toEqual(['saved', 'saved'])
  expect(await device().sync.pull()).toEqual(timer(4))
})

test.each([
  [true, 2],
  [false, 4],
])('a conflict holds both values until the teacher chooses (the cloud: %s)', async (takeRemote, rounds) => {
  const { device } = await school()
  const [here, there] = [device().sync, device().sync]
  await there.save(timer(1))
  // The other device has already written revision 1, which this one has not seen, so both saves
  // meet a conflict.
  expect([await here.save(timer(3)), await here.save(timer(4))]).toEqual(['conflict', 'conflict'])
  await there.save(timer(2))
  // During a conflict a pull still gives the local value, while the refresh fetches the other
  // device's second save, revision 2.
  expect([await here.pull(), await here.refreshConflict()]).toEqual([timer(4), 'conflict'])
  expect(here.conflict()).toEqual({ local: timer(4), remote: timer(2), remoteRevision: 2 })

  expect(await here.resolveConflict(takeRemote)).toBe('saved')
  expect([await here.pull(), await there.pull()]).toEqual([timer(rounds), timer(rounds)])
})

test('a refused token stops the pulls until the next save, and a full storage is not called saved', async () => {
  const { cloud, device } = await school()
  const { sync, phone } = device()
  cloud.control.failNext(401, PATH)
  expect(await sync.save(timer(2))).toBe('not-authenticated')
  // The count stays at 1: after the refusal the pull answers from the phone without a request.
  expect([await sync.pull(), phone.network.sent.length]).toEqual([timer(2), 1])
  expect(await sync.save(timer(3))).toBe('saved')
  phone.quota = 0
  expect([await sync.save(timer(44)), sync.conflict()]).toEqual(['storage-failed', null])
  // A fresh device still reads 3, so the value that could not be stored did not reach the cloud
  // either.
  expect(await device().sync.pull()).toEqual(timer(3))
})

test('a push that ends under another school is booked for the school it was sent for', async () => {
  const { cloud, device } = await school()
  const { sync, signIn } = device()
  // Deliberately not awaited, so that the school changes while the push is under way.
  const saving = sync.save(timer(5))
  signIn('s2', cloud.control.tokenFor(otherSchool))
  expect([await saving, await sync.pull()]).toEqual(['not-authenticated', null])
  signIn('s1', cloud.control.tokenFor())
  // A conflict here would mean that the revision of the earlier push had not been booked for the
  // first school.
  expect(await sync.save(timer(6))).toBe('saved')
})
