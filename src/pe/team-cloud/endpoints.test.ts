import { expect, test } from 'vitest'
import { schoolDb } from '../../../stand-ins/cloud/ground/school-rows.ts'
import { testCloud } from '../../../stand-ins/cloud/testing.ts'
import { addAthlete } from '../../../stand-ins/cloud/training/athletes.ts'
import { CLOUD_API } from '../../kit/cloud-api.ts'
import { testPhone } from '../../kit/env/test-env.ts'
import { createTeamCloud, type TeamCloud } from './create-team-cloud.ts'

function signedInPage(
  answer: (url: string, init: RequestInit) => Response | Promise<Response>,
  token = 'token',
) {
  // The phone's clock starts at the real time, and the client takes its today from that clock.
  const phone = testPhone({ fetch: answer, now: Date.now() })
  const client = createTeamCloud(phone.openTab().env)
  client.setSession(token, 's1', 0, 'a1')
  return { client, sent: phone.network.sent }
}

async function pageWithCloud() {
  const cloud = await testCloud()
  // The client builds its usual addresses, and only the origin is swapped on the way out. The
  // token must come from this cloud, which would not know the default one.
  const page = signedInPage(
    (url, init) => fetch(url.replace(CLOUD_API, cloud.origin), init),
    cloud.control.tokenFor(),
  )
  return { ...page, cloud }
}

test('loads the teams, and keeps its copy when the cloud refuses a list or a team', async () => {
  const { cloud, client } = await pageWithCloud()
  const config = await client.loadTeamConfig()
  expect(config.teams).toMatchObject({
    teams: { length: 3 },
    members: { length: 47 },
    sessions: { length: 4 },
  })
  // First the list fails, then the details of one team. Either must fail the whole load, since a
  // partial result would look like teams that had been removed.
  for (const path of ['/teams', '/teams/team-runners']) {
    cloud.control.failNext(503, path)
    await expect(client.loadTeamConfig()).rejects.toMatchObject({ code: 'HTTP_503' })
  }
  // The failed loads must leave the earlier copy as it was.
  expect(client.cachedTeamConfig()).toEqual(config)
  // Unlike the full load, `getTeams` answers a refusal with an empty list, so its caller cannot
  // tell that from having no teams.
  cloud.control.failNext(503)
  expect(await client.getTeams()).toEqual([])

  expect(await client.loadCatalog()).toMatchObject({ high_jump: { higherBetter: true, unit: '米' } })
  // The copy of the teams belongs to the session and is gone under another account, while the
  // catalog of events stays.
  client.setSession('another', 's1', 0, 'a2')
  expect([client.cachedTeamConfig(), client.cachedCatalog()]).toEqual([null, expect.any(Object)])
})

test('a team that comes without its details is not taken for one without members', async () => {
  // The list names one team, but the request for its details succeeds with null. Taken as an empty
  // team, it would hide the members without any error.
  const { client } = signedInPage((url) =>
    Response.json({ success: true, data: url.endsWith('/teams') ? [{ id: 't1', name: '田径队' }] : null }),
  )
  await expect(client.loadTeamConfig()).rejects.toMatchObject({ code: 'ATHLETE_READ_INCOMPLETE' })
  // An incomplete load must not leave a copy behind either.
  expect(client.cachedTeamConfig()).toBeNull()
})

test('writes athletes, members, plans, arrivals and results, and reads them back', async () => {
  const { client } = await pageWithCloud()
  const athlete = { name: '沈嘉禾', event: 'jump', initialScore: 4 }
  const { id } = (await client.createAthlete(athlete, 'athlete-0001')) as { id: string }
  // Two ids are sent, but only one counts as added.
  expect(await client.addTeamMembers('team-track', [id, 'athlete-1'])).toMatchObject({ added: 1 })
  const found = await client.getAthletes({ teamId: 'team-track', search: '嘉禾' })
  expect(found).toMatchObject([athlete])
  expect(found[0]).not.toHaveProperty('facePhotoUrl')

  const sessions = [{ seq: 1, date: '2099-01-01', timeStart: '16:00', timeEnd: '17:00' }]
  await client.submitPlansBatch([{ teamId: 'team-track', name: '冬训', sessions }], 'plans-1')
  expect(await client.getPlans()).toMatchObject([{ name: '冬训' }])

  // The mark is sent without a day and read back under the client's today, so client and cloud
  // must agree on the date.
  await client.checkIn([{ athleteId: id, status: 'leave' }])
  expect(await client.getAttendanceDay(client.todayStr())).toEqual({ [id]: 'leave' })
  await client.submitRecord({ athleteId: id, score: 4.2, event: 'long_jump' })
  expect(await client.getRecordsPage(1, 0)).toMatchObject([{ athleteId: id, score: 4.2 }])
  expect(await client.getSchools()).toEqual([
    { schoolId: 's1', name: '青禾小学' },
    { schoolId: 's2', name: '河湾小学' },
  ])
})

