/*
 * Drives the class session through whole visits on a simulated phone with a simulated computer.
 * The world holds the storage, the network and the clock and outlives its tabs, so calling
 * openTest again on the same world means coming back to the page. Most checks compare two sides:
 * shown() gives what the phone believes about each score, sent(world) what lies in the computer's
 * inbox. Deliveries and answers need time, so a test has to advance the phone's clock before it
 * looks at either.
 */
import { expect, test } from 'vitest'
import { createHub } from '../../hub/create-hub.ts'
import { createDigests } from '../../hub/link/proof/text-digest.ts'
import { RECEIPT_PREFIX } from '../../hub/outbox/receipts/store.ts'
import { hubPhone, testComputer } from '../../hub/testing/hub-phone.ts'
import { createLocalTransfer } from '../../hub/transfer/envelope.ts'
import {
  openRecording,
  pairedPhone,
  pupilsOf,
  visitHome,
  type World,
} from '../../recording/testing/open-recording.ts'
import type { OpenTiming, StopwatchState } from '../../timing/stopwatch/record.ts'
import { createSession } from './session.ts'
import { FIRST_RUN, presetNamed } from './test/items.ts'

const ADDRESS = 'https://localhost/pe/m/class.html?c=五年级3班&cid=c503'
const DAY_MS = 86_400_000

/**
 * The entries in `kept` are there before the session is created, as if another page had left them.
 * `timing` plays the part of the stopwatch's open timing; null means that there is none.
 */
async function openTest(
  world: World,
  kept: Record<string, string> = {},
  address = ADDRESS,
  timing: StopwatchState | null = null,
) {
  const { tab, parts } = await openRecording(world, address, kept)
  const { env, hub } = parts
  let question = ''
  // Each question is answered with yes, and its title is remembered, so a test can check through
  // asked() what the teacher was last warned of.
  hub.sheet = async (title) => {
    question = title
    return 'yes'
  }
  const session = createSession({ ...parts, timing: () => timing })
  hub.mountChrome()
  const pupil = pupilsOf(session)
  /** Types a result for the student and saves it. */
  const enter = async (at: number, result: string) => {
    // Choosing is awaited, because the digits belong to whoever is selected when they are typed.
    // The result is that of the save, so a refused score gives false.
    await session.entry.choose(pupil(at))
    session.entry.type(result)
    return session.entry.save()
  }
  // A standing becomes one short line: stu-50301 with 100 points that the computer has booked
  // reads "01 100 committed".
  const shown = () =>
    [...session.standings.value].map(([uid, { shown: score, state }]) => `${uid.slice(-2)} ${score} ${state}`)
  return { tab, env, hub, session, pupil, enter, shown, asked: () => question }
}

/** What the computer got, in its order. */
const sent = ({ computer }: World) =>
  computer.inbox.records().map(({ data, state }) => {
    // A record carries one of four kinds of data, and the field that is present tells which. The
    // cast names just the fields that the lines below print.
    const {
      scores,
      correction,
      cancel_correction: cancel,
      void_score: strike,
    } = data as never as {
      scores?: [{ student_uid: string; score: number }]
      correction?: { base_revision: number; base_raw: number; raw: number }
      cancel_correction?: { raw: number }
      void_score?: { base_raw: number }
    }
    const [first] = scores ?? []
    if (first) return `${first.student_uid.slice(-2)} ${first.score} ${state}`
    if (correction) {
      // A correction shows the value it replaces, the new one and the revision it builds on:
      // "100→110 after 0 failed" was made against revision 0 and refused.
      return `${correction.base_raw}→${correction.raw} after ${correction.base_revision} ${state}`
    }
    return cancel ? `not ${cancel.raw} ${state}` : `strike ${strike?.base_raw} ${state}`
  })

