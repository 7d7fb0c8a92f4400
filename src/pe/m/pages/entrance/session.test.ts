/*
 * Plays whole visits to the entrance page against a test phone and computer, and checks what the
 * teacher sees, what the phone stores and what the computer receives. A test usually opens the
 * page several times on one `world`: storage, clock and computer carry over, while the session is
 * built anew from them. Work therefore passes from the first page to the next only through the
 * phone's storage or the computer's answers. Time moves by advancing the phone's clock, so a test
 * has to do that before it reads the outcome of sending.
 */
import { expect, test } from 'vitest'
import type { KeyStore } from '../../../../kit/env/env.ts'
import { createCatalogue } from '../../../entrance/catalogue/catalogue.ts'
import { openRecording, pairedPhone, type World } from '../../recording/testing/open-recording.ts'
import { timingKey } from '../../score-page/heat/timing-key.ts'
import type { OpenTiming, StopwatchState } from '../../timing/stopwatch/record.ts'
import { openExam, projectOf } from './opening/exam.ts'
import { tidyDrafts } from './records/tidy.ts'
import { timedOf } from './run/heat.ts'
import { createSession } from './session.ts'
import { draftId } from './work/draft.ts'

/**
 * Timing keys are built from this address too, so a stopwatch record counts as this page's own
 * only when its key was made for the same class.
 */
const ADDRESS = 'https://localhost/pe/m/entrance.html?c=九年级1班&cid=c901'
/**
 * How far the clock is moved before a test reads what the computer has answered.
 */
const SETTLED_MS = 40_000

/**
 * Only writes whose key contains `partOfKey` fail; other writes still go through. One kind of
 * entry can thus be refused while the ordinary draft is still saved.
 */
function fillStorage(local: KeyStore, partOfKey: string): void {
  // Taken out before `local.set` is replaced; looked up later, it would be the new function
  // calling itself.
  const { set } = local
  local.set = (key, text) => {
    if (key.includes(partOfKey)) throw new Error('存储已满')
    set(key, text)
  }
}

/**
 * Opens one more tab on the given world and wires it up as a page would. Calling it twice with the
 * same world is how a test reopens the app; `timing` stands in for what the stopwatch holds during
 * that visit.
 */
async function openEntrance(
  world: World,
  { region = '', address = ADDRESS, fullFor = '', timing = null as StopwatchState | null } = {},
) {
  const { tab, parts } = await openRecording(world, address)
  // Has to come before `createSession`, which already tries to put a draft that does not fit aside
  // while it opens the book.
  if (fullFor) fillStorage(tab.env.local, fullFor)
  const override = region ? { region, cohort: 0 } : undefined
  const config = await world.run(parts.hub.getConfig(true))
  const opened = openExam(config, new URL(address), { catalogue: createCatalogue(), override, year: 2026 })
  if (opened.state !== 'open') throw new Error(opened.state)
  const { exam } = opened
  const session = createSession({ ...parts, exam, timing: () => timing })
  // Comes after the session has read its stored draft, and is told the id of the draft in use.
  tidyDrafts(parts, draftId(exam))
  parts.hub.mountChrome()
  const { entry, choice, standing, heat, withdrawing } = session
  // Ends the test at the spot where something is absent, instead of letting undefined travel on
  // into the session.
  const need = <T>(found: T | undefined): T => {
    if (found === undefined) throw new Error('It is not there')
    return found
  }
  const pupil = (at: number) => need(exam.pupils.all[at])
  return {
    tab,
    session,
    pupil,
    // Takes the same steps as a teacher: project, student, count, save. The result is that of the
    // save, so a page that refuses to record gives false.
    async rope(at: number, count: string) {
      choice.chooseProject(need(projectOf(exam, 'hz_rope')))
      await entry.pick(pupil(at))
      entry.type(count)
      return entry.save()
    },
    /** Laps from 200 seconds on; `runners` names whose they are. */
    run(runners: readonly (number | undefined)[]) {
      // Laps are given in milliseconds, one second apart: `[5, undefined, 1]` makes 200, 201 and
      // 202 seconds.
      for (const at of runners.keys()) heat.lap((200 + at) * 1000)
      const roster = heat.roster(need(session.book.project.peek()))
      // `at` is the place of the lap, `runner` the place of the student in the class. An undefined
      // runner leaves the lap without an owner, so 201 in the example belongs to nobody.
      for (const [at, runner] of runners.entries())
        if (runner !== undefined) roster.assign(at, pupil(runner).refKey)
    },
    // Finds the attempt by its result, so a test that withdraws gives its attempts different
    // results.
    withdraw: (raw: number) =>
      withdrawing.withdraw(need(standing.attempts.peek().find(({ record }) => record.raw === raw))),
    // One line for each attempt: result, verdict and remark. The trim takes off the space that an
    // empty remark would leave, as in '158 committed'.
    listed: () =>
      standing.attempts.value.map((one) =>
        `${one.record.raw} ${standing.verdict(one)} ${standing.remark(one)}`.trim(),
      ),
  }
}

