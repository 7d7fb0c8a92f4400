/*
 * Runs score entry on a simulated coach's phone: drafts, saving, filling, pasting, lap timing and
 * the search for unsaved scores. A test with a phone acts through an opened entry, awaits the
 * write with `done`, then often opens the entry again to see what was really stored. Server
 * behaviour is varied by replacing one route of the simulated cloud. The tests of pure functions
 * need no phone.
 */
import { expect, test } from 'vitest'
import { listOf } from '../../../../kit/plain-data.ts'
import { makeRecordHandoff } from '../../../records/handoff.ts'
import { refusal } from '../../../testing/small-cloud.ts'
import { ATHLETES, coachPhone, SPRINT } from '../../../testing/test-coach.ts'
import { itemOf } from './choice.ts'
import { findEarlierScores } from './earlier-scores.ts'
import { fillSameValue, saveList } from './modes/list.ts'
import { createOneByOne } from './modes/one-by-one.ts'
import { readPastedList } from './modes/pasted-list.ts'
import type { Entry } from './session.ts'
import { fillFromLaps } from './tools/lap-rows.ts'
import { createLaps, recordToolSessionId } from './tools/laps.ts'

const BATCH = 'POST /records/batch'

/**
 * Each call makes its own cloud and vault, so tests share no drafts. Within one test, opening the
 * same day and item again brings back the stored draft.
 */
async function coach() {
  const { cloud, done, launchCoach } = coachPhone()
  const { openEntry: open, toasts, vault } = await launchCoach()
  return { cloud, done, toasts, open, storage: vault.trainingStorage }
}

test('what is typed while the batch is out stays, and the sent rows keep their ids', async () => {
  const { cloud, done, toasts, open } = await coach()
  const entry = open()
  const sentIds: unknown[] = []
  cloud.routes[BATCH] = ({ body }) => {
    const items = listOf(body['items']) as { clientRecordId: string }[]
    sentIds.push(items[0]?.clientRecordId)
    // This typing happens while the request is out, before the route answers, so the save must not
    // take it for part of what it sent.
    entry.draft.fill({ b: '14' })
    return { count: items.length }
  }
  entry.draft.fill({ a: '13.5' })
  await done(saveList(entry))
  expect(toasts.at(-1)).toBe('已保存提交时成绩，当前修改还未保存')

  const reopened = open()
  expect(reopened.draft.inputs.value).toEqual({ a: '13.5', b: '14' })
  await done(saveList(reopened))
  // Row a went out twice, as the draft had changed under the first save. Both sends must carry the
  // same clientRecordId.
  expect(sentIds).toEqual([sentIds[0], sentIds[0]])
})

test.each(['another filter', 'another day'])(
  'a save ends as usual though the coach goes on to %s',
  async (to) => {
    const { cloud, done, toasts, open } = await coach()
    let isShown = true
    const entry = open({ current: () => isShown })
    const book = cloud.routes[BATCH]
    cloud.routes[BATCH] = (call) => {
      if (to === 'another day') isShown = false
      else entry.draft.edit({ filterClass: '一班' })
      return book?.(call) ?? {}
    }
    entry.draft.fill({ a: '13.5' })
    await done(saveList(entry))
    expect(toasts).toEqual(['已录入 1 条 100米成绩'])
    // An entry no longer shown is not asked for its inputs; opening anew shows that the stored
    // draft was emptied all the same.
    expect((isShown ? entry : open()).draft.inputs.value).toEqual({})
  },
)

test.each([
  [409, 0],
  [503, 1],
])('after status %i the stored draft holds %i unconfirmed rows', async (status, pending) => {
  // A 409 is a definite answer, so nothing stays pending. After a 503 the outcome is unknown, so
  // the sent row is kept as an unconfirmed attempt. The typed score survives both.
  const { cloud, done, open } = await coach()
  cloud.routes[BATCH] = () => refusal(status)
  const entry = open()
  entry.draft.fill({ a: '13.5' })
  await done(saveList(entry))
  expect(entry.saving.failure.value?.message).toContain('输入已保留')
  expect([open().draft.inputs.value, open().draft.attempts().pending()]).toEqual([{ a: '13.5' }, pending])
})