// Each round lets the app die one storage write later than the round before, then opens the page
// again and finishes the work as a teacher would. The loop ends with the first round in which the
// work gets through without a crash.
test('wherever the app dies, a score arrives once, or what was typed is still there', async () => {
  for (let writes = 1; writes < 60; writes++) {
    const world = await pairedPhone()
    const { phone, run } = world
    const { tab, enter } = await openTest(world)
    // Armed after the page has opened, so the count covers the writes of entering and delivering
    // and not those of the start.
    phone.crashAfterWrites(writes)
    const work = async () => {
      await enter(2, '126')
      // Ten steps of a second keep the work going after the save, so the writes that belong to the
      // delivery can be hit as well.
      for (let tick = 0; tick < 10; tick++) await new Promise<void>((next) => tab.env.clock.after(1000, next))
    }
    await run(tab.outcome(work()))
    const crashed = !tab.alive
    // Lifted before the next visit, which would otherwise be in danger of dying too.
    phone.crashAfterWrites(Number.POSITIVE_INFINITY)

    const again = await openTest(world)
    await phone.clock.advance(30_000)
    // After half a minute an empty inbox means that the score was not yet saved when the app died.
    // Either the digits are still in the field and saving is enough, or the field is blank and the
    // entry is made once more. If the inbox has the score, entering it again would hide a
    // duplicate or a loss.
    if (sent(world).length === 0) {
      if (again.session.entry.text.value === '') await again.enter(2, '126')
      else again.session.entry.save()
      await phone.clock.advance(30_000)
    }
    // The write count stands on both sides so that a failure names the round in which it happened.
    expect([writes, sent(world), again.shown()]).toEqual([writes, ['03 126 committed'], ['03 126 committed']])
    if (!crashed) return
  }
  // Reached when even the round with 59 writes crashed. Without it the test would pass without
  // having seen one complete run.
  throw new Error('The work never came to its end')
}, 120_000)

test('corrections follow their original; a refused one can be given up, and the next starts from what stands', async () => {
  const world = await pairedPhone()
  const { phone, run, computer } = world
  const { session, enter, shown } = await openTest(world)
  await enter(0, '100')
  await phone.clock.advance(10_000)
  // From here the computer takes records in without booking them, which leaves the correction open
  // so that it can be refused by hand.
  computer.books = false
  await enter(0, '110')
  await phone.clock.advance(10_000)
  const correction = computer.inbox.records().at(-1)
  await computer.inbox.refuse(correction?.qid ?? '', '请核对')
  await phone.clock.advance(20_000)
  expect(shown()).toEqual(['01 100 failed'])
  // While a refused correction is unresolved, a further one is not accepted. It has to be given up
  // first, and the score then falls back to the 100 that the computer holds.
  expect(await enter(0, '120')).toBe(false)

  computer.books = true
  const refused = session.standings.value.get('stu-50301')?.refused
  if (!refused) throw new Error('Nothing was refused')
  await run(session.recovery.giveUp(refused))
  await phone.clock.advance(20_000)
  expect(shown()).toEqual(['01 100 committed'])
  await enter(0, '130')
  await phone.clock.advance(20_000)
  expect(shown()).toEqual(['01 130 committed'])
  // Both corrections start from 100 and revision 0: the refused 110 changed nothing at the
  // computer, so 130 must not build on it.
  expect(sent(world)).toEqual([
    '01 100 committed',
    '100→110 after 0 failed',
    'not 110 committed',
    '100→130 after 0 committed',
  ])
})

test('a correction leads back to whoever was interrupted, and once all have a score it is nobody’s turn', async () => {
  const world = hubPhone()
  const { school } = world.computer
  // Nine students are left, 01 to 09, few enough for all of them to get a score. Indexes count
  // from 0, so index 2 is student 03.
  school.students = school.students.filter(({ student_uid: uid }) => /5030[1-9]/.test(uid))
  await world.pair()
  const { enter, pupil, session, tab } = await openTest(world)
  const turn = ({ entry }: typeof session) => entry.selected.value?.uid.slice(-2)
  // The second is away.
  await enter(0, '100')
  await enter(2, '102')
  await enter(0, '110')
  // 01 and 03 have scores and 04 was next when 01 was corrected. The turn goes back to 04, not to
  // 02, who is still without a score but was passed over.
  expect(turn(session)).toBe('04')
  await session.entry.choose(pupil(2))
  tab.close()

  const next = await openTest(world)
  // The selection survives the closed tab. Then 04 gets a score while 03 is selected, so after the
  // correction of 03 the turn skips 04 and comes to 05.
  expect(turn(next.session)).toBe('03')
  next.session.entry.saveFor(next.pupil(3), '103')
  await next.enter(2, '112')
  expect(turn(next.session)).toBe('05')
  await next.enter(6, '106')
  expect(turn(next.session)).toBe('08')
  next.session.entry.saveFor(next.pupil(7), '107')
  expect(turn(next.session)).toBe('09')

  // Nobody is chosen by hand here; the turn moves by itself. It stands at 09, then starts over
  // from the top with those who were left out: 02, 05 and 06.
  for (const score of ['108', '101', '104', '105']) {
    next.session.entry.type(score)
    next.session.entry.save()
  }
  // With all nine scored nobody is selected, so typed digits have no owner and the field stays
  // empty.
  next.session.entry.type('99')
  expect([turn(next.session), next.session.entry.text.value, next.session.standings.value.size]).toEqual([
    undefined,
    '',
    9,
  ])
  await next.enter(0, '120')
  expect(turn(next.session)).toBeUndefined()
  next.tab.close()
  // An earlier version left it with the last one.
  for (const [key, text] of world.phone.storage) {
    world.phone.storage.set(key, text.replace('"selectedUid":""', '"selectedUid":"stu-50306"'))
  }
  expect(turn((await openTest(world)).session)).toBeUndefined()
})

