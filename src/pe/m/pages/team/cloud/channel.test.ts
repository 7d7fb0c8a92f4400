/*
 * Runs the team page's attendance and results against a test cloud whose requests can be made to
 * fail or lose their reply. Each test opens a page through coach, changes the clock, the account
 * or the page where its case needs that, and compares what the draft holds with what was sent or
 * stored. The failure controls act on the next matching request, so they are set just before the
 * submission they are meant for.
 */
import { expect, test } from 'vitest'
import { records } from '../../../../../../stand-ins/cloud/training/tables.ts'
import { CLOUD_API } from '../../../../../kit/cloud-api.ts'
import { coach } from '../testing/open-team.ts'

const BATCH = '/attendance/batch-session-v2'
const HOUR_MS = 3_600_000

// Request A fails and the draft then changes, so A is on offer. Its correction B arrives but the
// reply is lost: B hides A, and B itself is hidden as the draft's own.
test('no earlier request is offered while a correction of it is unconfirmed', async () => {
  const { open, control, stored } = await coach()
  const { session, member } = await open()
  const offer = session.channel.unconfirmed?.(session.sheet.value)
  session.marking.toggleAttend(member(0))
  control.failNext(503, BATCH)
  await session.sending.submitAll()
  session.marking.toggleAttend(member(0))
  session.marking.confirmLeave({ reason: '', return_date: '' })
  expect(offer?.value?.text).toMatch(/^1 次考勤回执待确认/)

  control.dropNextReply(BATCH)
  await session.sending.submitAll()
  expect(offer?.value).toBeUndefined()

  // The draft moves on from B, so B is now offered. The count is still one, because A stays hidden
  // behind it.
  session.marking.toggleAttend(member(1))
  expect(offer?.value?.text).toMatch(/^1 次考勤回执待确认/)
  // Retiring B takes A out of the list too, so nothing is left on offer.
  await offer?.value?.retry?.()
  expect(stored().find(({ athleteId }) => athleteId === member(0).member_id)?.status).toBe('leave')
  expect(offer?.value).toBeUndefined()
})

test('all present without a read-back is a failure, and nothing is sent', async () => {
  const { open, control, posts } = await coach()
  const { session, said } = await open()
  // No path is given, so this hits the read of the day's records, which comes before any post.
  control.failNext(503)
  await session.sending.submitAll()
  expect([said(), posts()]).toEqual(['提交失败：未能核对云端当天记录，本次没有提交，请重试', 0])
})

test('a draft keeps its half of the day only while it holds work', async () => {
  const { world, open, stored } = await coach()
  const morning = await open()
  morning.session.marking.toggleAttend(morning.member(0))
  await world.phone.clock.advance(6 * HOUR_MS)
  // A second page sends the morning's draft six hours later; with that work gone, a third page
  // starts in the afternoon.
  await (await open()).session.sending.submitAll()
  expect([...new Set(stored().map(({ session }) => session))]).toEqual(['morning'])
  expect((await open()).session.work.value.attSession).toBe('afternoon')
})

test('a page left open from the morning takes the afternoon’s attendance in the afternoon', async () => {
  const { world, open } = await coach()
  const { tab, session } = await open()
  tab.hide()
  await world.phone.clock.advance(6 * HOUR_MS)
  tab.show()
  await world.phone.clock.advance(1000)
  expect(session.work.value.attSession).toBe('afternoon')
})

test('all present whose reply was lost holds the page no longer than its day', async () => {
  const { world, open, control } = await coach()
  const { clock } = world.phone
  clock.setWall(clock.now() + 6 * HOUR_MS)
  const { tab, session } = await open()
  control.dropNextReply(BATCH)
  await session.sending.submitAll()
  expect(session.work.value.attRetry).not.toBeNull()
  tab.hide()
  // Six and eighteen hours make a full day, so it is the next morning. The draft has no marks to
  // hold its day, and settle drops an attRetry whose fingerprint no longer matches.
  clock.setWall(clock.now() + 18 * HOUR_MS)
  tab.show()
  await clock.advance(1000)
  expect([session.work.value.attSession, session.work.value.attRetry]).toEqual(['morning', null])
})

test('results that were taken back keep no half of the day, and are booked once', async () => {
  const { world, open, control, cloud, posts } = await coach()
  const { clock } = world.phone
  const results = () => cloud.withWorld(({ db }) => db(records).all())
  // Clears the records already there, so that the counts below are of this test's results alone.
  cloud.withWorld(({ db }) => db(records).removeWhere(() => true))
  clock.setWall(clock.now() + 6 * HOUR_MS)
  const first = await open()
  first.session.choices.chooseTab('record')
  first.enter(0, '14.8')
  control.dropNextReply('/records/batch')
  await first.session.sending.submitAll()
  first.session.editor.undoRecent()
  first.session.choices.chooseTab('attend')
  expect([first.session.work.value.attSession, results().length]).toEqual(['afternoon', 1])

  first.tab.hide()
  clock.setWall(clock.now() + 18 * HOUR_MS)
  first.tab.show()
  await clock.advance(1000)
  expect(first.session.work.value.attSession).toBe('morning')
  first.session.choices.chooseTab('record')
  await clock.advance(6 * HOUR_MS)

  const { session, enter } = await open()
  expect(session.work.value.attSession).toBe('afternoon')
  // The same member, result and event give the same fingerprint, which lets submitCloudRecord take
  // up the kept sid: two posts, one result.
  enter(0, '14.8')
  await session.sending.submitAll()
  expect([posts(), results().length]).toEqual([2, 1])
})

test('a session of another school is removed before anything is read with it', async () => {
  const { world, open } = await coach()
  await expect(open({ school: 's2' })).rejects.toMatchObject({ code: 'SESSION_EXPIRED' })
  // refuseStranger runs in linkTo, before load, so the session is gone and no request went out.
  expect([
    world.phone.storage.has('pe-teacher-session'),
    world.phone.network.sent.filter(({ url }) => url.startsWith(CLOUD_API)),
  ]).toEqual([false, []])
})

test('results do not go out under another account', async () => {
  const { open, control, posts } = await coach()
  const { session, cloud, enter, rows, said } = await open()
  session.choices.chooseTab('record')
  enter(0, '14.8')
  // Changes the account under an open page: its scope no longer matches, and the submission stops
  // with the row kept.
  cloud.setSession(control.tokenFor(), 's1', 0, 'a2')
  await session.sending.submitAll()
  expect([said(), posts(), rows()]).toEqual([expect.stringContaining('账号或学校已切换'), 0, ['14.8']])
})

test('rows of an event that is no longer taken go out under no other, and can be taken back', async () => {
  const { open, posts } = await coach()
  const first = await open()
  first.session.choices.chooseTab('record')
  first.session.editor.chooseEvent('lj')
  first.enter(0, '4.1')

  const { session, rows, said } = await open({ without: ['lj'] })
  expect([session.work.value.event, rows()]).toEqual(['100m', []])
  // The row can still be reached under its event, but sheet.events lacks that event, so
  // submitCloudRecord throws before it posts.
  session.editor.chooseEvent('lj')
  await session.sending.submitAll()
  expect([rows(), said(), posts()]).toEqual([['4.1m'], '提交失败：该项目云端暂不支持，请换用其他项目', 0])
  expect(session.notice.value).toContain('跳远')
  session.editor.undoRecent()
  session.choices.chooseTab('attend')
  expect(session.work.value.tab).toBe('attend')
})
