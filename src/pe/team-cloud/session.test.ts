/*
 * Runs the whole team-cloud client against a simulated phone whose clock, network and storage the
 * tests control. `openPage` builds it from a table of replies by path, and a test moves the clock,
 * disturbs the network or changes a reply to reach the moment it is about. Together the tests
 * follow a session from its opening, by a stored token, an app ticket or a password, to its end by
 * time, by a 401 or by a newer session.
 */
import { expect, test, vi } from 'vitest'
import { testApp, testPhone } from '../../kit/env/test-env.ts'
import { createTeamCloud } from './create-team-cloud.ts'

type Replies = Record<string, [status: number, body: object]>

const ok = (data: unknown): Replies[string] => [200, { success: true, data }]
/**
 * Names no expiry and has blanks around the account id, so that the default lifetime and the
 * trimming show in the result.
 */
const opened = { sessionToken: 'new', schoolId: 's1', accountId: ' a1 ' }

/** A page whose cloud answers by path: over `fetch`, or through an app that rejects all but 2xx. */
function openPage(replies: Replies, road: 'fetch' | 'app' = 'fetch') {
  const replyTo = (url: string) => replies[new URL(url).pathname.slice('/api'.length)] ?? [404, {}]
  const h5Ticket = vi.fn((): Record<string, unknown> | string => ({
    ticket: 't',
    expiresAt: phone.clock.now() + 9,
  }))
  const phone = testPhone({
    app: testApp({ methods: { h5Ticket } }),
    fetch: (url) => Response.json(replyTo(url)[1], { status: replyTo(url)[0] }),
    ...(road === 'app' && {
      // The body of a rejected reply is text here, so the client has to find it in the error and
      // parse it.
      http({ url }) {
        const [status, data] = replyTo(url)
        if (status !== 200) throw { status, data: JSON.stringify(data) }
        return { status, data }
      },
    }),
  })
  const tab = phone.openTab()
  const onExpired = vi.fn()
  return { phone, tab, h5Ticket, onExpired, cloud: createTeamCloud(tab.env, { onExpired }) }
}

test('a session lasts to its last millisecond, and takes the copy of its teams along', async () => {
  const { phone, tab, cloud } = openPage({})
  // The account id 7 is no string, so it is stored as empty. After 5 ms the clock equals
  // `expiresAt` and the session still holds; after 6 ms reading it removes it.
  cloud.setSession('token', 's1', phone.clock.now() + 5, 7)
  tab.session.set('pe-team-cloud-cfg:s1', '{}')
  await phone.clock.advance(5)
  expect(cloud.getSession()).toMatchObject({ token: 'token', accountId: '' })
  await phone.clock.advance(1)
  expect([cloud.getSession(), phone.storage.size, tab.session.size]).toEqual([null, 0, 0])
})

test.each(['fetch', 'app'] as const)(
  'over %s a 401 ends the session that asked, and no later one',
  async (road) => {
    const { cloud, onExpired } = openPage({ '/teams': [401, {}] }, road)
    cloud.setSession('token', 's1')
    const asking = cloud.getTeams()
    // With the same token and school the stored fields do not differ, so just the counter in
    // `sessions` shows that the session was replaced. The first 401 therefore ends as
    // `SESSION_CHANGED`, and the second clears the session.
    cloud.setSession('token', 's1')
    await expect(asking).rejects.toMatchObject({ code: 'SESSION_CHANGED' })
    await expect(cloud.getTeams()).rejects.toMatchObject({ code: 'SESSION_EXPIRED' })
    await expect(cloud.getTeams()).rejects.toMatchObject({ code: 'NO_SESSION' })
    expect(onExpired).toHaveBeenCalledTimes(1)
  },
)

test.each(['fetch', 'app'] as const)('over %s silence is a network failure after 20 s', async (road) => {
  const { phone, cloud } = openPage({}, road)
  cloud.setSession('token', 's1')
  // No answer comes, so the client's own timer has to end the request. The session stays, since
  // silence says nothing about it.
  phone.network.trouble = () => ({ request: 'lost' })
  const failed = vi.fn()
  cloud.getTeams().catch(failed)
  await phone.clock.advance(19_999)
  expect(failed).not.toHaveBeenCalled()
  await phone.clock.advance(1)
  expect(failed.mock.lastCall?.[0]).toBeInstanceOf(TypeError)
  expect(cloud.hasCloudSession()).toBe(true)
})