test('an unsent score is deleted with its corrections; a struck one counts until the computer agrees', async () => {
  const world = await pairedPhone()
  const { phone, run, computer } = world
  const { tab, session, enter, shown } = await openTest(world)
  const { history, withdrawing } = session
  await enter(0, '100')
  await phone.clock.advance(10_000)
  // From here requests fail, so 90 and its correction to 95 both stay on the phone.
  phone.network.trouble = () => ({ request: 'failed' })
  await enter(1, '90')
  await phone.clock.advance(500)
  await enter(1, '95')
  await phone.clock.advance(500)
  // Looks the entry up in the current history at each call and throws if it is gone, so that a
  // test cannot go on with an entry that no longer exists.
  const entryOf = (score: number) => {
    const entry = history.entries.value.find(({ scores }) => scores[0]?.score === score)
    if (!entry) throw new Error(`Nobody has ${score}`)
    return entry
  }
  // Removing the original takes the waiting correction along. Otherwise 95 would later arrive as a
  // correction of a score that the computer has never seen.
  await run(withdrawing.remove(entryOf(90)))
  expect([shown(), history.entries.value.length]).toEqual([['01 100 committed'], 1])
  phone.network.trouble = () => undefined
  await phone.clock.advance(20_000)
  expect(sent(world)).toEqual(['01 100 committed'])

  computer.books = false
  await run(withdrawing.strike(entryOf(100)))
  await phone.clock.advance(5000)
  // A strike that is under way does not remove the score from the standings; it makes its state
  // uncertain. The refusal below brings back "committed".
  expect(shown()).toEqual(['01 100 unknown'])
  await computer.inbox.refuse(computer.inbox.records().at(-1)?.qid ?? '', '已有更正')
  await phone.clock.advance(20_000)
  expect(shown()).toEqual(['01 100 committed'])

  // Nobody answers, so the teacher presses once more and leaves.
  computer.books = true
  phone.network.trouble = () => ({ request: 'lost' })
  // Two presses with lost answers must end as one strike: the inbox below holds a single committed
  // strike after the failed one.
  for (const _ of ['once', 'again']) {
    void withdrawing.strike(entryOf(100))
    await phone.clock.advance(500)
    expect(shown()).toEqual(['01 100 unknown'])
  }
  tab.close()
  phone.network.trouble = () => undefined
  const next = await openTest(world)
  await phone.clock.advance(20_000)
  expect([next.shown(), next.session.history.entries.value]).toEqual([[], []])
  expect(sent(world)).toEqual(['01 100 committed', 'strike 100 failed', 'strike 100 committed'])
})

test('a changed roster carries over the scores, and takes no more before the page is opened again', async () => {
  const world = await pairedPhone()
  const { phone, run, computer } = world
  const { hub, session, enter } = await openTest(world)
  await enter(0, '100')
  await enter(1, '101')
  await phone.clock.advance(10_000)
  // The first student leaves the school's list, and the forced fetch brings the new list to the
  // open page. The page was built with the old one, so it refuses scores and a new test from now
  // on.
  computer.school.students.splice(0, 1)
  await run(hub.getConfig(true))
  expect([await enter(2, '102'), session.notice.value?.text]).toEqual([
    false,
    '电脑名单已更新；当前输入和草稿已保留，请刷新名单核对后再提交新成绩',
  ])
  expect(await session.settings.startNewTest()).toBe(false)
  expect(session.message.value?.text).toContain('刷新名单，再开始新一次测试')

  const again = await openTest(world)
  expect(again.session.notice.value?.text).toBe(
    '名单已变化，仍在名单里的学生的成绩已保留，请核对；1 人已不在名单，成绩照常发到电脑',
  )
  // 01 is no longer on the roster, yet the score stays in the standings. A changed list must not
  // make a result disappear.
  expect(again.shown()).toEqual(['01 100 committed', '02 101 committed'])
  expect(await again.enter(1, '102')).toBe(true)
})

