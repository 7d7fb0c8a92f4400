/*
 * Checks that late, repeated or failed replies cannot change who is linked. Most of the work is in
 * `withTwoPolls`, which starts a parent's code and holds two status replies open, so that a test
 * can act before `approve` releases them together. Time is the fake phone's clock, so nothing
 * really waits. The sign-out test needs no polls and builds its own linking.
 */
import { expect, test } from 'vitest'
import type { TeacherExchange } from '../../../identity/people.ts'
import { trainingPhone } from '../../../testing/test-training.ts'
import { createLinking } from './session.ts'

const PARENT: TeacherExchange = { role: 'parent', sessionToken: 'p', schoolId: 's1', parent: { id: 'p1' } }

/** A coach's phone on which two polls for a parent's code are under way. */
async function withTwoPolls(data: TeacherExchange) {
  // The launched phone already has a linked teacher, which lets the tests tell whether the coach
  // was kept or removed.
  const { phone, launch } = trainingPhone()
  const training = await launch()
  const polls: (() => void)[] = []
  const seen = { exchanges: 0 }
  const appLinkApi: typeof training.appLinkApi = {
    ...training.appLinkApi,
    start: async () => ({ success: true, data: { code: 'ABC234', verifier: 'v' } }),
    // Each call parks its answer in `polls` instead of replying, so both requests are still open
    // when approval comes.
    status: () =>
      new Promise((answer) => polls.push(() => answer({ success: true, data: { status: 'approved' } }))),
    async exchange() {
      seen.exchanges++
      return { success: true, data }
    },
  }
  const linking = createLinking({ ...training, appLinkApi }, new URLSearchParams('role=parent'))
  await linking.linkByCode()
  // Polls start every 2500 ms, so 5000 ms gives exactly two, at 2500 and at 5000.
  await phone.clock.advance(5000)
  expect(polls).toHaveLength(2)
  async function approve(): Promise<void> {
    for (const answer of polls) answer()
    await phone.clock.settle()
    // Covers the 500 ms pause between a successful exchange and the relaunch.
    await phone.clock.advance(5000)
  }
  return { training, linking, seen, approve }
}

// The first approval begins a new attempt, so the second poll finds itself outdated and stops
// before exchanging.
test('overlapping polls make one exchange, which locks the coach out and leads to the parent home', async () => {
  const { training, seen, approve } = await withTwoPolls(PARENT)
  await approve()
  expect(seen.exchanges).toBe(1)
  expect(training.identity.tokenStorage.getStorageSync('authToken')).toBeUndefined()
  expect(training.vault.trainingStorageReady()).toBe(false)
  expect(training.relaunches).toEqual(['/packages/parent/index'])
})

// Without a `parent` the exchange is refused before the coach's data is touched, so the teacher
// stays linked.
test('an exchange that names nobody links nobody', async () => {
  const { training, linking, approve } = await withTwoPolls({
    role: 'parent',
    sessionToken: 'p',
    schoolId: 's1',
  })
  await approve()
  expect(linking.view.value.message).toMatch(/^兑换结果未确认/)
  expect(training.identity.linkedTeacher()).toBeDefined()
  expect(training.relaunches).toEqual([])
})

test('a code of the role that was left is never exchanged', async () => {
  const { linking, seen, approve } = await withTwoPolls(PARENT)
  // Choosing a role stops the running attempt, so both held approvals arrive outdated.
  linking.chooseRole('teacher')
  await approve()
  expect(seen.exchanges).toBe(0)
})

// The logout fails in both cases and that failure is ignored. With no newer token the old one is
// removed, giving undefined; with 'newer' stored during the wait, the tokens differ and it stays.
test.each([undefined, 'newer'])('a sign-out spares only a link made meanwhile: %s', async (meanwhile) => {
  const training = await trainingPhone().launch()
  const { appStorage, tokenStorage } = training.identity
  // `signOut` looks for the token only under a stored role, so it would return early without this.
  appStorage.set('appLinkedRole', 'teacher')
  async function logout(): Promise<never> {
    if (meanwhile) tokenStorage.setStorageSync('authToken', meanwhile)
    throw new Error('timed out')
  }
  const appLinkApi = { ...training.appLinkApi, logout }
  await createLinking({ ...training, appLinkApi }, new URLSearchParams()).signOut()
  expect(tokenStorage.getStorageSync('authToken')).toBe(meanwhile)
})