type Page = Awaited<ReturnType<typeof openEntrance>>

/**
 * What the computer has entered in its own store, as opposed to what lies in its inbox.
 */
const booked = ({ computer }: World) => computer.entrance.store().records.map(({ raw }) => raw)
/**
 * A withdrawal is an inbox record of its own, marked as deleted. A count of 158 that was sent and
 * then withdrawn reads '158 committed', 'not 158 committed'.
 */
const sent = ({ computer }: World) =>
  computer.inbox.records().map(({ data, state }) => `${data['deleted'] ? 'not ' : ''}${data['raw']} ${state}`)

/**
 * One piece of work to be interrupted. `before` runs while the phone is still sound; `step` is
 * what the crash hits, and what is repeated if `isUndone` says so on the reopened page.
 */
interface Journey {
  before(page: Page): unknown
  step(page: Page): unknown
  /** The step has left no trace, and the teacher does it again. */
  isUndone(page: Page): boolean
  /**
   * This and the next two lists are compared exactly, order included, so a record sent twice fails
   * as surely as a lost one.
   */
  sent: string[]
  listed: string[]
  /**
   * Seconds of the laps that still wait on the page afterwards.
   */
  laps: number[]
}

test.each<[string, Journey]>([
  [
    'a save',
    {
      before() {},
      step: (page) => page.rope(2, '184'),
      isUndone: (page) => page.listed().length === 0,
      sent: ['184 committed'],
      listed: ['184 committed'],
      laps: [],
    },
  ],
  [
    'a round',
    {
      // Two of the three laps have a runner. Submitting records 200 and 202, and 201 stays behind
      // as a lap.
      before: (page) => page.run([5, undefined, 1]),
      step: (page) => page.session.heat.submit(),
      // Both laps with a runner are still waiting, so nothing of the round was submitted.
      isUndone: (page) => page.session.heat.bound.value === 2,
      sent: ['200 committed', '202 committed'],
      listed: ['200 committed', '202 committed'],
      laps: [201],
    },
  ],
  [
    'a withdrawal',
    {
      before: (page) => page.rope(2, '158'),
      step: (page) => page.withdraw(158),
      // The attempt is still listed, so the withdrawal did not take hold.
      isUndone: (page) => page.listed().length === 1,
      sent: ['158 committed', 'not 158 committed'],
      listed: [],
      laps: [],
    },
  ],
])('wherever the app dies during %s, it happens once', { timeout: 120_000 }, async (_, journey) => {
  // Each turn starts with a new world and lets the phone survive one write more than the last, so
  // the crash moves through the work write by write. The loop ends with the first count that the
  // work does not use up.
  for (let writes = 1; writes < 80; writes++) {
    const world = await pairedPhone()
    const { phone, run } = world
    const first = await openEntrance(world)
    await journey.before(first)
    // Lets the preparation be stored and sent before the crash is armed.
    await phone.clock.advance(10_000)
    phone.crashAfterWrites(writes)
    const work = async () => {
      await journey.step(first)
      // Keeps the work open for ten more seconds, so that a crash while the result is being handed
      // over falls within it too.
      await new Promise<void>((done) => first.tab.env.clock.after(10_000, done))
    }
    await run(first.tab.outcome(work()))
    const crashed = !first.tab.alive
    // Lifts the limit before the reopened page writes to the same phone.
    phone.crashAfterWrites(Number.POSITIVE_INFINITY)

    const again = await openEntrance(world)
    // Done again only if the step left no trace; repeating it regardless would itself make a
    // second record.
    if (journey.isUndone(again)) await journey.step(again)
    await phone.clock.advance(SETTLED_MS)
    const laps = again.session.heat.laps.value.map(({ seconds }) => seconds)
    // `writes` stands on both sides so that a failure shows at which write the crash came.
    expect([writes, sent(world), again.listed(), laps]).toEqual([
      writes,
      journey.sent,
      journey.listed,
      journey.laps,
    ])
    // The first run without a crash has been checked as well by now, and ends the test.
    if (!crashed) return
  }
  // Reached only if all 79 turns crashed; without it the test would pass though the work had never
  // been seen to finish.
  throw new Error('The work never came to its end')
})