test('a second tab overwrites nothing', async () => {
  const world = await pairedPhone()
  // Both tabs open before anything is saved, so the second one still holds the state from before
  // the first one's score. Saving from it would wipe out that score, and therefore it is refused.
  const [one, other] = [await openTest(world), await openTest(world)]
  await one.enter(0, '100')
  expect(await other.enter(1, '101')).toBe(false)
  expect(other.session.message.value?.text).toContain('课堂成绩已在另一页面更新，请刷新后继续')
  await world.phone.clock.advance(20_000)
  expect(sent(world)).toEqual(['01 100 committed'])
})

test('an old test says so; the next one has the day it is taken on, and finished ones leave the phone', async () => {
  const world = await pairedPhone()
  const { phone, run } = world
  const first = await openTest(world)
  const day = first.hub.localDate()
  await first.enter(0, '100')
  await phone.clock.advance(10_000)
  first.tab.close()
  // The day changes while the page is closed, so the next visit finds a test with yesterday's
  // date.
  phone.clock.setWall(phone.clock.now() + DAY_MS)

  const { hub, session, enter, shown } = await openTest(world)
  expect(session.notice.value?.text).toBe(`这是 ${day} 的测试，新成绩会记在那一天`)
  expect(await run(session.settings.startNewTest())).toBe(true)
  expect([shown(), session.test.value.date, session.notice.value]).toEqual([[], hub.localDate(), undefined])
  // This time the day is set by hand, and the score cannot be sent. The test that follows keeps
  // the chosen day, and the finished one stays in the storage because its score is still waiting.
  session.settings.chooseDate(day)
  phone.network.trouble = () => ({ request: 'failed' })
  await enter(0, '120')
  await phone.clock.advance(500)
  await run(session.settings.startNewTest())
  expect([session.test.value.date, finished(phone.storage)]).toEqual([day, 1])

  phone.network.trouble = () => undefined
  await phone.clock.advance(20_000)
  // Another visit after the delivery clears the finished test away, which brings the count from 1
  // to 0.
  await openTest(world)
  await phone.clock.advance(10_000)
  expect([sent(world), finished(phone.storage)]).toEqual([['01 100 committed', '01 120 committed'], 0])
})

test('a test of which only typed digits are left says that it is of another day, too', async () => {
  const world = await pairedPhone()
  const { hub, session, pupil, tab } = await openTest(world)
  const day = hub.localDate()
  // No score is saved in this visit. The two digits in the field are enough to keep the test and
  // its date for the next day.
  await session.entry.choose(pupil(0))
  session.entry.type('12')
  tab.close()
  world.phone.clock.setWall(world.phone.clock.now() + DAY_MS)
  const again = await openTest(world)
  expect(again.session.notice.value?.text).toBe(`这是 ${day} 的测试，新成绩会记在那一天`)
})

/**
 * Counts the finished tests that are still stored, by the prefix of their keys.
 */
const finished = (storage: ReadonlyMap<string, string>) =>
  [...storage.keys()].filter((key) => key.startsWith('pe-m-form-draft:class-session:')).length

test('an item of the teacher’s own comes back with its unit, but not in the middle of another test', async () => {
  const world = await pairedPhone()
  const { run } = world
  const { session } = await openTest(world)
  const choose = (page: typeof session, name: string) => {
    const preset = presetNamed(name)
    return run(preset ? page.settings.chooseItem(preset) : Promise.resolve(false))
  }
  const itemOf = ({ item }: typeof session) => `${item.value.name} ${item.value.preset.unit}`
  await choose(session, '50米跑')
  session.settings.nameItem('60米障碍跑')
  // Another item is chosen on the next visit, and the same day stays with it. A day later the
  // teacher's own 60米障碍跑 is offered again, still in seconds, because it was named on the basis of
  // 50米跑.
  await choose((await openTest(world)).session, '立定跳远')
  expect(itemOf((await openTest(world)).session)).toBe('立定跳远 厘米')
  world.phone.clock.setWall(world.phone.clock.now() + DAY_MS)
  const next = (await openTest(world)).session
  expect(itemOf(next)).toBe('60米障碍跑 秒')
  next.settings.nameItem('400米跑')
  expect(itemOf(next)).toBe('400米跑 秒')
})

