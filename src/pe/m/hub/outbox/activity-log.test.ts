/*
 * Checks which entries a week covers, how odd values are stored, and where the log is cut. The
 * clock is set before each dated entry, so that its age is exact.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../../kit/env/test-env.ts'
import type { HubServices } from '../hub-services.ts'
import { createActivityLog } from './activity-log.ts'

test('keeps the last 200 entries, and tells those of the last six days or of this week', async () => {
  // A Sunday evening.
  const phone = testPhone({ now: '2026-09-06T20:00:00' })
  const { env } = phone.openTab()
  const log = createActivityLog(env, {
    scope: { ownedKey: (key: string) => key, restrictedRole: () => false } as HubServices['scope'],
  })
  const days = [-6, -5, 0, 1]
  for (const [at, day] of days.entries()) {
    phone.clock.setWall(new Date(2026, 8, 6 + day, 19).getTime())
    log.add('rollcall', { cls: `${day}`, n: at, day: '2026-9-6' })
  }
  phone.clock.setWall(new Date(2026, 8, 6, 20).getTime())
  const classes = (options = {}) => log.week('rollcall', options).map(({ cls }) => cls)
  // At 20:00 on 6 September six days reach back to 31 August, 20:00, so the entry of 19:00 that
  // day is an hour too old; tomorrow's still counts.
  expect(classes()).toEqual(['1', '0', '-5'])
  expect(classes({ calendarWeek: true })).toEqual(['0', '-5', '-6'])
  expect(log.week(undefined, { calendarWeek: true }).at(-1)).toMatchObject({ n: 1, day: '' })
  for (let n = 0; n < 201; n++) log.add('todo')
  expect(log.week('rollcall')).toEqual([])
  expect(log.week()).toHaveLength(200)
})
