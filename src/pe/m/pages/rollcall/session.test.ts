/*
 * Drives the roll call page, from marking to booking, on a simulated phone that talks to a
 * simulated computer, and judges it by what the page shows and what lands in the computer's inbox.
 * A world holds the phone's storage and clock and the computer, so pages opened in the same world
 * share drafts and stand for further tabs or later visits. Nothing moves on by itself: a test has
 * to advance the clock before it looks at replies. Several tests repeat their story, ending the
 * app one write later in each round, until a round gets through alive.
 */
import { expect, test, vi } from 'vitest'
import { localDate } from '../../../../kit/time/local-date.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { Payload } from '../../hub/records.ts'
import { hubPhone } from '../../hub/testing/hub-phone.ts'
import { readClassAddress } from '../../recording/class/roster.ts'
import {
  openAnyPage,
  openRecording,
  pairedPhone,
  pupilsOf,
  type World,
} from '../../recording/testing/open-recording.ts'
import { createFormDrafts } from '../../shell/drafts/store.ts'
import { createAttendanceReader } from '../../shell/lessons/attendance.ts'
import {
  createContext,
  type LessonContext,
  lessonInSearch,
  withLesson,
} from '../../shell/lessons/resolution.ts'
import { effectiveLessons, timetableOf } from '../../shell/schedule/days.ts'
import { openLineUp } from '../queue/line-up-class.ts'
import { createSession as createLineUp } from '../queue/session.ts'
import type { RollCallDraft } from './records/draft.ts'
import { buttonText } from './records/standing.ts'
import { createSession } from './session.ts'

/**
 * Names the class without a lesson, so its draft goes under the plain id `rollcall:五年级3班`, which
 * one test reads directly from the drafts. Addresses with a `lesson` parameter get an id of their
 * own.
 */
const ADDRESS = 'https://localhost/pe/m/rollcall.html?c=五年级3班&cid=c503'

const DAY_MS = 86_400_000

/**
 * Opens one more tab on the same phone and leaves the earlier ones as they are. What the new page
 * knows of former visits therefore comes through the phone's storage or from the computer.
 */
async function openRollCall(world: World, address = ADDRESS) {
  const { tab, parts } = await openRecording(world, address)
  const { env, hub } = parts
  const session = createSession(parts)
  hub.mountChrome()
  const pupil = pupilsOf(session)
  // Shows a mark as the last two digits of its key and its state. `pupil()` counts from 0 and the
  // keys count from 01, so a tap on `pupil(2)`, who is `stu-50303`, reads `03 缺勤`.
  const away = () => [...session.marks.value].map(([key, { state }]) => `${key.slice(-2)} ${state}`)
  return { tab, env, hub, session, pupil, away }
}

/** Of the first lesson of the day. */
async function lessonAddress(world: World): Promise<string> {
  // This page is opened to get at the timetable and is closed again at once, so it doesn't take
  // part in the test as another tab. The class comes from the day's first lesson and need not be
  // that of `ADDRESS`, which is why the lesson tests compare with `pupil(n).uid` rather than with
  // fixed uids.
  const { tab, hub } = await openRollCall(world)
  const config = await world.run(hub.getConfig())
  tab.close()
  const date = localDate(world.phone.clock)
  const [next] = effectiveLessons(timetableOf(config), date)
  const address = `https://localhost/pe/m/rollcall.html?c=${next?.className}&cid=${next?.classId}`
  return withLesson(address, createContext(config, date, next, `${next?.classId}`, `pe-${next?.classId}`))
}

/**
 * Opens the queue page for the same class and the same lesson, since just the page name in the
 * address is exchanged. The photo maker reports a fault whenever it is called, so a test has to
 * sign in by way of `withoutPhoto`.
 */
async function openLineUpPage(world: World, address: string) {
  const { tab, parts } = await openAnyPage(world, address.replace('rollcall', 'queue'))
  const opened = openLineUp(parts.life.config, readClassAddress(new URL(address)))
  if (opened.state !== 'open') throw new Error(opened.state)
  const { group } = opened
  const noPhoto = async () => ({ fault: 'unreadable' }) as never
  const { signing } = createLineUp({ ...parts, group, makePhoto: noPhoto, tell: async () => undefined })
  parts.hub.mountChrome()
  return { tab, signing }
}

/** Everybody is there, whatever is marked in the list. */
async function signInLineUp(world: World, address: string): Promise<void> {
  const { signing } = await openLineUpPage(world, address)
  signing.withoutPhoto('all-present')
  await world.run(signing.submit())
  await world.phone.clock.advance(1000)
  // The first press only told of marks in the list, if there are any.
  await world.run(signing.submit())
}