test('booked records leave the draft, outlast their receipts, and are withdrawn by their exact tombstone', async () => {
  const world = await pairedPhone()
  const address = `${ADDRESS}&task=task-entrance`
  const first = await openEntrance(world, { address })
  await first.rope(0, '158')
  await first.rope(0, '170')
  await world.phone.clock.advance(SETTLED_MS)
  // Both records have left the draft, so the list on the reopened page cannot come from there.
  expect(first.session.book.now.value.rows).toEqual([])
  const { local } = first.tab.env
  // With the receipts gone too, the next page has to learn of the records in another way.
  for (const key of local.keys()) if (key.startsWith('pe-m-business-receipt:')) local.remove(key)
  first.tab.close()

  const again = await openEntrance(world, { address })
  expect(again.listed()).toEqual(['158 committed', '170 committed'])
  expect(again.session.standing.booked.value).toBe('')
  await again.withdraw(170)
  await world.phone.clock.advance(SETTLED_MS)
  expect(again.session.standing.booked.value).not.toBe('')
  // The inbox holds 158, 170 and the withdrawal of 170 in this order; the first is skipped.
  const [, record, tombstone] = world.computer.inbox.records().map(({ data }) => Object.entries(data))
  // Compared as lists of entries, so the order of the members counts too: the tombstone repeats
  // the record member by member and then adds its two marks.
  expect(tombstone).toEqual([...(record ?? []), ['deleted', true], ['deleted_at', expect.any(String)]])
  expect(world.computer.entrance.rows()).toMatchObject([{ raw: 158, unit: '次', score: '7' }])
})

test('a race holds its project and region; afterwards the way leads back to its round, and the way out asks', async () => {
  const world = await pairedPhone()
  const { session: first } = await openEntrance(world)
  const girls = first.exam.projects.find(({ gender, unit }) => gender === '女' && unit === '秒')
  if (!girls) throw new Error('The girls run nothing')
  // Made in the same way as the key that the session compares with, or the timing would not be
  // recognised as this page's.
  const key = timingKey(timedOf(first.exam, girls), undefined, new URL(ADDRESS))

  // The session finds the project of the open timing while it is created and goes there by itself,
  // so `run` needs no project to be chosen first.
  const during = await openEntrance(world, { timing: { key, running: true } as OpenTiming })
  const { choice, book } = during.session
  const runner = during.session.exam.pupils.all.findIndex(({ sex }) => sex === '女')
  during.run([runner])
  expect([book.project.value?.name, choice.mayChangeRegion()]).toEqual([girls.name, false])
  expect(during.session.guard.hasInput()).toBe(false)

  // Opened without a timing, the page still has the lap and its runner from the draft. The region
  // is free again, but leaving now counts as leaving input behind.
  const { session } = await openEntrance(world)
  expect([session.choice.mayChangeRegion(), session.guard.hasInput()]).toEqual([true, true])
  const forBoth = session.exam.projects.find(({ gender }) => gender !== '女' && gender !== '男')
  // Moves off the girls' project first; then the boys are chosen and the lap is out of sight, yet
  // kept in `elsewhere`.
  if (forBoth) session.choice.chooseProject(forBoth)
  session.choice.chooseSex('男')
  expect(session.guard.hasInput()).toBe(false)
  const { value: left } = session.heat.elsewhere
  // Going back to the project brings the sex and the one bound lap with it.
  if (left) session.choice.chooseProject(left)
  expect([left?.name, session.choice.sex.value, session.heat.bound.value]).toEqual([girls.name, '女', 1])
})

// The first three keys name something other than this page's class and its races; the last has no
// key, only marks that it comes from elsewhere.
test.each<[string, object]>([
  ['another class', { key: 'entrance-run:["c902","九年级2班","","hz_run_m"]' }],
  ['another page', { key: 'class:["c901","九年级1班"]' }],
  ['a team', { key: 'team:track:100m' }],
  ['another computer', { foreignScope: true, detached: true }],
])('a timing of %s was paused: everything goes on here', async (_, timing) => {
  const world = await pairedPhone()
  const page = await openEntrance(world, { timing: { running: false, ...timing } as StopwatchState })
  const { choice, heat, book, exam, entry, guard } = page.session
  choice.chooseSex('女')
  expect(choice.sex.value).toBe('女')
  expect(await page.rope(0, '184')).toBe(true)
  const run = exam.projects.find(({ unit, gender }) => unit === '秒' && gender === page.pupil(0).sex)
  if (run) choice.chooseProject(run)
  // An empty refusal means that a race may start here although another timing is paused.
  expect([book.project.value, heat.refusesStart()]).toEqual([run, ''])
  page.run([0])
  expect(heat.submit()).toBe(true)
  await entry.pick(page.pupil(1))
  expect([entry.selected.value, guard.refusal()]).toEqual([page.pupil(1), ''])
})