test('asks the app for one ticket at a time, and unforced for one in 10 s', async () => {
  const { phone, cloud, h5Ticket } = openPage({ '/app-account/h5-exchange': ok(opened) })
  h5Ticket.mockReturnValueOnce('SIGNED_OUT')
  await expect(cloud.acquireNativeSession()).rejects.toMatchObject({ code: 'NATIVE_SIGNED_OUT' })
  await expect(cloud.acquireNativeSession()).rejects.toMatchObject({ code: 'NATIVE_COOLDOWN' })
  const session = {
    token: 'new',
    schoolId: 's1',
    accountId: 'a1',
    expiresAt: phone.clock.now() + 29 * 86_400_000,
  }
  // Forced calls pass over the cooldown, and these two share one request to the app. With the
  // signed-out answer before, that makes two tickets asked for in all.
  expect(await Promise.all([cloud.acquireNativeSession(true), cloud.acquireNativeSession(true)])).toEqual([
    session,
    session,
  ])
  expect(h5Ticket).toHaveBeenCalledTimes(2)
  expect(phone.storage.get('pe-teacher-session')).toBe(JSON.stringify(session))
})

// The second row brings complete session data, which must not be used because `success` is false.
// The last one shows that the acceptance callback has to give exactly true, not something truthy.
test.each<[string, Replies[string], unknown]>([
  ['SESSION_EXPIRED', [401, {}], true],
  ['EXCHANGE_FAILED', [200, { success: false, data: opened }], true],
  ['NOT_TEACHER', ok({ ...opened, role: 'parent' }), true],
  ['SESSION_STALE', ok(opened), 'yes'],
])('an exchange that ends with %s stores nothing', async (code, reply, accepted) => {
  const { phone, cloud } = openPage({ '/app-account/h5-exchange': reply })
  await expect(cloud.exchangeH5Ticket('t', () => accepted)).rejects.toMatchObject({ code })
  expect(phone.storage.size).toBe(0)
})

test('a password sign-in enters the only school, waits for one choice among several, and can be cancelled', async () => {
  const replies: Replies = { '/auth/password/session': ok(opened) }
  const { cloud } = openPage(replies)
  const login = (...ids: string[]) => {
    replies['/auth/password/login'] = ok({ loginTicket: 't', schools: ids.map((schoolId) => ({ schoolId })) })
    return cloud.loginWithPassword('13800000001', 'secret')
  }
  expect(await login()).toMatchObject({ ok: false, code: 'NO_SCHOOL' })
  expect(await login('s1', 's2')).toMatchObject({ ok: true, needsSchoolSelection: true })
  // The first choice takes the ticket at once, so the second finds none; the cancellation then
  // makes the first one's reply stale.
  const choosing = cloud.selectLoginSchool('s1')
  const again = cloud.selectLoginSchool('s2')
  cloud.cancelPasswordLogin()
  await expect(again).rejects.toMatchObject({ code: 'TICKET_INVALID' })
  await expect(choosing).rejects.toMatchObject({ code: 'LOGIN_STALE' })
  expect(cloud.hasCloudSession()).toBe(false)
  expect([(await login('s1')).ok, cloud.hasCloudSession()]).toEqual([true, true])
})

test('a rename never rejects, and leaves the session alone', async () => {
  const { phone, cloud } = openPage({
    '/auth/password/name': [401, { code: 'AUTH_REQUIRED', message: '过期' }],
  })
  cloud.setSession('token', 's1')
  expect(await cloud.renameProfile('王老师')).toEqual({ ok: false, code: 'AUTH_REQUIRED', message: '过期' })
  phone.network.trouble = () => ({ request: 'failed' })
  expect(await cloud.renameProfile('王老师')).toMatchObject({ code: 'NETWORK_ERROR' })
})