/** Presses the notice's button twice, with the app ending at a write. False: it came to no end. */
async function handInLeft(
  { phone, run }: World,
  { tab, env, session }: Awaited<ReturnType<typeof openRollCall>>,
  writes: number,
): Promise<boolean> {
  // Taken before the writes are counted. Both presses hand over this same object, as a double tap
  // would, and the second one must not lead to a second record.
  const left = session.left.next.value
  const pressTwice = async () => {
    if (left) await Promise.all([session.left.submit(left), session.left.submit(left)])
    // The page gets ten more seconds while the limit still holds, so the app can also end in the
    // work that follows the presses, not just in the presses themselves.
    await new Promise<void>((next) => env.clock.after(10_000, next))
  }
  phone.crashAfterWrites(writes)
  await run(tab.outcome(pressTwice()))
  // Lifted again because the limit belongs to the phone and not to the tab: the page that is
  // opened next has to be able to write.
  phone.crashAfterWrites(Number.POSITIVE_INFINITY)
  return !tab.alive
}

/**
 * The uids of the absent alone. A pupil on leave is not among them, and a payload without the list
 * counts as nobody absent.
 */
const absentOf = ({ absent }: Payload) =>
  ((absent ?? []) as { student_uid: string }[]).map(({ student_uid }) => student_uid)

test('wherever the app dies, the roll call arrives once with its marks, or is still there to be sent', async () => {
  // Each round starts with a new phone and lets the app get one write further. The first round
  // that the app survives has gone through the whole work, so the test ends there. Should 60
  // rounds not be enough, the error after the loop makes the test fail instead of letting it pass
  // without having seen the end.
  for (let writes = 1; writes < 60; writes++) {
    const world = await pairedPhone()
    const { phone, run, computer } = world
    const { tab, session, pupil } = await openRollCall(world)
    phone.crashAfterWrites(writes)
    const work = async () => {
      session.tap(pupil(2))
      session.submit()
      for (let tick = 0; tick < 10; tick++) await new Promise<void>((next) => tab.env.clock.after(1000, next))
    }
    await run(tab.outcome(work()))
    const crashed = !tab.alive
    phone.crashAfterWrites(Number.POSITIVE_INFINITY)

    // The next visit gets half a minute to deliver by itself what the dead page had already
    // numbered. If the inbox is empty after that, the marks have to be on the screen still, ready
    // to be sent by hand. This holds from the first write on, so the tap has to be kept by then.
    const again = await openRollCall(world)
    await phone.clock.advance(30_000)
    const calls = () => computer.inbox.records().filter(({ type }) => type === 'rollcall')
    if (calls().length === 0) {
      // The count of writes stands in both the expected and the actual value, here and in the
      // other loops. It can't make the comparison fail, but a failure then tells at which write
      // the app ended.
      expect([writes, again.session.phase.value, again.away()]).toEqual([writes, 'marking', ['03 缺勤']])
      again.session.submit()
      await phone.clock.advance(30_000)
    }
    expect([writes, calls().map(({ state, data }) => [state, absentOf(data)])]).toEqual([
      writes,
      [['committed', ['stu-50303']]],
    ])
    // A booked call makes room: the page that saw it through stands at an empty next roll call and
    // does not keep the old marks.
    expect([writes, again.session.phase.value, again.away()]).toEqual([writes, 'marking', []])
    if (!crashed) return
  }
  throw new Error('The work never came to its end')
}, 120_000)

test('a refused roll call is sent again with its marks, one that is on its way leaves the next one alone', async () => {
  const world = await pairedPhone()
  const { phone, computer } = world
  // With `books` off, the computer takes a record in but leaves it at received. The test then
  // decides itself when the record is refused or settled.
  computer.books = false
  const { session, pupil, away } = await openRollCall(world)
  session.tap(pupil(0))
  session.pick(pupil(8), '病假', true)
  session.submit()
  await phone.clock.advance(2000)
  expect(session.phase.value).toBe('received')
  // The call is on its way, so this tap must change nothing. Otherwise the screen would show marks
  // that the record sent does not have.
  session.tap(pupil(1))
  expect(away()).toEqual(['01 缺勤', '09 请假'])

  const [first] = computer.inbox.records()
  await computer.inbox.refuse(first?.qid ?? '', '学生不在名单')
  await phone.clock.advance(10_000)
  expect([session.phase.value, away()]).toEqual(['marking', ['01 缺勤', '09 请假']])
  session.submit()
  await phone.clock.advance(2000)
  // Begins the next roll call while the second attempt is still under way. Its being booked later
  // must not clear the mark on `pupil(4)`, which belongs to the new one.
  session.message.value?.action?.press()
  session.tap(pupil(4))
  await computer.inbox.settle()
  await phone.clock.advance(30_000)
  expect([session.phase.value, away()]).toEqual(['marking', ['05 缺勤']])
  const calls = computer.inbox.records().map(({ state, data }) => [state, ...absentOf(data)])
  expect(calls).toEqual([
    ['failed', 'stu-50301'],
    ['committed', 'stu-50301'],
  ])
  // The leave of `pupil(8)` went out with the refused call and again with the booked one, and
  // still makes one row.
  expect(session.leaves.rows.value?.map(({ entry }) => entry.student_uid)).toEqual(['stu-50309'])
})