test('a typed result left behind another project is named with its student, until they have left the class', async () => {
  const world = await pairedPhone()
  const { school } = world.computer
  const first = await openEntrance(world)
  const { choice, entry, exam } = first.session
  const rope = projectOf(exam, 'hz_rope')
  const jump = exam.projects.find(({ name }) => name === '男生立定跳远')
  const boy = exam.pupils.all.find(({ sex }) => sex === '男')
  const girl = exam.pupils.all.find(({ sex }) => sex === '女')
  if (!rope || !jump || !boy || !girl) throw new Error('Nobody jumps')
  choice.chooseProject(rope)
  await entry.pick(girl)
  entry.type('158')
  // The result on the screen is not left behind; it becomes so once another project is open.
  expect(entry.left.value).toBeUndefined()
  choice.chooseProject(jump)
  await entry.pick(boy)
  entry.type('2.3')
  first.tab.close()

  const again = await openEntrance(world)
  const { left, text, selected, goTo } = again.session.entry
  // The page reopens on the boy's jump, so the girl's rope count is the one left.
  expect([left.value?.project.name, left.value?.pupil.name]).toEqual([rope.name, girl.name])
  if (left.value) goTo(left.value)
  // Going there swaps the two: 158 is on the screen and the boy's 2.3 is now left behind.
  expect([selected.value?.name, text.value, left.value?.pupil.name]).toEqual([girl.name, '158', boy.name])
  // Fitting the draft drops typed results whose student is not in the class. The girl's is the one
  // on the screen, so none is left over.
  school.students = school.students.filter(({ student_uid }) => student_uid !== boy.uid)
  again.tab.close()
  expect((await openEntrance(world)).session.entry.left.value).toBeUndefined()
})

test('a race whose project the computer has given up timing holds nothing', async () => {
  const world = await pairedPhone()
  const { exam } = (await openEntrance(world)).session
  const run = exam.projects.find(({ unit }) => unit === '秒')
  if (!run) throw new Error('Nothing is run')
  // Same project, but from now on its results are typed in.
  const projects = exam.projects.map((one) => (one === run ? { ...one, manual_only: true } : one))
  Object.assign(world.computer.school.entrance.customStandards, { [exam.standard.standard_id]: { projects } })
  // Built from the project as it was when timed, so the timing does name a race of this class.
  const key = timingKey(timedOf(exam, run), undefined, new URL(ADDRESS))
  const { choice, guard } = (await openEntrance(world, { timing: { key, running: false } as OpenTiming }))
    .session
  expect([choice.mayChangeRegion(), guard.refusal()]).toEqual([true, ''])
})

test('a project of the boys goes from boy to boy, and again from the first on: the same day and the next', async () => {
  const world = await pairedPhone()
  // The first day goes one turn past the last boy: with three boys the turns are 1, 2, 3, 1. The
  // next day starts anew and goes round once.
  for (const again of [1, 0]) {
    const { tab, session } = await openEntrance(world)
    const { exam, choice, entry } = session
    const jump = exam.projects.find(({ name }) => name === '男生立定跳远')
    const boys = exam.pupils.all.filter(({ sex }) => sex === '男')
    if (!jump || !boys[0]) throw new Error('The boys do not jump')
    choice.chooseProject(jump)
    await entry.pick(boys[0])
    const turns = [...boys, ...boys.slice(0, again)].map(() => {
      // Read before saving, since the save moves the selection on to the next boy.
      const { name } = entry.selected.value ?? {}
      entry.type('2.3')
      entry.save()
      return name
    })
    expect(turns).toEqual([...boys, ...boys.slice(0, again)].map(({ name }) => name))
    tab.close()
    await world.phone.clock.advance(86_400_000)
  }
})

test('two tabs on one class keep each other’s booked records, and either withdraws them', async () => {
  const world = await pairedPhone()
  const { phone, run } = world
  const first = await openEntrance(world)
  const settle = () => phone.clock.advance(SETTLED_MS)
  await first.rope(0, '158')
  await settle()
  const second = await openEntrance(world)
  // The draft is soon as the second tab has found it, and so may be written there.
  const turn = first.session.entry.selected.value ?? first.pupil(1)
  for (const count of ['160', '161']) {
    await first.rope(1, count)
    await settle()
  }
  await run(first.session.entry.pick(turn))
  await second.rope(2, '170')
  await settle()
  // Sorted because the order in which two tabs' records are listed is not what counts here.
  expect(second.listed().sort()).toEqual(['158 committed', '160 committed', '161 committed', '170 committed'])
  // 160 was recorded in the first tab, after the second had been opened.
  await second.withdraw(160)
  await settle()
  // A third page shows what was really kept, not what either open tab has in memory.
  const { listed } = await openEntrance(world)
  expect(listed().sort()).toEqual(['158 committed', '161 committed', '170 committed'])
})

