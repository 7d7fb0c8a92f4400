/*
 * Tests how a child's invite code runs out, by use and by age. Codes are made by the teacher's
 * route, used by two parents and then looked up again.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '../../../../src/kit/time/cloud-days.ts'
import { parentOwner } from '../../../owners.ts'
import { accounts, memberships } from '../../accounts/tables.ts'
import { bearer, testCloud } from '../../testing.ts'

test('a child’s code serves two parents, for seven days', async () => {
  const cloud = await testCloud()
  const newCode = async () =>
    (await cloud.call<{ code: string }>('POST /athletes/athlete-2/parent-invite')).data.code
  const verdict = async (code: string) => (await cloud.call('POST /parent/resolve-code', { code })).data
  // The second parent needs an account and a membership before a token can act for them, so both
  // are put into the store directly.
  cloud.withWorld(({ db }) => {
    db(accounts).put({ id: 'p2', role: 'parent', name: '爸爸', phone: null, password: null, closed: false })
    db(memberships).add({ schoolId: parentOwner.workspaceId, accountId: 'p2', role: 'parent' })
  })
  // The second code is never used, so that its later refusal can only come from its age.
  const [used, kept] = [await newCode(), await newCode()]
  for (const accountId of [parentOwner.accountId, 'p2']) {
    const token = cloud.control.tokenFor({ ...parentOwner, accountId })
    await cloud.call('POST /parent/bind-by-code', { code: used }, bearer(token))
  }
  expect(await verdict(used)).toEqual({ valid: false, reason: 'exhausted' })
  expect(await verdict('NOSUCH')).toEqual({ valid: false, reason: 'invalid' })
  expect(await verdict(kept)).toMatchObject({ valid: true, schoolName: '青禾小学' })
  // The clock moves last, since the check before it needs the same code still valid.
  cloud.setTime(Date.now() + 8 * DAY_MS)
  expect(await verdict(kept)).toEqual({ valid: false, reason: 'expired' })
})
