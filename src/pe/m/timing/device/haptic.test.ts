/*
 * Checks that a buzz takes one way and not both: through the app's bridge, or by the page's
 * vibration where there is no app.
 */
import { expect, test, vi } from 'vitest'
import { testApp, testPhone } from '../../../../kit/env/test-env.ts'
import { createHaptic } from './haptic.ts'

test('the app buzzes where there is one, else the page does', async () => {
  const buzzed = vi.fn()
  const vibrate = vi.fn()
  const phone = testPhone({ app: testApp({ methods: { haptic: (params) => void buzzed(params) } }) })
  createHaptic(phone.openTab().env, vibrate)('lap')
  await phone.clock.settle()
  expect(buzzed.mock.calls).toEqual([[{ kind: 'lap' }]])
  // Has to come before the second phone, which shares this mock.
  expect(vibrate).not.toHaveBeenCalled()
  createHaptic(testPhone().openTab().env, vibrate)('stop')
  expect(vibrate).toHaveBeenCalledWith([30, 50, 30])
})