// In the `local` phase the main button presses `callAgain` instead of sending. That is why the
// message offers no button of its own, and why the queue holds one call after two presses.
test('without a computer, the main button begins the next roll call', async () => {
  const world = hubPhone()
  const { hub } = (await openAnyPage(world, ADDRESS)).parts
  hub.saveLocalRoster([{ uid: 'stu-01', name: '王浩宇', className: '五年级3班' }])
  const { session, pupil, away } = await openRollCall(world, ADDRESS.replace(/&cid=.*/, ''))
  session.tap(pupil(0))
  session.submit()
  await world.phone.clock.advance(2000)
  const { label } = buttonText(session.phase.value, 1)
  expect([session.phase.value, label, session.message.value?.action]).toEqual([
    'local',
    '再点一次名',
    undefined,
  ])
  session.submit()
  expect([session.phase.value, away(), hub.queueCount()]).toEqual(['marking', [], 1])
})

test('an earlier day that the teacher chose stays, a day that has passed does not', async () => {
  const world = await pairedPhone()
  const { clock } = world.phone
  const { tab, hub, session, pupil } = await openRollCall(world)
  const [today, yesterday] = [0, 1].map((days) => hub.localDate(clock.now() - days * DAY_MS))
  // Puts the page in the background, moves the wall clock by whole days and brings it back. With 0
  // days it is a mere return on the same day, which must leave a chosen date alone.
  const comeBackAfter = async (days: number) => {
    tab.hide()
    await clock.advance(1000)
    clock.setWall(clock.now() + days * DAY_MS)
    tab.show()
    await clock.advance(1000)
  }

  session.chooseDate(yesterday ?? '')
  await comeBackAfter(0)
  const again = await openRollCall(world)
  expect([session.date.value, again.session.date.value]).toEqual([yesterday, yesterday])
  expect(again.session.notice.value).toContain(`这是 ${yesterday} 没提交的点名`)

  // The mark is made and taken back, so the draft has been touched but holds nothing worth
  // keeping. After midnight the page may move on to the new day without a notice.
  session.chooseDate(today ?? '')
  session.tap(pupil(0))
  session.makePresent(pupil(0))
  await comeBackAfter(1)
  expect(session.date.value).toBe(hub.localDate())
  expect((await openRollCall(world)).session.notice.value).toBe('')
})

test('a roll call that was left half done overnight names its day above the button while it is marked', async () => {
  const world = await pairedPhone()
  const { clock } = world.phone
  const { tab, hub, session, pupil } = await openRollCall(world)
  session.tap(pupil(0))
  session.pick(pupil(1), '病假', true)
  const thursday = hub.localDate()
  tab.hide()
  clock.setWall(clock.now() + DAY_MS)
  tab.show()
  await clock.advance(1000)
  // Marked after midnight, on top of the two marks of the evening before. When the date is then
  // set to today, all three go along. In the test that follows, where nothing was marked since the
  // day changed, the old marks stay behind with their own day.
  session.tap(pupil(30))
  const again = await openRollCall(world)
  for (const { message } of [session, again.session]) {
    expect(message.value?.text).toMatch(`这是 ${thursday} 没提交的点名`)
  }
  again.session.chooseDate(hub.localDate())
  expect([again.session.message.value, again.away().length]).toEqual([undefined, 3])
})

// `putUnderItsDay` writes the copy for the old day before it clears the draft on the screen. An
// end between the two leaves the marks in both places, while the other order could lose them. So
// the test asks both that yesterday's call is still waiting and that it arrives once.
test("yesterday's absentees stay with yesterday when today's roll call begins, wherever the app dies", async () => {
  for (let writes = 1; writes < 60; writes++) {
    const world = await pairedPhone()
    const { phone, run, computer } = world
    const taken = await openRollCall(world)
    taken.session.tap(taken.pupil(2))
    taken.tab.close()
    phone.clock.setWall(phone.clock.now() + DAY_MS)
    const [today, yesterday] = [0, DAY_MS].map((ago) => localDate(phone.clock, phone.clock.now() - ago))
    /** Whoever has come halfway goes on from there. */
    const callToday = ({ session, pupil, away }: Awaited<ReturnType<typeof openRollCall>>) => {
      session.chooseDate(today ?? '')
      // The first page may have died after today's mark was kept or after the call was sent. A
      // second tap would then take the mark back or hit a closed list, so it is made just when the
      // list is open and empty.
      if (session.phase.value === 'marking' && away().length === 0) session.tap(pupil(4))
      expect([writes, session.date.value, away()]).toEqual([writes, today, ['05 缺勤']])
      session.submit()
    }

    const page = await openRollCall(world)
    phone.crashAfterWrites(writes)
    const work = async () => {
      callToday(page)
      await new Promise<void>((next) => page.env.clock.after(10_000, next))
    }
    await run(page.tab.outcome(work()))
    const crashed = !page.tab.alive
    phone.crashAfterWrites(Number.POSITIVE_INFINITY)

    const again = await openRollCall(world)
    await phone.clock.advance(30_000)
    if (computer.inbox.records().length === 0) callToday(again)
    await phone.clock.advance(30_000)
    // Yesterday's call has to be waiting untouched after today's was booked: 44 present and 1
    // absent make the class of 45. It is handed in last, so it comes second in the inbox although
    // its date is earlier.
    const { next, submit } = again.session.left
    expect([writes, next.value?.call.date, next.value?.label]).toEqual([
      writes,
      yesterday,
      '到44 缺1 迟0 假0',
    ])
    if (next.value) await run(submit(next.value))
    await phone.clock.advance(30_000)
    const calls = computer.inbox.records().map(({ data, state }) => [data['date'], ...absentOf(data), state])
    expect([writes, calls]).toEqual([
      writes,
      [
        [today, 'stu-50305', 'committed'],
        [yesterday, 'stu-50303', 'committed'],
      ],
    ])
    expect([writes, next.value, again.away()]).toEqual([writes, undefined, []])
    if (!crashed) return
  }
  throw new Error('The work never came to its end')
}, 120_000)