/** Left paused, and started for this. */
const paused = (key: string, label = '50米跑') =>
  ({ key, label, running: false, laps: [] }) as never as OpenTiming
/**
 * Follows the order of timingSource: class id, PE class id, class name, item, an empty field and
 * the lesson. If that order changes, the test of the page's own timing below no longer finds a
 * match.
 */
const timedIn = (className: string, classId: string, lesson = '') =>
  `class:${JSON.stringify([classId, `pe-${classId}`, className, '50米跑', '', lesson])}`

// Each row differs from this page's test in one respect. The second has the same class and item
// and differs in the lesson alone; the last has no key, since a timing of another account tells
// nothing about itself.
test.each<[string, StopwatchState]>([
  ['another class', paused(timedIn('七年级2班', 'c702'))],
  ['another lesson', paused(timedIn('五年级3班', 'c503', ':lesson:x'))],
  ['the fitness page', paused('fitness:run50')],
  ['a team', paused('team:t1:100米')],
  ['another account', { foreignScope: true, unowned: false, detached: false, running: false }],
])('a paused timing of %s holds nothing up', async (_, timing) => {
  const world = await pairedPhone()
  const { session, tab } = await openTest(world, {}, ADDRESS, timing)
  const { settings, exits, item } = session
  // Goes through the ways to leave a test that an own timing could block: another date, a new
  // test, another item and the way to a lesson. One address in the tab means that the last of them
  // really left the page.
  expect(settings.chooseDate('2026-01-05')).toBe(true)
  expect(await world.run(settings.startNewTest())).toBe(true)
  expect([await world.run(settings.chooseItem(FIRST_RUN)), item.value.name]).toEqual([true, '50米跑'])
  exits.toLesson('points')
  expect(tab.addresses).toHaveLength(1)
})

test('the test’s own timing keeps its item, also when another class has chosen another one since', async () => {
  const world = await pairedPhone()
  const long = presetNamed('立定跳远')
  const { session } = await openTest(world, {}, ADDRESS, paused(timedIn('五年级3班', 'c503')))
  // The item comes from the key of the timing, since this visit has no test of its own that would
  // name one.
  expect(session.item.value).toEqual({ preset: FIRST_RUN, name: '50米跑' })
  expect([long && (await world.run(session.settings.chooseItem(long))), session.message.value?.text]).toEqual(
    [false, '请先结束当前计时，再切换项目；已有成绩会保留'],
  )
})

test('a lap that cannot be saved is kept, and a heat is saved in one step', async () => {
  const world = await pairedPhone()
  const { phone } = world
  const { session, pupil, shown } = await openTest(world)
  const { heat, settings } = session
  const preset = presetNamed('50米跑')
  if (preset) await world.run(settings.chooseItem(preset))
  heat.lap(7920)
  const room = phone.quota
  // With no room left the second lap cannot be written. It must still appear among the laps,
  // because a measured time cannot be taken again.
  phone.quota = 0
  heat.lap(8050)
  phone.quota = room
  expect(heat.laps.value.map(({ seconds }) => seconds)).toEqual([7.92, 8.05])
  expect(heat.refusesStart()).toContain('上一轮还有 2 条成绩没处理')
  // The second call is refused because the student already has lap 0; one student cannot own two
  // laps of a heat. Lap 1 then goes to another student.
  expect([
    heat.roster.assign(0, pupil(4).uid),
    heat.roster.assign(1, pupil(4).uid),
    heat.roster.assign(1, pupil(2).uid),
  ]).toEqual([true, false, true])
  // Chosen before the start: he has his time now, and the next one to be typed is another's.
  await session.entry.choose(pupil(2))
  heat.save()
  expect([heat.laps.value, shown()]).toEqual([[], ['05 7.92 queued', '03 8.05 queued']])
  // Student 03 was selected and has just received 8.05, so the selection moves on to 04.
  expect(session.entry.selected.value).toBe(pupil(3))
  // A student with a score in this test gets no further lap; the existing result has to be changed
  // instead.
  expect(heat.roster.assign(0, pupil(4).uid)).toBe(false)
  await phone.clock.advance(20_000)
  expect(sent(world)).toEqual(['05 7.92 committed', '03 8.05 committed'])
})

