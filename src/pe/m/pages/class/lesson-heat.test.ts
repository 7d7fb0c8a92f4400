/*
 * Plays a class test on a simulated phone and computer, leaves results unsaved, turns the clock to
 * the next day and checks what can still be booked. Most helpers take the same world, so storage,
 * clock, network and the computer's records carry over from one opened page to the next. The
 * expected day has to be read before the clock is turned, because results belong to the day of the
 * lesson.
 */
import { expect, test } from 'vitest'
import { localDate } from '../../../../kit/time/local-date.ts'
import { openAnyPage, pairedPhone, pupilsOf, type World } from '../../recording/testing/open-recording.ts'
import { ANOTHER_DAY, createContext, withLesson } from '../../shell/lessons/resolution.ts'
import { effectiveLessons, timetableOf } from '../../shell/schedule/days.ts'
import { openTests } from './opening.ts'
import { type ClassTestSession, createSession } from './session.ts'
import { FIRST_RUN } from './test/items.ts'

const ADDRESS = 'https://localhost/pe/m/class.html?c=五年级3班&cid=c503'
const DAY_MS = 86_400_000

async function openTest(world: World, address = ADDRESS, kept: Record<string, string> = {}) {
  const { tab, parts } = await openAnyPage(world, address, kept)
  const { hub, life } = parts
  const opened = openTests(life.config, new URL(address), hub.localDate())
  if (opened.state !== 'open') throw new Error(opened.state)
  // These sessions get no running stopwatch and ignore requests to go forward, so laps come only
  // from direct calls on the heat or from what was kept.
  const session = createSession({ ...parts, opened, timing: () => null, forward: () => undefined })
  hub.mountChrome()
  await world.phone.clock.advance(100)
  return { tab, hub, session }
}

/** At ten o'clock, wherever the test runs, so that the class has a lesson. */
const schoolDay = () => pairedPhone({ now: new Date(2026, 8, 21, 10).getTime() })

/** The first lesson of the day for the class. */
async function lessonAddress(world: World): Promise<string> {
  const { parts } = await openAnyPage(world, ADDRESS)
  const { config } = parts.life
  const date = localDate(world.phone.clock)
  const lesson = effectiveLessons(timetableOf(config), date).find(({ classId }) => classId === 'c503')
  // The lesson is written into the address, so a page opened with it on a later day still asks for
  // that lesson and not for the current one.
  return withLesson(ADDRESS, createContext(config, date, lesson, 'c503', 'pe-c503'))
}

const turnToNextDay = ({ phone }: World) => phone.clock.setWall(phone.clock.now() + DAY_MS)

/** What the computer has of each score: day, runner, time. */
const booked = ({ computer }: World) =>
  computer.inbox.records().map(({ data, state }) => {
    const { date, scores } = data as never as { date: string; scores: [{ name: string; score: number }] }
    return [date, scores[0].name, scores[0].score, state]
  })

/** A heat of today's lesson has its runners, and the button that saves it was forgotten. */
async function forgetHeat(world: World) {
  const address = await lessonAddress(world)
  const { session, tab } = await openTest(world, address)
  await world.run(session.settings.chooseItem(FIRST_RUN))
  // Three laps but only two runners: the lap of 9000 ms stays without a student and must survive
  // the saving of the others.
  for (const ms of [7920, 8050, 9000]) session.heat.lap(ms)
  const pupil = pupilsOf(session)
  session.heat.roster.assign(0, pupil(4).uid)
  session.heat.roster.assign(1, pupil(2).uid)
  tab.close()
  // Taken before any caller turns the clock, so the expected rows carry the lesson's day. Laps are
  // given in milliseconds and booked in seconds: 7920 becomes 7.92.
  const day = localDate(world.phone.clock)
  const runners = [
    [day, pupil(4).name, 7.92, 'committed'],
    [day, pupil(2).name, 8.05, 'committed'],
  ]
  return { address, runners }
}

