/*
 * Checks that no bar is drawn without a timing, and that a label cannot bring its own markup into
 * it.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../../kit/env/test-env.ts'
import { createSharedStopwatch } from '../stopwatch/shared.ts'
import { statusBar } from './status-bar.ts'

test('the status bar shows any label as text', () => {
  const { env } = testPhone().openTab()
  const stopwatch = createSharedStopwatch({ env, hub: () => undefined, haptic: () => {} })
  expect(statusBar(stopwatch.running())).toBe('')
  stopwatch.start('<img src=x>')
  // The brackets come back as their character codes, 60 and 62.
  expect(statusBar(stopwatch.running())).toContain('秒表进行中（&#60;img src=x&#62;）')
})