test('reads removed athletes page by page', async () => {
  const { cloud, client, sent } = await pageWithCloud()
  const athlete = { name: '甲', event: 'jump', initialScore: 4 } as const
  // The athletes are put straight into the cloud's data and removed by direct calls, so `sent`
  // counts only the client's own reads.
  const ids = cloud.withWorld(({ db, now }) =>
    Array.from({ length: 51 }, () => addAthlete(schoolDb(db, 's1'), now, athlete).id),
  )
  for (const id of ids) await cloud.call(`DELETE /athletes/${id}`)
  const { data, serverTime } = await client.getRemovedAthletes(-5)
  // The 51 athletes arrive in two requests, in the order of their removal and with none lost or
  // doubled where the pages meet.
  expect([data.map(({ id }) => id), sent.length]).toEqual([ids, 2])
  // A start just after the reported time finds nothing, so that time can serve as the start of the
  // next read.
  expect((await client.getRemovedAthletes(serverTime + 1)).data).toEqual([])
})

// Cases without a reply have bad input, such as a date without leading zeros or an id with a dot,
// and must fail before anything is sent. The others get a reply that claims success but has the
// wrong shape or no proper end.
test.each<[string, (client: TeamCloud) => Promise<unknown>, object | undefined]>([
  ['PAGE_INVALID', (client) => client.getRecordsPage(101, 0), undefined],
  ['DATE_INVALID', (client) => client.getAttendanceDay('2026-9-1'), undefined],
  ['SESSION_INVALID', (client) => client.submitAttendanceBatch([], 'id', { session: '' }), undefined],
  ['OP_ID_REQUIRED', (client) => client.submitPlansBatch([], ''), undefined],
  ['OPERATION_ID_REQUIRED', (client) => client.createAthlete({}, 'athlete.1'), undefined],
  ['PAGE_UNAVAILABLE', (client) => client.getRecordsPage(1, 0), { data: [{}, {}] }],
  ['ATHLETE_READ_INCOMPLETE', (client) => client.getAthletes(), { data: {} }],
  ['REMOVED_INCOMPLETE', (client) => client.getRemovedAthletes(0), { data: [] }],
  [
    'REMOVED_INCOMPLETE',
    (client) => client.getRemovedAthletes(0),
    { data: [], truncated: true, nextCursor: 'c' },
  ],
])('fails with %s', async (code, work, reply) => {
  // The same reply answers every request, so in the last case the list never ends, and the client
  // must give up instead of asking on.
  const { client, sent } = signedInPage(() => Response.json({ success: true, ...reply }))
  await expect(work(client)).rejects.toMatchObject({ code })
  // Shows on which side the failure arose: nothing sent for bad input, at least one request for a
  // bad reply.
  expect(sent.length > 0).toBe(reply !== undefined)
})

test('sends marks without their reasons, and tells when the cloud does not confirm the half day', async () => {
  // The reply succeeds but names no half day, which is why `sessionAck` comes out false although
  // the marks were accepted.
  const { client, sent } = signedInPage(() => Response.json({ success: true }))
  const marks = [{ athleteId: 'x', status: 'leave', date: '', reason: '感冒' }]
  expect(await client.submitAttendanceBatch(marks, 'id', { session: 'afternoon' })).toMatchObject({
    sessionAck: false,
  })
  // Compared as exact text, so an added field shows at once. The reason stays on the phone, and
  // the empty date is left out.
  expect(sent[0]?.body).toBe('{"items":[{"athleteId":"x","status":"leave"}],"session":"afternoon"}')
})

test('reads the first mark of each athlete in the half day, whatever their ids', async () => {
  // The first mark has neither status nor half day: it reads as on_time and belongs to the
  // morning. Both ids are names that plain objects already have, so a careless lookup would find
  // them before any mark was stored.
  const data = [
    { athleteId: '__proto__' },
    { athleteId: '__proto__', status: 'late', session: 'afternoon' },
    { athleteId: 'constructor', status: 'leave', session: 'afternoon' },
  ]
  const { client } = signedInPage(() => Response.json({ success: true, data }))
  // Object.entries lists own keys only, so '__proto__' appears only if it was stored as an
  // ordinary key.
  const read = async (session?: string) =>
    Object.entries(await client.getAttendanceDay('2026-09-17', session)).join(' ')
  // Without a half day the first mark of an athlete wins, so the later 'late' is passed over.
  expect(await read()).toBe('__proto__,on_time constructor,leave')
  expect(await read('morning')).toBe('__proto__,on_time')
  // The mark without a half day is left out here, so the second one of the same athlete counts.
  expect(await read('afternoon')).toBe('__proto__,late constructor,leave')
})