test('whoever chooses the earlier day again goes on with its marks', async () => {
  const world = await pairedPhone()
  const { clock } = world.phone
  const taken = await openRollCall(world)
  const monday = taken.hub.localDate()
  taken.session.tap(taken.pupil(2))
  // Takes back the mark on `pupil(2)`. Whatever comes back for Monday later must therefore be the
  // mark of the second visit, `04 缺勤`, alone.
  taken.session.reset()
  taken.tab.close()
  const marked = await openRollCall(world)
  marked.session.tap(marked.pupil(3))
  marked.tab.close()
  clock.setWall(clock.now() + 2 * DAY_MS)
  const [tuesday, today] = [DAY_MS, 0].map((ago) => localDate(clock, clock.now() - ago))
  // This page reads the draft while it still holds Monday's marks and then lies idle. By the time
  // it chooses a date, the other page has changed the draft several times, so its change is
  // refused, and it keeps showing what it had.
  const other = await openRollCall(world)
  const { session, away } = await openRollCall(world)
  // Each step gives the chosen day, the marks on the screen and the day that is left waiting.
  // Choosing Monday takes its draft back from where it waited, so nothing is left then. Going on
  // to Tuesday puts it back, although Tuesday has no marks of its own.
  for (const [date, marks, left] of [
    [today, [], monday],
    [monday, ['04 缺勤'], undefined],
    // A slip of the finger on the way to today.
    [tuesday, [], monday],
    [today, [], monday],
  ] as const) {
    session.chooseDate(date ?? '')
    await clock.advance(100)
    expect([session.date.value, away(), session.left.next.value?.call.date]).toEqual([date, marks, left])
  }
  other.session.chooseDate(today ?? '')
  expect([other.away(), other.session.message.value?.text]).toEqual([
    ['04 缺勤'],
    '点名已在另一页面更新，请刷新后继续',
  ])
})

test.each([
  ["a lesson's", true, '第1节，到43 缺1 迟0 假1', '今天第1节已点过名；再提交会多记一条'],
  ["the class's own", false, '到43 缺1 迟0 假1', '今天已点过名；再提交会多记一条'],
])(
  '%s roll call that is left half done is named where the class is called otherwise, and handed in once, wherever the app dies',
  async (_, inLesson, label, warning) => {
    for (let writes = 1; writes < 60; writes++) {
      const world = await pairedPhone()
      const { phone, run, computer } = world
      const lesson = await lessonAddress(world)
      const own = lesson.replace(/&lesson=.*/, '')
      // The marks are made at the first address and discovered from the second. Cutting off the
      // `lesson` parameter gives the same class outside its lesson, and the table runs the pair in
      // both directions.
      const [first, second] = inLesson ? [lesson, own] : [own, lesson]
      const taken = await openRollCall(world, first)
      const [absent, ill] = [taken.pupil(2), taken.pupil(5)]
      taken.session.tap(absent)
      taken.session.pick(ill, '病假', true)
      taken.tab.close()
      const openOther = async () => {
        const page = await openRollCall(world, second)
        await phone.clock.advance(100)
        return page
      }

      const page = await openOther()
      const left = page.session.left.next.value
      expect([left?.label, page.session.message.value]).toEqual([label, undefined])
      const crashed = await handInLeft(world, page, writes)

      const again = await openOther()
      await phone.clock.advance(3000)
      const still = again.session.left.next.value
      if (still) await run(again.session.left.submit(still))
      await phone.clock.advance(60_000)
      const context = lessonInSearch(new URL(lesson).search) as unknown as LessonContext
      const noted = createAttendanceReader(again.env)(context, again.hub)
      // The lesson's attendance comes from the lesson's call. A call for the class as such does
      // not count for the lesson, even on the same day, so the reader then finds nothing.
      expect([writes, noted && absentOf({ ...noted })]).toEqual([writes, inLesson ? [absent.uid] : null])
      again.session.pick(again.pupil(0), '迟到', true)
      expect([writes, again.session.message.value?.text]).toEqual([
        writes,
        `${again.pupil(0).name} 已记迟到。${warning}`,
      ])
      // The page where the marks were made has to learn that they were handed in elsewhere. The
      // lesson shows its call as confirmed, since it has just one, while the class page is ready
      // for another.
      const back = await openRollCall(world, first)
      await phone.clock.advance(10_000)
      expect([writes, back.session.phase.value]).toEqual([writes, inLesson ? 'confirmed' : 'marking'])
      const calls = computer.inbox.records().map(({ state, data }) => [state, ...absentOf(data)])
      expect([writes, calls]).toEqual([writes, [['committed', absent.uid]]])
      if (!crashed) return
    }
    throw new Error('The work never came to its end')
  },
  120_000,
)