test('the timer page’s times become laps of their own run, once the present test is out of the way', async () => {
  const world = await pairedPhone()
  const { phone } = world
  const handoff = (more: object = {}) => {
    // The 0 in the middle is dropped on taking over, and 8054 ms becomes 8.05 s, so three times
    // end as the two laps 7.92 and 8.05.
    const times = { laps: [7920, 0, 8054], project: '60米跑', cid: 'c503', at: phone.clock.now(), ...more }
    return { 'pe-m-timer-handoff': JSON.stringify(times) }
  }
  const outcome = async (kept: Record<string, string>) => {
    const { session, tab } = await openTest(world, kept)
    await phone.clock.advance(100)
    const laps = session.heat.laps.value.map(({ seconds }) => seconds)
    // Tells whether the times still wait in the session storage, which has to be read before the
    // tab closes.
    const left = tab.session.has('pe-m-timer-handoff')
    tab.close()
    return { item: session.item.value.name, laps, left, said: session.message.value }
  }
  expect(await outcome(handoff({ cid: 'c702' }))).toMatchObject({ laps: [], left: true })
  // 3,700,000 ms is 100 seconds over the limit of an hour, so these times are removed, while those
  // of another class above are left.
  expect(await outcome(handoff({ at: phone.clock.now() - 3_700_000 }))).toMatchObject({
    laps: [],
    left: false,
  })

  const { enter, tab } = await openTest(world)
  await enter(0, '120')
  await phone.clock.advance(1000)
  tab.close()
  // The earlier score has been delivered, but it still fills the test of another item. The page
  // therefore asks before it archives that test, and the times wait.
  const asked = await outcome(handoff())
  expect(asked).toMatchObject({ item: '一分钟跳绳', laps: [], left: true })
  expect(asked.said?.action?.label).toBe('开始新一次测试并带入')
  const { session } = await openTest(world, handoff())
  await phone.clock.advance(100)
  // The button starts a new test and repeats the take-over, which now finds no rows in the way.
  session.message.value?.action?.press()
  await phone.clock.advance(100)
  // There is no preset for 60 metres here: the run borrows that of 50米跑 and keeps its own name.
  expect([session.item.value, session.heat.laps.value.map(({ seconds }) => seconds)]).toEqual([
    { preset: presetNamed('50米跑'), name: '60米跑' },
    [7.92, 8.05],
  ])
})

test('a score that an earlier visit could not hand over holds back the timer page’s times', async () => {
  const world = await pairedPhone()
  const { phone } = world
  const { enter, tab } = await openTest(world)
  await enter(0, '120')
  // Closed without advancing the clock, so the score is saved on the phone but not handed over.
  tab.close()
  const times = { laps: [7920], project: '60米跑', cid: 'c503', at: phone.clock.now() }
  const { parts } = await openRecording(world, ADDRESS, { 'pe-m-timer-handoff': JSON.stringify(times) })
  // Replaced before the session exists, because the session tries to hand over the old score as
  // soon as it opens. openTest would create the session too early for that.
  parts.hub.submit = () => Promise.reject(new Error('空间不足'))
  const { notice, message } = createSession({ ...parts, timing: () => null })
  await phone.clock.advance(100)
  expect(notice.value?.text).toBe('成绩仍在手机里：空间不足')
  expect(message.value?.text).toContain('还有成绩没保存好，请先保存；计时器成绩已保留')
})

test('an item is not left while its draft holds a result that was cleared on the screen', async () => {
  const world = await pairedPhone()
  const { env, session, pupil } = await openTest(world)
  const toSprint = () => world.run(session.settings.chooseItem(FIRST_RUN))
  await session.entry.choose(pupil(0))
  session.entry.type('12')
  const { set } = env.local
  // Clearing the field now fails to reach the storage: the screen is empty, but the draft still
  // holds 12. Leaving the item would bring that result back later, so the change is refused until
  // writing works again.
  env.local.set = () => {
    throw new Error('full')
  }
  session.entry.type('')
  expect(await toSprint()).toBe(false)
  env.local.set = set
  expect(await toSprint()).toBe(true)
})

