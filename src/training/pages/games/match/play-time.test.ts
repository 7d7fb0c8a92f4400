import { expect, test } from 'vitest'
import { trainingPhone } from '../../../testing/test-training.ts'
import { createPlayTimeTracker } from './play-time.ts'

test.each([
  [400, 0],
  [1500, 2],
  [-60_000, 0],
])('a stint of %d ms that is settled twice waits once, as %d s', async (ms, deltaSeconds) => {
  const training = await trainingPhone().launch()
  let now = 1_000_000
  const services = {
    ...training,
    env: { ...training.env, clock: { ...training.env.clock, now: () => now } },
    outbox: { ...training.outbox, retryRecordIntent: () => Promise.reject(new Error('网络错误')) },
  }
  const tracker = createPlayTimeTracker(services, { userId: 'a1', schoolId: 's1' }, 'm/1')
  tracker.start('x:1')
  expect([...tracker.active().keys()]).toEqual(['x:1'])
  expect(() => tracker.start('x:1')).toThrow('请先结算该队员上一段出场时间')
  now += ms
  await Promise.allSettled([tracker.settle('x:1'), tracker.settle('x:1')])
  expect(tracker.active().size).toBe(0)
  expect(training.outbox.pendingRecordIntents()).toMatchObject([
    { path: '/matches/m%2F1/play-time', payload: { athleteId: 'x:1', deltaSeconds } },
  ])
})