test('a roll call left half done says so when the class has been called otherwise', async () => {
  const world = await pairedPhone()
  const { clock } = world.phone
  const address = await lessonAddress(world)
  const ofClass = address.replace(/&lesson=.*/, '')
  const taken = await openRollCall(world, address)
  taken.session.tap(taken.pupil(2))
  const { hub, session } = await openRollCall(world, ofClass)
  await clock.advance(100)
  // Tells whether handing in the waiting call would give the class a second one for that day. It
  // turns true once the class itself has been called, and is still true when looked at from the
  // next day.
  const isSecond = () => session.left.next.value?.isSecond
  expect(isSecond()).toBe(false)
  session.submit()
  await clock.advance(10_000)
  expect([isSecond(), session.message.value?.text]).toEqual([true, '电脑已保存这次点名，可以点下一个班了'])
  clock.setWall(clock.now() + DAY_MS)
  expect(hub.weekLog('rollcall')).toHaveLength(1)
  const next = await openRollCall(world, ofClass)
  await clock.advance(100)
  expect(next.session.left.next.value?.isSecond).toBe(true)

  await signInLineUp(world, ofClass)
  const signedIn = await openRollCall(world, ofClass)
  await clock.advance(100)
  expect(signedIn.session.message.value?.text).toBe('今天已点过名；再提交会多记一条')
})

test.each([
  ['booked leaves the next day', true, 1, undefined],
  ['refused waits', false, 0, expect.stringContaining('没提交的点名')],
])('a full class that was %s to an open page', async (_, books, days, says) => {
  const world = await pairedPhone()
  const { clock } = world.phone
  const { computer } = world
  computer.books = books
  const { tab, hub, session } = await openRollCall(world)
  const first = clock.now()
  // Sent without a single mark, as a class with everybody there. Such a call has no marks to show
  // that it matters, so the page must go by what became of it: a booked one gives way to the new
  // day, a refused one holds the page at its own date.
  session.submit()
  await clock.advance(2000)
  if (!books) await computer.inbox.refuse(computer.inbox.records()[0]?.qid ?? '', '请核对')
  await clock.advance(10_000)
  tab.hide()
  clock.setWall(clock.now() + DAY_MS)
  tab.show()
  await clock.advance(1000)
  expect([session.date.value, session.message.value?.text]).toEqual([
    hub.localDate(first + days * DAY_MS),
    says,
  ])
})

test.each([
  ['not sent yet takes no more marks', false, ['marking', true, '课次已跨日，请回今日课重新选择']],
  ['on its way goes on', true, ['received', false, '点名已发到电脑，电脑保存好后这里会显示；不用重新提交']],
  ['booked leads to today', 'booked', ['confirmed', true, '课次已跨日，请回今日课重新选择']],
])("a lesson's roll call that is left open overnight and is %s", async (_, sent, morning) => {
  const world = await pairedPhone()
  const { phone, run, computer } = world
  // `sent` has three values: false leaves the marks unsent, true sends them to a computer that
  // doesn't book, and `'booked'` sends them to one that does.
  computer.books = sent === 'booked'
  const { tab, hub, session, pupil, away } = await openRollCall(world, await lessonAddress(world))
  const lessonDay = session.date.value
  session.pick(pupil(0), '病假', true)
  if (sent) session.submit()
  await phone.clock.advance(10_000)
  tab.hide()
  phone.clock.setWall(phone.clock.now() + DAY_MS)
  tab.show()
  await phone.clock.advance(1000)
  await run(hub.getConfig(true))
  session.tap(pupil(1))
  expect([session.phase.value, session.closed.value, session.message.value?.text]).toEqual(morning)
  expect(away()).toHaveLength(1)
  if (sent) return

  const late = session.message.value?.action
  late?.press()
  // The first press writes the numbered submission into the draft before it sends. The second
  // finds it there and returns, so one record arrives, under the lesson's day.
  late?.press()
  await phone.clock.advance(2000)
  const [record, ...more] = computer.inbox.records()
  expect([record?.data['date'], absentOf(record?.data ?? {}).length, more]).toEqual([lessonDay, 0, []])
  await computer.inbox.refuse(record?.qid ?? '', '请核对')
  await phone.clock.advance(10_000)
  computer.books = true
  // The action is read from the message again, because the refusal has put another one there. It
  // sends a new record for the same lesson day, and the failed one stays beside it.
  session.message.value?.action?.press()
  await phone.clock.advance(10_000)
  expect(computer.inbox.records().map(({ data, state }) => [data['date'], state])).toEqual([
    [lessonDay, 'failed'],
    [lessonDay, 'committed'],
  ])
  expect(session.phase.value).toBe('confirmed')
})