test('filling and saving leave the athletes outside the filters alone', async () => {
  const { cloud, done, open } = await coach()
  const entry = open()
  // The class filter leaves a and b in sight and hides c. The first visible input is b's 14, so
  // the fill gives 14 to a and b, and the save sends those two while c keeps 15.
  entry.draft.edit({ inputs: { b: '14', c: '15' }, filterClass: '一班' })
  await done(fillSameValue(entry))
  await done(saveList(entry))
  const date = Date.parse('2024-05-06T12:00:00+08:00')
  expect(cloud.records).toMatchObject(['a', 'b'].map((athleteId) => ({ athleteId, score: 14, date })))
  expect(open().draft.inputs.value).toEqual({ c: '15' })
})

test('continuous entry begins with the second athlete and goes round once', async () => {
  const { cloud, done, toasts, open } = await coach()
  const entry = open()
  const turns = createOneByOne(entry)
  // Before anyone is chosen the turn is b's. Each save passes it on: 13 goes to b, 14 to c and 15
  // to a.
  for (const time of ['13', '14', '15']) {
    entry.draft.fill({ [turns.current.value?.id ?? '']: time })
    await done(turns.saveAndGoOn())
  }
  expect(cloud.records).toMatchObject([{ athleteId: 'b' }, { athleteId: 'c' }, { athleteId: 'a' }])
  expect(toasts.at(-1)).toBe('本队全部队员已保存')
})

test.each([
  ['another unit', (own: string) => own.replace('秒', '米')],
  ['no JSON', () => '{"inputs'],
  [
    'an empty envelope',
    (activeRaw: string) =>
      JSON.stringify({ format: 'score-entry-retained-v1', activeRaw, retainedDrafts: [] }),
  ],
])('a draft with %s is never written over, and is kept when the coach starts anew', async (_, spoil) => {
  const { done, open, storage } = await coach()
  const { draft } = open()
  draft.fill({ a: '13.5' })
  const old = spoil(draft.storedText() ?? '')
  storage.setItem(draft.key ?? '', old)

  const entry = open()
  // While `loaded` is false, even an explicit saveDraft must leave the stored text as it is, or
  // the coach's unreadable scores would be lost.
  entry.draft.saveDraft()
  expect([entry.draft.loaded.value, entry.draft.storedText()]).toEqual([false, old])
  await done(entry.review.keepAndStartOver())
  entry.draft.fill({ b: '14' })

  const reopened = open()
  await done(reopened.review.load())
  expect([reopened.draft.inputs.value, reopened.draft.retained.value]).toEqual([{ b: '14' }, [old]])
})

test('an item that has left the catalogue gives way to the first of its event', () => {
  expect(itemOf({ group: 'sprint', key: 'deleted' })).toBe(SPRINT)
})

test('a pasted list names each line that it cannot take', () => {
  // The added d shares the name 王五 with another athlete, so that line can be given to neither. In
  // the first line the spaced name still matches, because all tokens but the last are joined.
  const athletes = [...ATHLETES, { id: 'd', name: '王五' }]
  const text = '张 三，13.5\n\n张三 14\n李四 1:05\n王五 15\n赵六 16\n孤行'
  expect(readPastedList(text, athletes, 'time')).toEqual({
    scores: [{ athleteId: 'a', name: '张三', score: 13.5 }],
    problems: [
      '张三（重复行）',
      '李四（成绩无效）',
      '王五（同名，请逐行录入）',
      '赵六（当前名单查无此人）',
      '孤行',
    ],
  })
})

test('a lap fills only a listed blank row, once', () => {
  const rows = ['a', 'a', 'b', 'hidden', null].map((athleteId, at) => ({
    lapId: `${at}`,
    ms: 13_505 + at,
    athleteId,
  }))
  // 13505 ms is filled in as 13.51. The other four rows remain: a has just been filled, b already
  // has 12, `hidden` is not a listed id, and the last row has no athlete.
  expect(fillFromLaps(rows, { b: '12' }, ['a', 'b'])).toEqual({
    inputs: { a: '13.51', b: '12' },
    remaining: rows.slice(1),
    filled: 1,
  })
})

/**
 * Opens the stopwatch with a roster handed to it. `doneWith` collects the session ids reported as
 * finished, so a test can tell whether the timing was closed.
 */
