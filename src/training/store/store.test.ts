/*
 * Runs the whole store against a simulated phone and cloud, with a clock that the tests move by
 * hand. The cases concentrate on overlapping work: reads that are shared, changes that overtake
 * reads, answers that are lost, and a session that ends midway. They check the state left behind,
 * and often the number of requests or the exact toasts too, since a failure should be told once.
 */
import { describe, expect, test } from 'vitest'
import { signedIn } from '../../kit/env/test-env.ts'
import { DEFAULT_SCHEDULE } from '../catalogue/attendance-schedule.ts'
import { refusal } from '../testing/small-cloud.ts'
import { trainingPhone } from '../testing/test-training.ts'

/**
 * Each team has one member of its own, such as `a-1`, and an archived one that must not appear
 * among the member ids.
 */
const team = (id: string) => ({
  id,
  schoolId: 's1',
  members: [{ athleteId: `${id}-1` }, { athleteId: 'gone', status: 'archived' }],
})

/**
 * Starts a fresh world for each test and merges in what the launch gives, so no routes or state
 * carry over.
 */
async function linked() {
  const world = trainingPhone()
  return { ...world, ...(await world.launch()) }
}

describe('the store', () => {
  test('shares a read of the athletes, spares it for 30 seconds, and lets none take back a removal', async () => {
    const { store, cloud, phone } = await linked()
    cloud.routes['GET /athletes'] = () => ({ data: [{ id: 'x1' }, { id: 'x2' }] })
    cloud.routes['DELETE /athletes/x1'] = () => ({})
    // The second call is forced, yet it joins the read already running; together with the call
    // after it there is one request.
    await Promise.all([store.fetchAthletes(), store.fetchAthletes(true)])
    await store.fetchAthletes()
    expect(cloud.count('GET /athletes')).toBe(1)

    // At exactly 30 seconds the earlier read no longer spares a new one, hence the second request
    // expected below.
    await phone.clock.advance(30_000)
    phone.network.trouble = ({ method }) => (method === 'GET' ? { reply: 500 } : undefined)
    // The route goes on listing x1 even after the removal, so its absence at the end shows that
    // the read didn't bring it back.
    await phone.clock.until(Promise.all([store.fetchAthletes(), store.removeAthlete('x1')]))
    expect(cloud.count('GET /athletes')).toBe(2)
    expect(store.getState()).toMatchObject({ athletes: [{ id: 'x2' }], loading: false })
  })

  test('shares a running read of the teams, unless one has been changed since it began', async () => {
    const { store, teamsApi, cloud, phone } = await linked()
    cloud.routes['GET /teams'] = () => ({ data: [team('a')] })
    cloud.routes['POST /teams/a/members'] = () => ({})
    phone.network.trouble = ({ method }) => (method === 'GET' ? { reply: 500 } : undefined)
    const reads = [store.fetchTeams(), store.fetchTeams()]
    // The change falls between the first two calls and the third. The first two share one request,
    // and the third needs its own, which makes two.
    await teamsApi.addMembers('a', ['x1'])
    await phone.clock.until(Promise.all([...reads, store.fetchTeams()]))
    expect(cloud.count('GET /teams')).toBe(2)
    expect(store.teamsStatus.value).toBe('ready')
  })

  test('applies the newest choice of a team, keeps its members over a new list, and drops one that is gone', async () => {
    const { store, cloud, phone } = await linked()
    // Used up one reply per request: first a refusal, then a list with team b, then empty replies.
    const lists = [refusal(503), { data: [{ id: 'b', name: '篮球队' }] }]
    cloud.routes['GET /teams'] = () => lists.shift() ?? {}
    for (const id of ['a', 'b']) cloud.routes[`GET /teams/${id}`] = () => ({ data: team(id) })
    phone.network.trouble = ({ url }) => (url.endsWith('/a') ? { reply: 500 } : undefined)
    await phone.clock.until(Promise.all([store.setCurrentTeam('a'), store.setCurrentTeam('b')]))
    await phone.clock.until(store.fetchTeams())
    // The name comes from the list and the members from the detail, so neither read may simply
    // overwrite the other.
    expect(store.getState()).toMatchObject({
      currentTeam: { ...team('b'), name: '篮球队' },
      teamMemberIds: ['b-1'],
    })

    // No route exists for c. The choice has to be undone in the signals and in storage alike, or
    // the next start would find it again.
    await store.setCurrentTeam('c')
    expect(store.getState()).toMatchObject({ currentTeamId: null, teamStatus: 'idle' })
    expect(phone.storage.has('currentTeamId')).toBe(false)
  })

  test('without a network a team has its last members, for the same coach, and one never read can be left again', async () => {
    const { store, app, host, cloud, phone } = await linked()
    for (const id of ['a', 'b', 'c']) cloud.routes[`GET /teams/${id}`] = () => ({ data: team(id) })
    // Only a and b are read while the network works; c has a route but no remembered members.
    for (const id of ['a', 'b']) await store.setCurrentTeam(id)
    const outOfReach = { request: 'failed' } as const
    phone.network.trouble = () => outOfReach
    // c stands between the two known teams, to show that its error doesn't keep the teacher from
    // going on to b.
    for (const [id, teamStatus, teamMemberIds] of [
      ['a', 'ready', ['a-1']],
      ['c', 'error', []],
      ['b', 'ready', ['b-1']],
    ] as const) {
      await phone.clock.until(store.setCurrentTeam(id))
      expect(store.getState()).toMatchObject({ teamStatus, teamMemberIds })
    }

    // The last answer comes after five seconds.
    cloud.routes['GET /teams/a'] = () => ({ data: { ...team('a'), members: [{ athleteId: 'new' }] } })
    phone.network.trouble = () => ({ request: 5000 })
    void store.setCurrentTeam('a')
    // After 4 seconds the answer is still out and the remembered members show; 2 seconds later it
    // has passed the 5 second mark and replaces them.
    await phone.clock.advance(4000)
    expect(store.getState()).toMatchObject({ teamStatus: 'ready', teamMemberIds: ['a-1'] })
    await phone.clock.advance(2000)
    expect(store.getState()).toMatchObject({ teamStatus: 'ready', teamMemberIds: ['new'] })

    phone.network.trouble = () => undefined
    // Another user now signs in. The members of team a remembered for the first one must not serve
    // here, so the same choice ends in an error.
    app.snapshot = signedIn('a2', 's1', 2)
    await phone.clock.until(host.linkFromHost(true))
    phone.network.trouble = () => outOfReach
    await phone.clock.until(store.setCurrentTeam('a'))
    expect(store.getState()).toMatchObject({ user: { id: 'a2' }, teamStatus: 'error' })
  })

  test('calls a reply without success a failure', async () => {
    const { store, cloud, toasts } = await linked()
    for (const name of ['DELETE /teams/a', 'POST /parent-bindings/approve'])
      cloud.routes[name] = () => refusal(200)
    // Only this refusal brings a message, so the expected toasts are two fallback texts and then
    // the cloud's own words.
    cloud.routes['POST /teams'] = () => refusal(200, { message: '队名已存在' })
    expect([await store.removeTeam('a'), await store.approveParentBinding('p', 'x')]).toEqual([false, false])
    expect(await store.createTeam({ name: '田径队', sport: 'track' })).toBeNull()
    expect(toasts).toEqual(['删除失败', '操作失败', '队名已存在'])
  })

  test('reads again after a write that ended without an answer, and says so once', async () => {
    const { store, cloud, toasts, phone } = await linked()
    const [booked, status] = [[team('a')], { of: 'pending' }]
    // Carries out the change in the cloud and then fails the request, so the store can learn the
    // outcome only by reading again.
    const lost = (work: () => void) => () => {
      work()
      throw new TypeError('Failed to fetch')
    }
    cloud.routes['POST /teams/with-roster'] = lost(() => booked.unshift(team('new')))
    cloud.routes['DELETE /teams/a'] = lost(() => booked.pop())
    cloud.routes['POST /parent-bindings/approve'] = lost(() => Object.assign(status, { of: 'approved' }))
    cloud.routes['GET /teams'] = () => ({ data: booked })
    // The binding has no athlete id, so marking it locally could not match; the approved status
    // must come from the reread.
    cloud.routes['GET /parent-bindings'] = () => ({ data: [{ parentId: 'p', status: status.of }] })
    const create = () => store.createTeam({ name: '田径队', sport: 'track', includeAllAthletes: true })
    await phone.clock.until(create())
    expect(store.teams.value).toMatchObject([{ id: 'new' }, { id: 'a' }])
    await phone.clock.until(store.removeTeam('a'))
    expect(store.teams.value).toMatchObject([{ id: 'new' }])
    await phone.clock.until(store.approveParentBinding('p', 'x'))
    expect(store.parentBindings.value).toMatchObject([{ status: 'approved' }])
    // One toast for each of the three lost answers: the rereads add none.
    expect(toasts).toHaveLength(3)

    // Now the reread fails as well. The status shows the error, but only the write adds a toast,
    // which makes four.
    cloud.routes['GET /teams'] = () => refusal(500)
    await phone.clock.until(create())
    expect([store.teamsStatus.value, toasts.length]).toEqual(['error', 4])
  })

  test('makes one change of groups at a time, and reads them again after a refused move', async () => {
    const { store, cloud, toasts } = await linked()
    // One group has its athletes as JSON text and the other as a list, so both forms pass through
    // the conversion. The move below finds x1 only if the text was parsed.
    const groups = [
      { id: 'g1', athleteIds: '["x1"]' },
      { id: 'g2', athleteIds: ['x2'] },
    ]
    cloud.routes['POST /groups/generate'] = () => ({ data: groups })
    cloud.routes['POST /groups/move'] = () => refusal(409, { message: '分组已变化' })
    // Lists only g2, unlike the generated groups, so the final state proves that the refused move
    // led to a new read.
    cloud.routes['GET /groups'] = () => ({ data: groups.slice(1) })
    // The clearing starts while the generation is still running and is turned away without a
    // toast.
    expect(await Promise.all([store.generateGroups('sprint', 4), store.clearGroups()])).toEqual([true, false])
    expect(await store.moveAthlete('g1', 'x1', 'down')).toBe(false)
    expect(toasts).toEqual(['分组完成', '分组已变化'])
    expect(store.groups.value).toMatchObject([{ id: 'g2' }])
  })

  test('keeps nothing of a school whose session is cleared, nor what was under way', async () => {
    const { store, session, cloud, toasts } = await linked()
    cloud.routes['GET /athletes'] = () => ({ data: [{ id: 'x1' }] })
    // Set apart from the default first, since otherwise the expected schedule would not prove a
    // reset.
    store.setState({ schedule: { ...DEFAULT_SCHEDULE, morning: DEFAULT_SCHEDULE.afternoon } })
    const reading = store.fetchAthletes()
    // The session ends while the athletes are still being read; the late answer must neither fill
    // the list nor raise a toast.
    session.clearAppSession()
    await reading
    expect(store.getState()).toMatchObject({ athletes: [], loading: false, schedule: DEFAULT_SCHEDULE })
    expect(toasts).toEqual([])
  })

  test('standing alone, signs in by code, joins the school of a waiting invitation, and goes home on a 401', async () => {
    // Stored values are JSON text, hence the inner quotes. The code has 6 characters and so passes
    // the check for old links.
    const { open, cloud, phone } = trainingPhone({ browser: true, local: { pendingInvite: '"ABC123"' } })
    // The sign-in brings no schools, so the s2 expected below can only come from the invitation.
    cloud.routes['POST /auth/wx-login'] = () => ({ data: { token: 'own', user: { id: 'a1' }, schools: [] } })
    cloud.routes['POST /schools/join-share'] = () => ({ data: { school: { id: 's2', name: '青禾' } } })
    cloud.routes['GET /athletes'] = () => ({ data: [] })
    cloud.routes['GET /teams'] = () => refusal(401)
    const device = { signInCode: async () => 'code', copyText: async () => undefined }
    const { store, toasts, relaunches } = open({ env: { INTEGRATED_TRAINING: false, device } })
    expect(await store.ensureAuth()).toBe(true)
    expect(toasts).toEqual(['已加入「青禾」'])
    expect([phone.storage.get('authToken'), store.currentSchoolId.value]).toEqual(['"own"', 's2'])

    // The 401 must remove the stored token and lead home exactly once.
    await store.fetchTeams()
    expect([phone.storage.get('authToken'), relaunches]).toEqual([undefined, ['/pages/home/index']])
  })
})