test.each([
  ['near', 'http://192.168.1.20:8765'],
  ['away', 'http://elsewhere'],
])(
  "%s: a lesson's roll call that nobody handed in is handed in later for its own day, once, wherever the app dies",
  async (_, origin) => {
    for (let writes = 1; writes < 60; writes++) {
      const world = await pairedPhone()
      const { phone, computer } = world
      const address = await lessonAddress(world)
      const taken = await openRollCall(world, address)
      const [absent, ill] = [taken.pupil(2), taken.pupil(5)]
      taken.session.tap(absent)
      taken.session.pick(ill, '病假', true)
      const date = taken.hub.localDate()
      taken.tab.close()
      phone.clock.setWall(phone.clock.now() + 7 * DAY_MS)

      const openNext = async () => {
        const page = await openRollCall(world, address.replace(/&lesson=.*/, ''))
        await phone.clock.advance(100)
        return page
      }
      const page = await openNext()
      const left = page.session.left.next.value
      expect([left?.call.date, left?.label]).toEqual([date, '第1节，到43 缺1 迟0 假1'])
      const home = computer.origin
      computer.origin = origin
      const crashed = await handInLeft(world, page, writes)

      const again = await openNext()
      const still = again.session.left.next.value
      // Not waited for: the computer comes back within reach in the next step, while this attempt
      // is still open.
      if (still) void again.session.left.submit(still)
      computer.origin = home
      await phone.clock.advance(60_000)
      const calls = computer.inbox
        .records()
        .map(({ state, data }) => [state, data['date'], ...absentOf(data)])
      expect([writes, calls]).toEqual([writes, [['committed', date, absent.uid]]])
      // The leave goes under the day of the lesson a week ago, not under the day on which it was
      // handed in.
      expect(again.session.leaves.rows.value?.map(({ entry }) => [entry.date, entry.student_uid])).toEqual([
        [date, ill.uid],
      ])
      expect([again.session.left.next.value, again.session.phase.value, again.away()]).toEqual([
        undefined,
        'marking',
        [],
      ])
      if (!crashed) return
    }
    throw new Error('The work never came to its end')
  },
  120_000,
)

test('an earlier roll call is named only while the computer may not have it, and can be thrown away', async () => {
  const world = await pairedPhone()
  const { phone, run, computer } = world
  computer.books = false
  const address = await lessonAddress(world)
  const { tab, hub, session, pupil } = await openRollCall(world, address)
  const [date, key] = [hub.localDate(), 'rollcall:七年级2班']
  session.tap(pupil(2))
  tab.close()
  await signInLineUp(world, address)
  await phone.clock.advance(2000)
  phone.clock.setWall(phone.clock.now() + DAY_MS)

  const classAddress = address.replace(/&lesson=.*/, '')
  const next = await openRollCall(world, classAddress)
  const drafts = createFormDrafts(next.env, next.hub)
  const old = { date, ids: [], absent: {}, late: {}, leave: {} }
  drafts.write('rollcall', `${key}:lesson:${date}:["old"]`, old)
  const named = async () => {
    const page = await openRollCall(world, classAddress)
    await phone.clock.advance(10_000)
    return page.session.left
  }
  const refuseLast = async () => {
    await computer.inbox.refuse(computer.inbox.records().at(-1)?.qid ?? '', '请核对')
    await phone.clock.advance(10_000)
  }
  // The marks are still on the phone, but the line-up has reached the computer for the same
  // lesson, so they are not offered. Nor is the draft written by hand above, which has no pupils
  // and no marks. Once the line-up is refused, the lesson has no call and its marks are named.
  expect((await named()).next.value).toBeUndefined()
  await refuseLast()
  const left = await named()
  const one = left.next.value
  if (one) await run(left.submit(one))
  expect([one?.submission, left.next.value]).toEqual([null, undefined])
  await phone.clock.advance(2000)
  await refuseLast()
  const refused = left.next.value
  if (refused) left.drop(refused)
  // It is named again after its own refusal, now with the submission it went out with. Before it
  // was handed in, the same draft had none.
  expect([refused?.submission?.payload.date, left.next.value]).toEqual([date, undefined])
  expect((await named()).next.value).toBeUndefined()
})

test('an earlier roll call that could not be handed in stays named, and goes under its first number', async () => {
  const world = await pairedPhone()
  const { phone, run, computer } = world
  const address = await lessonAddress(world)
  const taken = await openRollCall(world, address)
  taken.session.tap(taken.pupil(2))
  taken.tab.close()
  phone.clock.setWall(phone.clock.now() + DAY_MS)
  const { hub, session } = await openRollCall(world, address.replace(/&lesson=.*/, ''))
  const { next, submit } = session.left
  await phone.clock.advance(2000)
  const handIn = async () => {
    if (next.value) await run(submit(next.value))
    await phone.clock.advance(2000)
  }
  // Fails one attempt on the phone's side. The computer has refused nothing, so `refused` stays
  // false, and the draft keeps the number it was given. The next attempt goes out under that
  // number, by which a record can be recognised if it comes twice.
  vi.spyOn(hub, 'submit').mockRejectedValueOnce(new Error('账号检查超时'))
  await handIn()
  const [number, refused] = [next.value?.submission?.qid, next.value?.refused]
  expect([session.message.value?.text, refused]).toEqual([
    '还没交上去，手机里的点名还在：账号检查超时',
    false,
  ])
  await handIn()
  expect([next.value, computer.inbox.records().map(({ qid }) => qid)]).toEqual([undefined, [number]])
})

