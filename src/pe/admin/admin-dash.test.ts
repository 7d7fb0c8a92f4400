import { expect, test } from 'vitest'
import type { KeyStore } from '../../kit/env/env.ts'
import { testPhone } from '../../kit/env/test-env.ts'
import { createAdminDash } from './create-admin-dash.ts'

/**
 * Only the query part of an address is recorded. The typed key has blanks around it, which login
 * trims away.
 */
async function loggedIn(store: Partial<KeyStore> = {}) {
  const { clock, session } = testPhone().openTab().env
  const cloud = { answer: async () => Response.json({}), asked: [] as string[] }
  const dash = createAdminDash({
    clock,
    session: { ...session, ...store },
    gate: undefined,
    fetch(address) {
      cloud.asked.push(new URL(address).search)
      return cloud.answer()
    },
  })
  await dash.login(' first ')
  return { dash, cloud }
}

// An undefined code means the call succeeded. The second and third rows show that status 200 is
// not enough: the receipt must name the same id and say it is read.
test.each([
  [200, { success: true, id: 7, is_read: 1 }, undefined],
  [200, { success: true, id: 8, is_read: 1 }, 'invalid_receipt'],
  [200, { success: true, id: 7, is_read: 0 }, 'invalid_receipt'],
  [500, { code: 'not_configured' }, 'not_configured'],
  [403, { error: 'unauthorized' }, 'unauthorized'],
  [404, {}, 'not_found'],
  [500, [], 'server_error'],
])('marking feedback, answered %i %j, is %s', async (status, body, code) => {
  const { dash, cloud } = await loggedIn()
  cloud.answer = async () => Response.json(body, { status })
  const result = await dash.markFeedbackRead('7')
  expect(result.ok ? undefined : result.code).toBe(code)
})

// The refusal bears the epoch of the first keeping, and the second login has raised it since, so
// the new key stays.
test('a refusal of an earlier key leaves the newer one', async () => {
  const { dash, cloud } = await loggedIn()
  cloud.answer = async () => Response.json({}, { status: 401 })
  const refusal = await dash.fetchUsers()
  cloud.answer = async () => Response.json({})
  await dash.login('second')
  expect([!refusal.ok && dash.invalidateIfCurrent(refusal), dash.getAdminKey()]).toEqual([false, 'second'])

  // Logging out while the third login still waits makes its answer stale, even though the cloud
  // accepts the key.
  const late = dash.login('third')
  dash.logout()
  expect([await late, dash.isLoggedIn()]).toEqual([{ ok: false, code: 'stale_session' }, false])
})

test('a tab that cannot store the key works on, and queries stay within their bounds', async () => {
  const set = () => {
    throw new Error('full')
  }
  const { dash, cloud } = await loggedIn({ set })
  await dash.fetchUsers(undefined, -3)
  await dash.fetchFeedback({ limit: 1000, is_read: '0' })
  await dash.fetchFeedback({ limit: 'many', is_read: 2 })
  expect(cloud.asked).toEqual(['?limit=1', '?limit=20&offset=0', '?limit=500&is_read=0', '?limit=50'])
})
