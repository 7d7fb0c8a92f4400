/*
 * Drives the training routes of a test cloud by calls alone and checks the replies, covering
 * result corrections, growth, team attendance, sign-in and joining a school. Each test opens its
 * own cloud, but the calls within a test build on one another, so their order matters.
 */
import { expect, test } from 'vitest'
import { otherTeacher, trialAccess } from '../../owners.ts'
import { bearer, testCloud } from '../testing.ts'

/**
 * The client id stays the same unless `more` replaces it, so a second `jump` speaks of the same
 * result.
 */
const jump = (score: number, more = {}) => ({
  athleteId: 'athlete-1',
  event: 'high_jump',
  score,
  clientRecordId: 'cr-1',
  ...more,
})

test('knows a result again, corrects it only from what it holds, and forgets its best when it is revoked', async () => {
  const { call } = await testCloud()
  const send = (...items: object[]) => call('POST /records/batch', { items })
  // States what the sender believes the cloud holds; a correction is accepted only if that is
  // true.
  const from = (score: number) => ({
    previousContent: { athleteId: 'athlete-1', event: 'high_jump', score, date: null },
  })
  const bests = async () => (await call<{ eventPbs: object }[]>('GET /athletes')).data[0]?.eventPbs

  expect(await send(jump(1.2))).toMatchObject({ count: 1, skipped: 0, updated: 0 })
  expect(await send(jump(1.3, from(1.2)))).toMatchObject({ count: 0, updated: 1 })
  // The cloud already holds 1.3, so a repeated correction is skipped and not taken for a conflict.
  expect(await send(jump(1.3, from(1.2)))).toMatchObject({ skipped: 1, updated: 0 })
  // The correction starts from 1.2 while 1.3 is held. The valid new result beside it must be
  // refused too.
  expect(await send(jump(2, { clientRecordId: 'cr-2' }), jump(1.4, from(1.2)))).toMatchObject({
    code: 'RECORD_CONFLICT',
  })
  expect(await send(jump(-1))).toMatchObject({ status: 422 })
  // Still 1.3: neither the 2 from the refused batch nor the negative score was kept.
  expect(await bests()).toMatchObject({ high_jump: 1.3 })

  const [newest] = (await call<{ id: number }[]>('GET /records?limit=1')).data
  await call(`DELETE /records/${newest?.id}`)
  expect(await bests()).not.toHaveProperty('high_jump')
})

test("measures growth in the item's direction, and not at all without one", async () => {
  const { call } = await testCloud()
  const item = { sport: 'track', label: '折返跑', unit: '秒', inputType: 'time', higherBetter: false }
  const { key } = (await call<{ key: string }>('POST /sports/items', item)).data
  const items = [20, 18].map((score) => ({ athleteId: 'athlete-1', event: key, score }))
  await call('POST /records/batch', { items })
  const growth = async () =>
    (await call<{ series: object[] }>(`GET /records/stats?subEvent=${key}`)).data.series

  expect(await growth()).toMatchObject([{ first: 20, last: 18, best: 18, improvementPct: 10 }])
  // The results outlive their item, but without its direction there is no best and no improvement.
  await call(`DELETE /sports/items/${key}`)
  expect(await growth()).toMatchObject([{ best: null, improvementPct: null, directionKnown: false }])
})

test("sums up a team's attendance without the marks of other teams", async () => {
  const { call } = await testCloud()
  // The mark of `athlete-13` must stay out: the team has 2 of 3 present, which is 66.7, while all
  // four marks would give 50.
  const marks = { 'athlete-1': 'on_time', 'athlete-2': 'late', 'athlete-3': 'absent', 'athlete-13': 'absent' }
  const items = Object.entries(marks).map(([athleteId, status]) => ({ athleteId, status }))
  await call('POST /attendance/batch', { items })
  expect((await call('GET /attendance/stats?period=week&teamId=team-track')).data).toMatchObject({
    totals: { total: 3, late: 1, absent: 1, rate: 66.7 },
    roster: { total: 24 },
    dailyTrend: { length: 1 },
  })
})

test('signs in by a code once, and tells a teacher who joins a school again', async () => {
  const { call, control } = await testCloud()
  const code = control.signInCode(otherTeacher)
  const signIn = () => call<{ token: string }>('POST /auth/wx-login', { code })
  const colleague = bearer((await signIn()).data.token)
  expect(await signIn()).toMatchObject({ status: 401 })

  const join = () => call('POST /schools/join-share', { code: trialAccess.schoolInvite }, colleague)
  // The first joining carries no message; the second does.
  expect([(await join())['message'], (await join())['message']]).toEqual([undefined, expect.any(String)])
  expect(await call('POST /settings', { key: 'scoreThresholds', value: '{}' }, colleague)).toMatchObject({
    status: 403,
  })
})