test.each([
  ['near', 'http://192.168.1.20:8765'],
  ['away', 'http://elsewhere'],
])(
  '%s: a lesson signed in as a line-up is booked once, wherever the app dies',
  async (_, origin) => {
    for (let writes = 1; writes < 60; writes++) {
      const world = await pairedPhone()
      const { phone, run, computer } = world
      const address = await lessonAddress(world)
      const left = await openRollCall(world, address)
      left.tab.freeze()
      const lineUp = await openLineUpPage(world, address)
      const absent = left.pupil(2).uid
      const home = computer.origin
      computer.origin = origin
      phone.crashAfterWrites(writes)
      lineUp.signing.withoutPhoto('all-present')
      lineUp.signing.tapCard(absent)
      await run(lineUp.tab.outcome(Promise.all([lineUp.signing.submit(), lineUp.signing.submit()])))
      const crashed = !lineUp.tab.alive
      phone.crashAfterWrites(Number.POSITIVE_INFINITY)

      lineUp.tab.close()
      left.tab.thaw()
      // After a survived round the test goes on with the page that was frozen before the sign-in,
      // so what it shows may be out of date. `createSubmit` calls `readNoted` before it looks at
      // the phase, which lets it find the line-up and ask about it instead of sending a second
      // call.
      const { session, pupil, away } = crashed ? await openRollCall(world, address) : left
      if (session.phase.value === 'marking') session.tap(pupil(2))
      session.submit()
      computer.origin = home
      await phone.clock.advance(60_000)
      const calls = computer.inbox.records().map(({ state, data }) => [state, absentOf(data)])
      expect([writes, calls]).toEqual([writes, [['committed', [absent]]]])
      expect([writes, session.phase.value, away()]).toEqual([writes, 'confirmed', ['03 缺勤']])
      if (!crashed) return
    }
    throw new Error('The work never came to its end')
  },
  120_000,
)

test('a lesson has its roll call also when a full phone has given up the receipt', async () => {
  const world = await pairedPhone()
  const { phone } = world
  const address = await lessonAddress(world)
  const { tab, session, pupil } = await openRollCall(world, address)
  session.tap(pupil(2))
  tab.close()
  await signInLineUp(world, address)
  await phone.clock.advance(10_000)
  for (const key of phone.storage.keys()) {
    // Takes away the receipts and leaves everything else in storage. That the lesson was signed in
    // has to be known from what remains, both on its own page and on the next day, when its old
    // marks must not be offered.
    if (key.startsWith('pe-m-business-receipt:')) phone.storage.delete(key)
  }
  expect((await openRollCall(world, address)).session.phase.value).toBe('confirmed')
  phone.clock.setWall(phone.clock.now() + DAY_MS)
  const next = await openRollCall(world, address.replace(/&lesson=.*/, ''))
  await phone.clock.advance(100)
  expect(next.session.left.next.value).toBeUndefined()
})

test('a lesson that was signed in after its roll call goes on with who was there then', async () => {
  const world = await pairedPhone()
  const { phone } = world
  const address = await lessonAddress(world)
  const { tab, session, pupil } = await openRollCall(world, address)
  session.tap(pupil(2))
  session.submit()
  await phone.clock.advance(1000)
  tab.close()
  await signInLineUp(world, address)
  await phone.clock.advance(10_000)
  const { env, hub } = await openRollCall(world)
  await phone.clock.advance(10_000)
  const context = lessonInSearch(new URL(address).search) as unknown as LessonContext
  // The roll call had one pupil absent and the later line-up had everybody there. The later one
  // counts for the lesson, so the list is empty.
  expect(createAttendanceReader(env)(context, hub)?.absent).toEqual([])
})

test('a lesson whose line-up was of another day, or is refused, asks for the roll call', async () => {
  const world = await pairedPhone()
  const { phone, run, computer } = world
  computer.books = false
  const address = await lessonAddress(world)
  const { signing } = await openLineUpPage(world, address)
  const day = signing.date.value
  signing.withoutPhoto('all-present')
  // The line-up is made on the lesson's page but dated the day before, so it must not stand for
  // today's lesson.
  signing.chooseDate(localDate(phone.clock, phone.clock.now() - DAY_MS))
  await run(signing.submit())
  const { session } = await openRollCall(world, address)
  expect(session.phase.value).toBe('marking')

  signing.newRound()
  signing.allPresent()
  signing.chooseDate(day)
  await run(signing.submit())
  // Nothing is marked and nothing is sent here. The press makes the page look again at what the
  // lesson has, and it closes in favour of the line-up until the computer refuses that one.
  session.submit()
  const { label, hint } = buttonText(session.phase.value, 45)
  expect([label, hint, session.closed.value]).toEqual(['本节已在队列签到', '45 人 · 不用再点名', true])
  await phone.clock.advance(2000)
  await computer.inbox.refuse(computer.inbox.records().at(-1)?.qid ?? '', '请核对')
  await phone.clock.advance(20_000)
  expect([session.phase.value, session.closed.value]).toEqual(['marking', false])
})

