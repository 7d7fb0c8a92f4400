/*
 * Moves a test clock by hand to pin down the time limit, the slack and the guard against double
 * reports.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../../kit/env/test-env.ts'
import { createHold } from './long-press.ts'

test('a held finger fires once, a scrolling one never', async () => {
  const { clock, openTab } = testPhone()
  const heard: string[] = []
  const hold = createHold(openTab().env.clock, 550, {
    mark: () => undefined,
    fire: () => heard.push('held'),
  })
  const press = async (drift: number, ms: number) => {
    hold.down({ clientX: 100, clientY: 100 })
    hold.move({ clientX: 100, clientY: 100 - drift })
    await clock.advance(ms)
    return heard.splice(0).length
  }
  expect(await press(12, 549)).toBe(0)
  hold.cancel()
  expect(await press(13, 1000)).toBe(0)
  expect(await press(12, 550)).toBe(1)
  // The hold has just fired. A report 100 ms later is inside the 600 ms window and is dropped; one
  // at 700 ms counts as new.
  await clock.advance(100)
  hold.recognised()
  expect(heard).toEqual([])
  await clock.advance(600)
  hold.recognised()
  expect(heard).toEqual(['held'])
})