test('a record that was withdrawn before its refusal goes by itself, and holds up no later one', async () => {
  const world = await pairedPhone()
  const { phone, computer } = world
  const page = await openEntrance(world)
  // While sealed, the computer refuses what arrives; the record ends as 'failed'.
  computer.entrance.seal(true)
  await page.rope(0, '158')
  await page.withdraw(158)
  await phone.clock.advance(SETTLED_MS)
  computer.entrance.seal(false)
  await page.rope(0, '185')
  await phone.clock.advance(SETTLED_MS)
  // No 'not 158' was sent: a refused record needs no tombstone.
  expect([sent(world), page.listed()]).toEqual([['158 failed', '185 committed'], ['185 committed']])
  expect(page.session.book.now.value.withdrawals).toEqual([])
})

test('in a changed class, what is still somebody’s stays, and the old draft is put aside', async () => {
  const world = await pairedPhone()
  const { school } = world.computer
  // Records now stop at 'received' and are not booked.
  world.computer.books = false
  const first = await openEntrance(world)
  first.run([0, 1])
  first.session.heat.submit()
  // A second round after the submitted one, so the draft holds both sent records and laps still
  // waiting.
  first.run([0, 2])
  await world.phone.clock.advance(SETTLED_MS)
  first.tab.close()
  school.students = school.students.filter(({ student_uid }) => student_uid !== first.pupil(0).uid)

  const { session, listed, tab, pupil } = await openEntrance(world)
  // The first round gave 200 to student 0 and 201 to student 1; only the latter is still in the
  // class.
  expect(listed()).toEqual(['201 received'])
  // The lap of the student who left keeps its time and loses its runner. `pupil(1)` is counted in
  // the new class, where everyone has moved up one place: it is the former student 2.
  expect(session.heat.laps.value.map(({ key }) => key)).toEqual(['', pupil(1).refKey])
  expect(session.message.value?.text).toContain('名单已变化')
  expect(tab.env.local.keys().filter((key) => key.includes(':retained:'))).toHaveLength(1)
})

test('a draft that cannot be put aside is never written over, and nothing is recorded meanwhile', async () => {
  const world = await pairedPhone()
  const first = await openEntrance(world)
  first.run([0])
  first.tab.close()
  world.computer.entrance.publishStandard()

  // The new standard makes the draft unfit, and its copy cannot be written, so the book blocks
  // every change.
  const { session, tab, rope } = await openEntrance(world, { fullFor: 'entrance-retained' })
  const drafts = () =>
    tab.env.local
      .keys()
      .flatMap((key) => (key.startsWith('pe-m-form-draft:') ? [tab.env.local.get(key)] : []))
  const before = drafts()
  expect(await rope(0, '185')).toBe(false)
  await world.phone.clock.advance(SETTLED_MS)
  expect(session.notice.value?.text).toContain('旧草稿保留失败')
  expect([drafts(), sent(world)]).toEqual([before, []])
  // Shows that the comparison above was of one real draft, with its lap of 200 seconds, and not of
  // two empty lists.
  expect(before).toEqual([expect.stringContaining('"laps":[200]')])
})

// The second case opens a draft with another id, since the region is part of it; the record must
// be found from there as well.
test.each([
  ['under a standard published since', ''],
  ['on the page of another region', '331000'],
])('what never reached the outbox arrives %s, with its own identity', async (_, region) => {
  const world = await pairedPhone()
  // The queue refuses the record while the draft can still be written, so the draft is what
  // carries it over to the next visit.
  const first = await openEntrance(world, { fullFor: 'pe-m-queue-item:' })
  await first.rope(0, '185')
  await world.phone.clock.advance(5000)
  expect(first.session.notice.value?.text).toContain('1 条登记还没进入待传队列')
  first.tab.close()
  world.computer.entrance.publishStandard()

  const again = await openEntrance(world, { region })
  await world.phone.clock.advance(SETTLED_MS)
  // The record is booked once but not listed, as it was made under the earlier standard.
  expect([again.listed(), booked(world)]).toEqual([[], [185]])
  // The new table asks for 186.
  expect(world.computer.entrance.store().records).toMatchObject([{ scores: { hz_rope: 10 } }])
})