test('out of reach of the computer no other page of the lesson opens, and the roll call is still said to be kept', async () => {
  const world = await pairedPhone()
  const { phone, run, computer } = world
  const { parts } = await openRecording(world, await lessonAddress(world))
  computer.origin = 'http://elsewhere'
  const refusals: string[] = []
  const sheet = async (title: string) => void refusals.push(title)
  // The session is built here by hand so that the hub's `sheet` can be exchanged for one that
  // collects the titles of the refusals.
  const session = createSession({ ...parts, hub: { ...parts.hub, sheet } as MHub })
  session.submit()
  await phone.clock.advance(30_000)
  await run(session.lesson.goOn('class'))
  expect([refusals, session.message.value?.text]).toEqual([
    ['无法核对最新课表，请连接电脑后重试'],
    expect.stringContaining('点名已存手机'),
  ])
})

test('whoever comes back from another page of the lesson can go on to the next one', async () => {
  const world = await pairedPhone()
  const { tab, session } = await openRollCall(world, await lessonAddress(world))
  for (const page of ['class', 'points'] as const) {
    await world.run(session.lesson.goOn(page))
    // Freezing and thawing stands for going back to a page that the browser kept in memory.
    // Whatever `goOn` set when it left for the first page must not block the second.
    tab.freeze()
    tab.thaw()
    await world.phone.clock.advance(1000)
  }
  expect(tab.addresses.map((address) => new URL(address).pathname)).toEqual([
    '/pe/m/class.html',
    '/pe/m/points.html',
  ])
})

test("a lesson's roll call that never got away is sent although its page does not open again", async () => {
  const world = await pairedPhone()
  const { phone, computer } = world
  const { env, hub, session, pupil } = await openRollCall(world)
  const drafts = createFormDrafts(env, hub)
  session.tap(pupil(3))
  session.submit()
  // The draft can be read right after the press, because the submission is written into it before
  // sending begins. The test turns this real submission into one of another class's lesson from
  // yesterday, with its own number.
  const draft = drafts.read<RollCallDraft>('rollcall', 'rollcall:五年级3班')
  const { payload } = draft?.submission ?? {}
  const date = hub.localDate(phone.clock.now() - DAY_MS)
  const submission = { ...draft?.submission, qid: 'q-lesson-1', payload: { ...payload, date } }
  drafts.write('rollcall', `rollcall:五年级1班:lesson:${date}:["l1"]`, { ...draft, date, submission })
  // The page of a different class is opened. About a second and a half later its tidying goes
  // through the other drafts of the same kind and gives the stranded call to the computer. The
  // class's own call arrives too, so the test looks for one record among several.
  await openRollCall(world)
  await phone.clock.advance(30_000)
  expect(computer.inbox.records().map(({ qid, data }) => [qid, data['date']])).toContainEqual([
    'q-lesson-1',
    date,
  ])
})

test('a second tab neither overwrites the marks nor sends them twice', async () => {
  const world = await pairedPhone()
  const { phone, computer } = world
  // Both tabs read the empty draft before either of them marks. The first tap changes the stored
  // draft, so the second tab's tap can't be kept and does not stay on its screen either.
  const [one, other] = [await openRollCall(world), await openRollCall(world)]
  one.session.tap(one.pupil(0))
  other.session.tap(other.pupil(7))
  expect(other.away()).toEqual([])
  expect(other.session.message.value?.text).toBe('点名已在另一页面更新，请刷新后继续')
  one.session.submit()
  other.session.submit()
  await phone.clock.advance(20_000)
  expect(computer.inbox.records().map(({ data }) => absentOf(data))).toEqual([['stu-50301']])
})

test('a changed roster refuses marks until the page is opened again, which carries over those still listed', async () => {
  const world = await pairedPhone()
  const { run, computer } = world
  const { hub, session, pupil, away } = await openRollCall(world)
  session.tap(pupil(0))
  session.tap(pupil(1))
  // Takes `stu-50301`, who is marked absent, off the computer's list. The open page keeps both
  // marks but accepts no more. A page opened afterwards matches marks by pupil and not by place in
  // the list, so `02 缺勤` stays with the same child, and the notice counts the one who is gone.
  computer.school.students.splice(0, 1)
  await run(hub.getConfig(true))
  session.tap(pupil(5))
  expect(away()).toEqual(['01 缺勤', '02 缺勤'])
  expect(session.message.value?.text).toContain('电脑名单已更新')

  const again = await openRollCall(world)
  expect(again.away()).toEqual(['02 缺勤'])
  expect(again.session.notice.value).toBe(
    '名单已变化，仍在名单里的学生的标记已保留，请核对；1 人已不在名单，标记没有带过来',
  )
})