test('wherever the app dies, the forgotten heat of a lesson is booked once, for the lesson’s day', async () => {
  // Each round starts a fresh world and lets the app die one write later than the round before.
  // The first round in which the save ends without a crash finishes the test; running out of
  // rounds is a failure, since then not every point was reached.
  for (let writes = 1; writes < 60; writes++) {
    const world = await schoolDay()
    const { phone, run } = world
    const { runners } = await forgetHeat(world)
    turnToNextDay(world)
    // The timetable of a new term says nothing of the lesson.
    world.computer.school.schedule = []

    const next = await openTest(world)
    const left = next.session.leftHeat.value
    if (!left) throw new Error('Nothing leads to the heat')
    // The way back is tested from a page without the lesson in its address: the offered heat
    // yields the address that the following pages open.
    next.session.exits.toHeat(left)
    const [to = ''] = next.tab.addresses
    const { tab, session } = await openTest(world, to)
    // The computer is out of reach during the save, so the result has to survive on the phone
    // alone.
    phone.network.trouble = () => ({ request: 'failed' })
    phone.crashAfterWrites(writes)
    const save = async () => {
      // Two presses in a row must not book the runners twice.
      session.heat.save()
      session.heat.save()
      await new Promise<void>((done) => tab.env.clock.after(1000, done))
    }
    await run(tab.outcome(save()))
    const crashed = !tab.alive
    // Both troubles end before the page is opened again; otherwise the recovery would be cut off
    // as well.
    phone.crashAfterWrites(Number.POSITIVE_INFINITY)
    phone.network.trouble = () => undefined

    const again = await openTest(world, to)
    // After an early crash the runners are still bound to their laps and have to be saved now.
    // After a later one the heat has already let go of them, and a second save would have nothing
    // to take.
    if (again.session.heat.bound.value > 0) again.session.heat.save()
    await phone.clock.advance(30_000)
    // The round's number stands in the comparison so that a failure names the write it happened
    // at. The one lap left is that of 9000 ms without a runner.
    expect([writes, booked(world), again.session.heat.laps.value.length]).toEqual([writes, runners, 1])
    expect(again.session.heat.roster.clearRound.run()).toBe(true)
    again.tab.close()
    expect((await openTest(world)).session.leftHeat.value).toBeUndefined()
    if (!crashed) return
  }
  throw new Error('The work never came to its end')
}, 120_000)

test('of a lesson that is over nothing but its heat is taken, and its stopwatch’s time becomes a lap', async () => {
  const world = await schoolDay()
  const { address } = await forgetHeat(world)
  turnToNextDay(world)
  // Times handed over for another item, 100米跑, while the forgotten heat is one of 50米跑. The item
  // and the three laps below must stay as they were.
  const times = { laps: [8000], project: '100米跑', cid: 'c503', at: world.phone.clock.now() }
  const { session } = await openTest(world, address, { 'pe-m-timer-handoff': JSON.stringify(times) })
  const { heat, entry, settings } = session
  const pupil = pupilsOf(session)
  expect([session.item.value.name, heat.laps.value.length]).toEqual(['50米跑', 3])
  // While the old heat waits, the closed lesson refuses a new start, a chosen student and a typed
  // score alike.
  expect([heat.refusesStart(), await entry.choose(pupil(0)), entry.saveFor(pupil(0), '8.8')]).toEqual([
    '请先核对本轮成绩和当前名单',
    false,
    false,
  ])
  expect(await world.run(settings.startNewTest())).toBe(false)
  heat.roster.clearRound.run()
  // Once the round is cleared, a stopped time of 8500 ms becomes a lap of 8.5 seconds with an
  // empty key, that is, without a runner.
  heat.stop(8500)
  expect(heat.laps.value).toEqual([{ seconds: 8.5, key: '' }])
})