function openLaps(entry: Entry) {
  const doneWith: string[] = []
  const laps = createLaps(entry, ({ sessionId }) => doneWith.push(sessionId))
  const sessionId = recordToolSessionId(entry)
  const roster = { schoolId: 's1', teamId: 't', sport: 'track', event: '100m', rosterIds: ['a', 'b', 'c'] }
  laps.show(makeRecordHandoff({ ...roster, sessionId }))
  return { laps, sessionId, doneWith }
}

test('the timing is done with once its last finish is filled in, or dropped as one too many', async () => {
  const { done, open } = await coach()
  const { laps, doneWith } = openLaps(open())
  for (const id of ['a', 'b', 'slip']) laps.addLap(13_500, id)
  laps.assign('a', 'a')
  await done(laps.backFill())
  // Only a's finish was filled in; b and slip still wait, so the session goes on.
  expect(doneWith).toEqual([])

  const second = openLaps(open())
  second.laps.assign('b', 'b')
  await done(second.laps.drop('slip'))
  await done(second.laps.backFill())
  expect(second.doneWith).toEqual([second.sessionId])

  const third = openLaps(open())
  third.laps.addLap(13_500, 'slip')
  await done(third.laps.drop('slip'))
  await done(third.laps.leave())
  expect(third.doneWith).toEqual([third.sessionId])
})

test.each([
  ['张三 请假', false],
  ['张三 １３．５', true],
  ['张三十三点五', true],
])('of what is left in smart entry, %s is to be saved: %s', async (pasteText, isToBeSaved) => {
  const { open } = await coach()
  const { draft, roster } = open()
  draft.edit({ pasteText })
  expect(roster.reaches(draft.form())).toBe(isToBeSaved)
})

test('what was left unsaved is named until it is saved or cleared: the newest first, and of this team alone', async () => {
  const { done, open } = await coach()
  const [monday, tuesday, today] = ['2026-12-28', '2026-12-29', '2026-12-30']
  const longJump = { group: 'jump', item: itemOf({ group: 'jump', key: 'long_jump' }) }
  const named = (withStopwatch = true) => {
    const found = findEarlierScores(open({ date: today }), today, withStopwatch)
    return found && [found.date, found.choice.key, found.teamOnly, found.sessionId]
  }
  // None of these three is named: the first is today's own item, the second another team's, and
  // the third belongs to nobody on the roster.
  open({ date: today }).draft.fill({ a: '13.5' })
  open({ date: tuesday, teamId: 'other' }).draft.fill({ a: '13.5' })
  open({ date: tuesday }).draft.fill({ 'has left': '13.5' })
  expect(named()).toBeUndefined()

  const jumps = open({ date: monday, ...longJump, teamOnly: false })
  jumps.draft.fill({ a: '4.1', b: '4.2' })
  const timed = open({ date: tuesday })
  const { laps, sessionId } = openLaps(timed)
  laps.addLap(13_500, 'lap')
  expect(named()).toEqual([tuesday, '100m', true, sessionId])
  expect(named(false)).toEqual([monday, 'long_jump', false, undefined])

  laps.assign('lap', 'a')
  await done(laps.backFill())
  await done(saveList(open({ date: tuesday })))
  expect(named()).toEqual([monday, 'long_jump', false, undefined])
  const { draft } = open({ date: today, ...longJump })
  // For today's drafts only pasted lines with names are weighed, and this one holds no score, so
  // Monday still shows through.
  draft.edit({ pasteText: '今天2组跳远成绩：\n张三 请假' })
  expect(named()).toEqual([monday, 'long_jump', false, undefined])
  draft.edit({ pasteText: '今天2组跳远成绩：\n张 三 4.1' })
  expect(named()).toEqual([today, 'long_jump', true, undefined])
  draft.edit({ pasteText: '', inputs: { a: '4.1' } })
  expect(named()).toEqual([today, 'long_jump', true, undefined])
  draft.fill({ a: '' })
  jumps.draft.fill({ a: '', b: '' })
  expect(named()).toBeUndefined()
  // On an earlier day the whole pasted text counts, so even a name new to the roster is reported.
  jumps.draft.edit({ pasteText: '新队员 4.1' })
  expect(named()).toEqual([monday, 'long_jump', false, undefined])
})