test('without a computer, scores wait on the phone, and one is corrected by deleting it first', async () => {
  const world = hubPhone()
  const { phone, run } = world
  const { hub } = createHub(phone.openTab({ address: ADDRESS }).env)
  await run(hub.verifyNativeAccount())
  hub.saveLocalRoster([{ uid: 'stu-01', name: '王浩宇', className: '五年级3班' }])
  // The class id is cut from the address, as a roster kept on the phone knows its class by name.
  const { session, enter, shown } = await openTest(world, {}, ADDRESS.replace(/&cid=.*/, ''))
  await enter(0, '100')
  await phone.clock.advance(5000)
  expect([shown(), session.stuck.value]).toEqual([['01 100 local'], ''])
  // A score in the state "local" has not gone to any computer, so there is nothing a correction
  // could refer to. Deleting it and entering 110 anew gives a plain score.
  expect([await enter(0, '110'), session.message.value?.text]).toEqual([
    false,
    '请点右上“历史”删除这条，再重新登记；当前输入已保留',
  ])
  const [entry] = session.history.entries.value
  if (entry) await run(session.withdrawing.remove(entry))
  expect([await enter(0, '110'), shown()]).toEqual([true, ['01 110 local']])
})

test('a score that lies at another computer is deleted with the word that it has to be given up there as well', async () => {
  const world = await pairedPhone()
  const { phone, run, computer: school } = world
  const home = testComputer(() => new Date(phone.clock.now()), 'http://192.168.1.30:8765')
  const atSchool = school.answer
  // One network serves both computers: calls to the second one's origin go to it, and the others
  // reach the school's own answer, which is kept beforehand.
  school.answer = (call) => (call.url.startsWith(home.origin) ? home.answer(call) : atSchool(call))
  school.device.renewToken()
  const { enter, tab } = await openTest(world)
  await enter(0, '100')
  await phone.clock.advance(500)
  tab.close()

  const { env } = phone.openTab({ address: 'https://localhost/pe/m/connection.html' })
  const { hub } = createHub(env)
  await run(hub.verifyNativeAccount())
  await run(hub.connectComputer(home.address))
  const { createBatches } = createLocalTransfer(createDigests(env))
  // Packs the entries that may go to another computer and stages them at the one now connected.
  // Afterwards the phone returns to the first, so the score waits at a computer that this visit
  // cannot reach.
  const [batch] = await run(createBatches([], hub.crossComputerEntries(), hub.verifiedOwner()))
  await run(hub.stageCrossComputerTransfer(batch?.parts ?? [], batch?.envelope.payload.entries ?? [], true))
  await run(hub.connectComputer(school.address))
  school.device.renewToken()

  const { session, asked } = await openTest(world)
  await phone.clock.advance(5000)
  for (const entry of session.history.entries.value) await run(session.withdrawing.remove(entry))
  expect([asked(), session.history.entries.value]).toEqual([
    '这条已送到电脑等待保存。手机上删除后，请在电脑上也放弃它，否则仍会入账。',
    [],
  ])
})

test('without the receipts that a full phone gave up, a struck score goes, and of a booked one the phone’s copy', async () => {
  const world = await pairedPhone()
  const { phone, run } = world
  const { enter, tab, session: before } = await openTest(world)
  await enter(0, '100')
  await enter(1, '90')
  await phone.clock.advance(10_000)
  phone.network.trouble = () => ({ request: 'lost' })
  // The history begins with the 100, so slice(1) strikes the 90 and leaves the first score alone.
  for (const entry of before.history.entries.value.slice(1)) void before.withdrawing.strike(entry)
  await phone.clock.advance(500)
  tab.close()
  phone.network.trouble = () => undefined
  await visitHome(world)
  // Without receipts the phone has lost its proof of what was booked. The struck 90 still goes,
  // while the 100 stays with the state "unknown".
  for (const key of phone.storage.keys()) if (key.startsWith(RECEIPT_PREFIX)) phone.storage.delete(key)

  const { session, shown, asked } = await openTest(world)
  const { history, withdrawing } = session
  await phone.clock.advance(5000)
  expect(shown()).toEqual(['01 100 unknown'])
  for (const entry of history.entries.value) {
    // Not being certain is not the same as being unsent. The score may be in the computer's books,
    // so the question speaks of deleting the phone's copy and promises nothing about the computer.
    expect(withdrawing.isUnsent(entry.qid)).toBe(false)
    await run(withdrawing.remove(entry))
  }
  expect([asked(), history.entries.value]).toEqual(['只删除手机上的这条？电脑可能已经保存了它。', []])
})