test.each(['is shown again out of the computer’s reach', 'hears from the computer'])(
  'a lesson’s page that was left open over night and %s takes what was measured',
  async (how) => {
    const world = await schoolDay()
    const { address, runners } = await forgetHeat(world)
    const { session, tab, hub } = await openTest(world, address)
    turnToNextDay(world)
    // Has to come before the network is cut, or this case would be the same as the other.
    if (how === 'hears from the computer') await world.run(hub.getConfig(true))
    world.phone.network.trouble = () => ({ request: 'failed' })
    tab.hide()
    tab.show()
    await world.phone.clock.advance(100)
    // The page notices the new day by itself: it is closed for new results, but neither blocked
    // nor sent to another address, so the heat can still be saved from it.
    expect([session.closed, session.blocked.value, tab.addresses]).toEqual([ANOTHER_DAY, '', []])
    expect(session.heat.refusesStart()).toBe('请先核对本轮成绩和当前名单')
    session.heat.save()
    world.phone.network.trouble = () => undefined
    await world.phone.clock.advance(30_000)
    expect(booked(world)).toEqual(runners)
  },
)

test('the time of a single runner is offered for them on a later day, ended or paused, and a typed one is not', async () => {
  // Runs one way of leaving the page and returns the laps found the next day, each with its
  // seconds and whether it belongs to the student chosen before.
  const forgotten = async (leave: (session: ClassTestSession) => void, paused = false) => {
    const world = await schoolDay()
    const address = await lessonAddress(world)
    const { session, tab } = await openTest(world, address)
    await world.run(session.settings.chooseItem(FIRST_RUN))
    await world.run(session.entry.choose(pupilsOf(session)(3)))
    leave(session)
    tab.close()
    turnToNextDay(world)
    const { heat } = (await openTest(world, address)).session
    // For the paused case nothing is stopped before leaving; the time arrives only on the later
    // page and must still find its student.
    if (paused) heat.stop(8500)
    return heat.laps.value.map(({ seconds, key }) => [seconds, key === pupilsOf(session)(3).uid])
  }
  expect(await forgotten(({ heat }) => heat.stop(8500))).toEqual([[8.5, true]])
  expect(await forgotten(() => undefined, true)).toEqual([[8.5, true]])
  expect(await forgotten(({ entry }) => entry.type('8.5'))).toEqual([])
})

test('a typed result whose button was forgotten is offered for the lesson’s day, unless its student has left', async () => {
  const world = await schoolDay()
  const { school } = world.computer
  const address = await lessonAddress(world)
  const { session, tab } = await openTest(world, address)
  session.settings.nameItem('双飞跳绳')
  await session.entry.choose(pupilsOf(session)(1))
  session.entry.type('98')
  // Saving moves the entry on to the next student, so 98 is booked for 李梓涵 while the 99 typed next
  // belongs to 张子轩 and stays unsaved.
  session.entry.save()
  session.entry.type('99')
  const day = localDate(world.phone.clock)
  turnToNextDay(world)
  // The open page already treats the typed text as a forgotten result once the day has turned,
  // before it is closed.
  expect([session.mayRecord(), session.closed, session.forgotten.results.value.length]).toEqual([
    false,
    ANOTHER_DAY,
    1,
  ])
  tab.close()

  const later = await openTest(world)
  // The class has another item of its own by now. The unit is still that of the rope.
  later.session.settings.nameItem('单脚跳')
  const left = later.session.leftHeat.value
  if (!left) throw new Error('Nothing leads to the result')
  later.session.exits.toHeat(left)
  const [to = ''] = later.tab.addresses
  const { forgotten } = (await openTest(world, to)).session
  const shown = () => forgotten.results.value.map(({ pupil, text }) => `${pupil.name} ${text}`)
  expect(shown()).toEqual(['张子轩 99 次'])

  const { students } = school
  // With the student gone from the roster the result is no longer offered. It is not lost, though:
  // after the roster is restored it can be saved below.
  school.students = students.filter(({ name }) => name !== '张子轩')
  await world.run(later.hub.getConfig(true))
  expect((await openTest(world)).session.leftHeat.value).toBeUndefined()
  school.students = students
  await world.run(later.hub.getConfig(true))

  const again = await openTest(world, to)
  for (const result of again.session.forgotten.results.value) again.session.forgotten.save(result)
  await world.phone.clock.advance(30_000)
  expect(booked(world)).toEqual([
    [day, '李梓涵', 98, 'committed'],
    [day, '张子轩', 99, 'committed'],
  ])
  expect([again.session.forgotten.results.value, (await openTest(world)).session.leftHeat.value]).toEqual([
    [],
    undefined,
  ])
})
