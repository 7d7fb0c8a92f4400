/*
 * Tests the cloud from the outside: a test builds its own cloud, sends requests and compares
 * statuses or envelopes. They cover access to a school's data, batches and their replays, worn
 * badges and the operator API. Where a request is not the way to set the scene, they reach in
 * through the tables, the control or the settings.
 */
import { expect, test } from 'vitest'
import { cloudDay, DAY_MS } from '../../src/kit/time/cloud-days.ts'
import { otherTeacher, parentOwner } from '../owners.ts'
import { memberships } from './accounts/tables.ts'
import { bearer, testCloud } from './testing.ts'

const mark = (status: string, athleteId = 'athlete-1') => ({ athleteId, status })
const BATCH = 'POST /attendance/batch-session-v2'

test('lets only teachers of the school at its data, and a viewer only read', async () => {
  const { call, control, withWorld } = await testCloud()
  const colleague = bearer(control.tokenFor(otherTeacher))
  // The colleague becomes a viewer in all their schools before the first request, which is why the
  // same person may read below (200) but not write (403).
  withWorld(({ db }) => {
    for (const row of db(memberships).where(({ accountId }) => accountId === otherTeacher.accountId)) {
      db(memberships).put({ ...row, role: 'viewer' })
    }
  })
  // The expected statuses stand in the order of these calls, so a call that is added or moved
  // needs its status moved with it.
  const replies = await Promise.all([
    call('GET /teams', undefined, bearer('a.b.c')),
    call('GET /teams', undefined, bearer(control.tokenFor(parentOwner))),
    call('GET /teams', undefined, { ...colleague, 'x-school-id': 's2' }),
    call('GET /teams', undefined, colleague),
    call('POST /attendance/batch', { items: [mark('late')] }, colleague),
    call('GET /teams/team-track', undefined, { 'x-school-id': 's2' }),
    call('POST /attendance/batch', { items: [{ ...mark('leave'), reason: '感冒' }] }),
  ])
  expect(replies.map(({ status }) => status)).toEqual([401, 403, 403, 200, 403, 404, 422])
})

test('books a batch whole or not at all, and once under its id, also after a restart', async () => {
  const { call, restart } = await testCloud()
  const send = (id: string, ...items: object[]) =>
    call(BATCH, { items, session: 'afternoon' }, { 'x-operation-id': id })
  // One day beyond 30 days back. It travels with a mark that is fine by itself, to show that one
  // bad row keeps the whole batch out.
  const tooOld = { ...mark('late', 'athlete-2'), date: cloudDay(Date.now() - 31 * DAY_MS) }

  expect(await send('one', mark('late'), tooOld)).toMatchObject({ status: 422 })
  // The same id serves for two failed tries and then a good one: a batch that was not booked does
  // not use its id up.
  expect(await send('one', mark('late', 'stranger'))).toMatchObject({ foreignIds: ['stranger'] })
  expect(await call('GET /attendance')).toMatchObject({ data: [] })

  // Compared exactly, so a `replayed` in this first reply would fail the test.
  expect(await send('one', mark('late'))).toEqual({
    status: 200,
    success: true,
    count: 1,
    session: 'afternoon',
  })
  // This overwrites the afternoon's `late` under a new id. The replay of `one` after the restart
  // must repeat its old reply without booking `late` again, so the list still ends with `leave`.
  await send('two', mark('leave'))
  await call('POST /attendance/batch', { items: [mark('absent')] })
  restart()
  expect(await send('one', mark('late'))).toMatchObject({ count: 1, replayed: true })
  // A known id with other contents is a conflict, not a replay.
  expect(await send('one', mark('absent'))).toMatchObject({ status: 409 })
  expect((await call('GET /attendance')).data).toMatchObject([
    { session: 'afternoon', status: 'leave' },
    { session: 'morning', status: 'absent' },
  ])
})

test('lets a teacher wear what they have earned, and remembers it', async () => {
  const { call, restart } = await testCloud()
  const wear = async (badgeId: string) => (await call('POST /commerce/badges/wear', { badgeId }))['code']
  // `match_master` exists but is not owned. `constructor` is no badge, yet a lookup in a plain
  // object would find something under that name.
  expect([await wear('match_master'), await wear('constructor')]).toEqual([
    'BADGE_NOT_OWNED',
    'BADGE_NOT_FOUND',
  ])
  await wear('sample_one')
  restart()
  expect((await call('GET /commerce/badges')).data).toMatchObject({
    wornBadgeId: 'sample_one',
    badges: { length: 12 },
  })
})

test('opens the operator API only to the key that it was given', async () => {
  const { call, settings } = await testCloud()
  const key = { 'x-admin-key': 'the key' }
  // No key is set yet, and the 503 tells that state from the 401 for a wrong key.
  expect(await call('GET /feedback', undefined, { 'x-admin-key': '' })).toMatchObject({ status: 503 })
  settings.adminKey = 'the key'
  expect(await call('GET /feedback', undefined, { 'x-admin-key': 'a key' })).toMatchObject({ status: 401 })

  // Of 20 users, an offset of 15 leaves 5, though the limit would allow 15.
  expect((await call('GET /admin/dashboard/users?limit=15&offset=15', undefined, key)).data).toMatchObject({
    summary: { total_users: 20 },
    users: { length: 5 },
  })
  expect(await call('PUT /feedback/2/read', undefined, key)).toMatchObject({
    success: true,
    id: 2,
    is_read: 1,
  })
  // The limit cuts the items to one, while the total still counts both unread entries.
  expect(await call('GET /feedback?limit=1&is_read=0', undefined, key)).toMatchObject({
    total: 2,
    items: [{ id: 4 }],
  })
  await call('POST /standards/admin/promote', { entry_id: '2' }, key)
  await call('POST /standards/admin/clear-suspect', { entry_id: '2' }, key)
  expect(await call('GET /standards/admin/pool', undefined, key)).toMatchObject({
    groups: [{ items: [{ promoted: false }, { promoted: true, status: 'active' }] }, {}],
  })
})
