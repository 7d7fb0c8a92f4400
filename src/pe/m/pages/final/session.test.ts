/*
 * Tests the final exam page from end to end on a simulated phone and computer, with a clock that
 * the tests move by hand. A test opens tabs on one shared world, so what a closed tab left in
 * storage meets the next one. Results are typed or timed through the session, go out as the clock
 * advances, and are checked at both ends: as standings on the phone and as records in the
 * computer's inbox. Turning `computer.books` off holds records unanswered, which gives room for
 * refusals and interruptions.
 */
import { signal } from '@preact/signals'
import { expect, test } from 'vitest'
import { hubPhone } from '../../hub/testing/hub-phone.ts'
import { giveInterrupted } from '../../recording/sending/outgoing.ts'
import {
  openAnyPage,
  openRecording,
  pairedPhone,
  pupilsOf,
  type World,
} from '../../recording/testing/open-recording.ts'
import { timingKey } from '../../score-page/heat/timing-key.ts'
import type { OpenTiming, StopwatchState } from '../../timing/stopwatch/record.ts'
import { smartEntryOptions } from './entry/smart-entry.ts'
import { openFinalPage } from './opening.ts'
import { scoreRow } from './work/sheet.ts'

const ADDRESS = 'https://localhost/pe/m/final.html?c=五年级3班&cid=c503'
const NEXT_CLASS = 'https://localhost/pe/m/final.html?c=七年级2班&cid=c702'
const DAY_MS = 86_400_000

/**
 * Opens a further tab on the world it is given. `timing` stands for the stopwatch record the page
 * finds; an undefined one falls back to null through the default.
 */
async function openPage(world: World, timing: StopwatchState | null = null, address = ADDRESS) {
  const { tab, parts } = await openRecording(world, address)
  const page = openFinalPage({ ...parts, timing: () => timing, isReloaded: false, showTop() {} })
  return { tab, parts, ...page }
}

async function openExam(world: World, itemName = '跳绳', address = ADDRESS) {
  const { tab, parts, session, setUp } = await openPage(world, null, address)
  const { hub, drafts } = parts
  // Any question of the hub is answered with yes; tests that look at the question put their own
  // function here.
  hub.sheet = async () => 'yes'
  const item = session?.book.exam.value.items.find(({ name }) => name === itemName)
  if (!session || !item) throw new Error('The class has no such exam')
  session.choice.switchItem(item)
  hub.mountChrome()
  const enter = async (result: string) => {
    session.entry.type(result)
    return session.entry.saveNext()
  }
  const shown = () => [...session.standings.value.values()].map(({ row, state }) => `${row?.raw} ${state}`)
  // Waits five seconds in steps of one second on the tab's clock, so something must advance that
  // clock meanwhile.
  const idle = async () => {
    for (let tick = 0; tick < 5; tick++) await new Promise<void>((next) => tab.env.clock.after(1000, next))
  }
  return { tab, hub, drafts, session, setUp, enter, shown, idle }
}

async function openSetUp(world: World) {
  const { setUp, ...page } = await openExam(world)
  if (!setUp) throw new Error('The class sets up no projects here')
  return { ...page, setUp }
}

/**
 * Lists results in the order of the inbox, refused ones included. Records without rows, such as a
 * set-up request, add nothing.
 */
const sent = ({ computer }: World) =>
  computer.inbox
    .records()
    .flatMap(({ data }) => (data['rows'] ?? []) as { name: string; raw: string }[])
    .map(({ name, raw }) => `${name} ${raw}`)

/**
 * Reads the storage itself rather than the session, to tell whether a sheet is still kept when no
 * page shows it.
 */
const sheets = ({ tab }: Awaited<ReturnType<typeof openExam>>) =>
  tab.env.local.keys().filter((key) => key.startsWith('pe-m-form-draft:final:'))

/** Runs the story with an end of the app after each of its writes, until it runs through. */
async function atEveryWrite(story: (world: World, end: () => void) => Promise<boolean>): Promise<void> {
  // Round 1 ends the app after one write, round 2 after two, each in a new world, so no round
  // inherits what another stored. A story that returns true outlived its limit, which means no
  // later write was left to try.
  for (let writes = 1; writes < 200; writes++) {
    const world = await pairedPhone()
    if (await story(world, () => world.phone.crashAfterWrites(writes))) return
  }
  throw new Error('The work never came to its end')
}

test(
  'two days without the computer and an end after any write: the result arrives once, and the item goes on',
  () =>
    atEveryWrite(async (world, end) => {
      const { phone, run } = world
      const { tab, enter, idle } = await openExam(world)
      const { trouble } = phone.network
      phone.network.trouble = () => ({ request: 'failed' })
      // Counting begins here, so the writes made while opening are not among those tried.
      end()
      await run(tab.outcome(enter('126').then(idle)))
      const survived = tab.alive
      // Lifts the limit, which would otherwise end the next tab as well.
      phone.crashAfterWrites(Number.POSITIVE_INFINITY)
      tab.close()
      await phone.clock.advance(2 * DAY_MS)

      phone.network.trouble = trouble
      const again = await openExam(world)
      // Nothing is shown when the end came before the result was stored, and it is typed again.
      // Had it been stored, a second 126 would go to the next student.
      if (again.shown().length === 0) await again.enter('126')
      await again.enter('98')
      await phone.clock.advance(30_000)
      expect(sent(world)).toEqual(['王浩宇 126', '李梓涵 98'])
      expect(again.shown()).toEqual(['126 committed', '98 committed'])
      return survived
    }),
  120_000,
)

test(
  'a request for projects, ended after any write, makes one exam and locks nothing',
  () =>
    atEveryWrite(async (world, end) => {
      const { phone, run, computer } = world
      const { tab, setUp, idle } = await openSetUp(world)
      await phone.clock.advance(1000)
      await run(idle())
      setUp.edit({ selected: ['跳绳'], name: '补考', date: '2020-01-01' })
      // The request stays unanswered until `settle`, so the end falls between asking and being
      // confirmed.
      computer.books = false
      end()
      await run(tab.outcome(setUp.submit()))
      const survived = tab.alive
      phone.crashAfterWrites(Number.POSITIVE_INFINITY)
      tab.close()
      computer.books = true
      await computer.inbox.settle()

      const again = await openSetUp(world)
      // Typing must still work beside an interrupted request; the 1 is not saved, so it adds no
      // record to the inbox.
      again.session.entry.type('1')
      await run(again.idle())
      // A stored submission must go on by itself; asking again is for an end that came before it
      // was stored. Either way the inbox may hold one request.
      if (!again.setUp.draft.value.submission) await run(again.setUp.submit())
      await phone.clock.advance(40_000)
      expect(computer.inbox.records().map(({ type }) => type)).toEqual(['final_config'])
      expect(again.setUp.draft.value.submission?.state).toBe('confirmed')
      return survived
    }),
  120_000,
)

test(
  'after an end at any write the home page sends what was saved, though this page stays closed',
  () =>
    atEveryWrite(async (world, end) => {
      const { phone, run } = world
      const { tab, enter, idle } = await openExam(world)
      end()
      await run(tab.outcome(enter('126').then(idle)))
      const survived = tab.alive
      phone.crashAfterWrites(Number.POSITIVE_INFINITY)
      tab.close()

      const { env, hub } = (await openAnyPage(world, 'https://localhost/pe/m/index.html')).parts
      hub.mountChrome()
      // Not awaited, as its sending needs the clock that the next line moves.
      void giveInterrupted(env, hub)
      await phone.clock.advance(120_000)
      const arrived = sent(world)

      const again = await openExam(world)
      await phone.clock.advance(30_000)
      // Depending on the write, `arrived` holds one result or none. The exam page must show the
      // same, and its own 30 seconds may not send the result a second time.
      expect(again.shown()).toEqual(arrived.map(() => '126 committed'))
      expect(sent(world)).toEqual(arrived)
      return survived
    }),
  120_000,
)

test('projects set up under an earlier pairing stay as they are, and the teacher may begin anew', async () => {
  const world = await pairedPhone()
  const { tab, hub, drafts, setUp, idle } = await openSetUp(world)
  const earlier = ['final-config', 'class:c503', 'earlier-pairing'] as const
  // Stored under another pairing's name. The page must notice this draft without overwriting it:
  // the last line still finds the old text after a new draft was begun.
  drafts.write(earlier[0], earlier[1], { form: { name: '旧的' } }, earlier[2])
  hub.hasStorageAlias = () => true
  hub.storagePairBinding = async () => null
  await world.run(idle())
  // While the obstacle stands, eligibility is left undecided instead of being refused.
  expect([setUp.obstacle.value?.mayReset, setUp.eligibility.value]).toEqual([true, undefined])

  await world.run(setUp.startAfresh())
  expect([setUp.obstacle.value, setUp.eligibility.value?.ok]).toEqual([undefined, true])
  setUp.edit({ name: '新的' })
  expect(tab.env.local.get(drafts.key(...earlier))).toContain('旧的')
})

test('under another pairing the projects are not changed, and the teacher reads why', async () => {
  const world = await pairedPhone()
  const { hub, setUp, idle } = await openSetUp(world)
  await world.run(idle())
  // Changed only after the page is ready, so the edit meets a pairing that was still current when
  // the page opened.
  hub.pairOperationCurrent = () => false
  setUp.edit({ name: '新的' })
  expect(setUp.draft.value.form.name).not.toBe('新的')
  expect(setUp.obstacle.value?.reason).toContain('电脑配对已变化')
})

test('a correction leads back to whoever was interrupted, and once all have a result it is nobody’s turn', async () => {
  const world = hubPhone()
  const { school } = world.computer
  // Leaves six students, 01 to 06, so that the turn can reach the end of the class and come round
  // again.
  school.students = school.students.filter(({ student_uid: uid }) => /5030[1-6]/.test(uid))
  await world.pair()
  const { session, enter, tab } = await openExam(world)
  const { entry } = session
  const turn = () => entry.current.value?.key.slice(-2)
  const pupil = pupilsOf({ pupils: session.pupils.value })
  await enter('101')
  // The second is away.
  await entry.assign(pupil(2))
  // `pupil` counts from 0, so `pupil(2)` is the third student, who gets 103. The turn then stands
  // at 04, and the correction of 01 must return there.
  await enter('103')
  await entry.startCorrection('stu-50301')
  await enter('111')
  expect(turn()).toBe('04')
  await entry.startCorrection('stu-50301')
  // 04 gets a result while 01 is being corrected, so the turn to return to is used up and passes
  // on to 05.
  entry.saveRows([scoreRow(pupil(3), '104')])
  await enter('121')
  expect(turn()).toBe('05')

  // These go to 05, 06 and then back to 02, who was skipped; with six results nobody is left.
  for (const count of ['105', '106', '102']) await enter(count)
  expect([turn(), entry.text.value, session.standings.value.size]).toEqual([undefined, '', 6])
  await entry.startCorrection('stu-50303')
  await enter('113')
  expect(turn()).toBeUndefined()
  tab.close()
  // An earlier version left it with the last one.
  for (const [key, text] of world.phone.storage) {
    // Plants a current student beside an empty input. As the six have their results, reopening
    // must not bring that student back.
    world.phone.storage.set(key, text.replace('"input":""', '"input":"","currentRef":"stu-50302"'))
  }
  const again = (await openExam(world)).session.entry
  expect([again.current.value, again.text.value]).toEqual([undefined, ''])
})

test('the computer’s scores confirm only an equal result, however it is written', async () => {
  const world = await pairedPhone()
  world.computer.books = false
  const { session, enter, shown } = await openExam(world, '篮球运球')
  for (const grade of ['优秀', '优']) await enter(grade)
  await world.phone.clock.advance(10_000)
  // The first student has 优秀 and the computer holds 优, which counts as the same grade; the second
  // has 优 against 良, so that result stays merely received.
  const there = [
    { student_uid: 'stu-50301', raw: '优' },
    { student_uid: 'stu-50302', raw: '良' },
  ]
  session.computer.take(there, session.computer.context.value)
  expect(shown()).toEqual(['优秀 committed', '优 received'])
})

test('what the outbox does not take stays pending, can be removed, and goes when it is tried again', async () => {
  const world = await pairedPhone()
  const { hub, session, enter } = await openExam(world)
  const { submit } = hub
  // The outbox turns down each hand-over, so three results pile up on the phone; removing the
  // second leaves two for the retry.
  hub.submit = () => Promise.reject(new Error('手机存储已满'))
  for (const count of ['101', '102', '103']) await enter(count)
  await world.run(session.entry.removePending('stu-50302'))
  await world.phone.clock.advance(1000)
  expect(session.notice.value?.text).toContain('手机存储已满')
  expect(session.guard.refusal()).toContain('还有未提交的成绩')

  hub.submit = submit
  // The notice carries the retry. Afterwards 101 and 103 arrive without 102, and the guard has
  // nothing left to hold.
  session.notice.value?.action?.press()
  await world.phone.clock.advance(20_000)
  expect(sent(world)).toEqual(['王浩宇 101', '张子轩 103'])
  expect(session.guard.refusal()).toBe('')
})

test('a refused void leaves the result and says so; a result saved after a void is not struck', async () => {
  const world = await pairedPhone()
  const { phone, run, computer } = world
  const { session, hub, enter, shown } = await openExam(world)
  await enter('100')
  await phone.clock.advance(20_000)
  computer.books = false
  await run(session.voidByName('王浩宇'))
  await phone.clock.advance(2000)
  // The newest record is the void, not the result, since the result was booked before `books` was
  // turned off.
  await computer.inbox.refuse(computer.inbox.records().at(-1)?.qid ?? '', '已锁定')
  await phone.clock.advance(30_000)
  expect([shown(), session.notice.value?.text]).toEqual([
    ['100 committed'],
    expect.stringContaining('已锁定'),
  ])

  // This time the void is still open when 110 is saved; settling it later may strike only the 100
  // it was asked for.
  await run(session.voidByName('王浩宇'))
  await session.entry.startCorrection('stu-50301')
  await enter('110')
  await phone.clock.advance(2000)
  computer.books = true
  await computer.inbox.settle()
  await phone.clock.advance(90_000)
  expect(shown()).toEqual(['110 committed'])

  const asked: unknown[] = []
  // Notes the question and declines, so that nothing is deleted and the next question finds both
  // results.
  hub.sheet = async (question, [yes]) => {
    asked.push([question, yes?.hint])
    return undefined
  }
  const question = (what: string) =>
    `删除 王浩宇 在「期末体育考核」里${what}的成绩？电脑同步作废，原件留痕可追溯。`
  await run(session.voidByName('王浩宇'))
  session.choice.switchItem(session.book.exam.peek().items[0])
  await enter('8.8')
  await run(session.voidByName('王浩宇'))
  // With one result the question names no scope and has no hint; with results in two items it
  // speaks of all items and lists them, each score tied to its item by a non-breaking space.
  expect(asked).toEqual([
    [question(''), undefined],
    [question('全部项目'), '50米\u00a08.8、跳绳\u00a0110'],
  ])
})

test('a draft of an earlier roster, locked by an earlier version, is handed over; it goes with its exam', async () => {
  const world = await pairedPhone()
  const { phone, computer } = world
  const first = await openExam(world)
  // The key names the class without the id from the address, and the submission is left uncertain;
  // the one result must still arrive, and once.
  first.drafts.write('final', 'final:五年级3班:final-sum:立定跳远', {
    ids: ['stu-50301'],
    date: '2024-06-20',
    pending: [{ student_uid: 'stu-50301', name: '王浩宇', className: '五年级3班', gender: '男', raw: '201' }],
    submission: { sid: 'old', state: 'uncertain' },
  })
  await phone.clock.advance(30_000)
  expect([sent(world), sheets(first).length]).toEqual([['王浩宇 201'], 1])

  // Takes the exam off the computer; after the configuration is fetched again, the next page drops
  // the sheet kept for it.
  computer.school.finalBatches = computer.school.finalBatches.filter(({ id }) => id !== 'final-sum')
  await world.run(first.hub.getConfig(true))
  first.tab.close()
  const again = await openExam(world)
  await phone.clock.advance(10_000)
  expect(sheets(again)).toEqual([])
})

test('a running race decides what the page opens on; once it is over, the way leads back until it is handed in', async () => {
  const world = await pairedPhone()
  const { phone } = world
  const opened = async (timing?: OpenTiming) => {
    const { session } = await openPage(world, timing)
    if (!session) throw new Error('The class has no exam')
    await phone.clock.advance(2000)
    const { choice, exams, book, leftElsewhere } = session
    return {
      ...session,
      turnTo: (id: string) => choice.switchBatch(exams.find((exam) => exam.id === id) ?? book.exam.peek()),
      where: () => [book.item.value.name, leftElsewhere.value?.item.name],
    }
  }
  const first = await opened()
  first.turnTo('final-endurance')
  // Made while the endurance item is open, so the key names that item and the next page can
  // recognise the race.
  const key = timingKey(first.timed.value, undefined, new URL(ADDRESS))

  const during = await opened({ key, running: true } as OpenTiming)
  expect(during.where()).toEqual(['800米', undefined])
  // 200,000 ms are 200 seconds, which are handed in as 3:20.00 at the end.
  during.heat.lap(200_000)
  during.heat.roster().assign(0, 'stu-50301')
  // While the race's own timing is there, its lap does not count as input.
  expect(during.guard.hasInput()).toBe(false)

  const after = await opened()
  // The timing is gone, so the page opens on the sprint and points to the race. The guard speaks
  // for the open item: false here, true once `goTo` has led back.
  expect([after.where(), after.guard.hasInput()]).toEqual([['50米', '800米'], false])
  if (after.leftElsewhere.value) after.choice.goTo(after.leftElsewhere.value)
  expect([after.where(), after.guard.hasInput()]).toEqual([['800米', undefined], true])
  after.turnTo('final-sum')
  expect(after.where()).toEqual(['立定跳远', '800米'])
  after.turnTo('final-endurance')
  after.heat.submitRun()
  after.turnTo('final-sum')
  await phone.clock.advance(20_000)
  expect([after.where(), sent(world)]).toEqual([['立定跳远', undefined], ['王浩宇 3:20.00']])
})

test('a typed result left behind another item is named, until its student has left the class', async () => {
  const world = await pairedPhone()
  const { school } = world.computer
  const first = await openExam(world)
  const [sprint = first.session.book.item.peek()] = first.session.book.exam.peek().items
  // Typed but not saved: switching away must keep the text with its student and name the item left
  // behind.
  first.session.entry.type('99')
  first.session.choice.switchItem(sprint)
  expect(first.session.leftElsewhere.value?.item.name).toBe('跳绳')
  first.tab.close()

  const openedAgain = async () => {
    const { tab, session, parts } = await openPage(world)
    await world.phone.clock.advance(2000)
    return { tab, session, parts, left: session?.leftElsewhere.value }
  }
  const { tab, session, parts, left } = await openedAgain()
  if (left) session?.choice.goTo(left)
  const { current, text } = session?.entry ?? {}
  expect([current?.value?.name, text?.value, session?.leftElsewhere.value]).toEqual([
    '王浩宇',
    '99',
    undefined,
  ])
  // Removes the very student the text belongs to; after the refresh a new page has nobody to lead
  // back to.
  school.students = school.students.filter(({ student_uid }) => student_uid !== current?.value?.uid)
  await world.run(parts.hub.getConfig(true))
  tab.close()
  expect((await openedAgain()).left).toBeUndefined()
})

test('a race holds nothing once its item has no stopwatch any more', async () => {
  const world = await pairedPhone()
  const { session, parts } = await openPage(world)
  if (!session) throw new Error('The class has no exam')
  const { name } = session.book.item.value
  // Turns the item into a graded one wherever it occurs, since graded items are not timed; the old
  // key still names it when the next page opens.
  for (const { items } of world.computer.school.finalBatches)
    for (const item of items) if (item.name === name) item.criterion = 'graded'
  await world.run(parts.hub.getConfig(true))
  const key = timingKey(session.timed.value, undefined, new URL(ADDRESS))
  const { session: after } = await openPage(world, { key, running: false } as OpenTiming)
  expect([after?.book.item.value.name, after?.guard.refusal()]).toEqual([name, ''])
})

// Paused timings that do not belong to this class's page: another class in the key, other key
// prefixes, or a foreign scope with no key at all. The switches and the date choice below must
// still answer true.
test.each<[string, object]>([
  ['another class', { key: 'final-run:["c702","七年级2班","","final-skills:50米"]' }],
  ['another page', { key: 'class:["c503","五年级3班"]' }],
  ['a team', { key: 'team:track:100m' }],
  ['another computer', { foreignScope: true, detached: true }],
])('a timing of %s was paused: everything goes on here', async (_, timing) => {
  const world = await pairedPhone()
  const { session } = await openPage(world, { running: false, ...timing } as StopwatchState)
  if (!session) throw new Error('The class has no exam')
  const { book, choice, exams, guard } = session
  expect([
    choice.switchItem(book.exam.value.items[1] ?? book.item.value),
    choice.chooseDate('2026-09-04'),
  ]).toEqual([true, true])
  expect([!!smartEntryOptions(session), guard.refusal()]).toEqual([true, ''])
  expect(choice.switchBatch(exams.at(-1) ?? book.exam.value)).toBe(true)
})

test('the page opens where the class has its last results, or else the phone, until the day of another exam has come or two weeks are over', async () => {
  const world = await pairedPhone()
  const { finalBatches } = world.computer.school
  // Copies the first exam under a later day. The copy is added on the computer's side, so a page
  // fetches the configuration before the others are opened.
  finalBatches.push(
    ...finalBatches.slice(0, 1).map((exam) => ({ ...exam, id: 'retest', date: '2026-09-24' })),
  )
  await world.run((await openPage(world)).parts.hub.getConfig(true))
  const opens = async (address = ADDRESS) => {
    const { tab, session } = await openPage(world, null, address)
    tab.close()
    return `${session?.book.exam.value.id} ${session?.book.item.value.name}`
  }
  const opensOn = async (day: string) => {
    await sleepUntil(world, day)
    return [await opens(), await opens(NEXT_CLASS)]
  }
  const enterAt = async (place: string, { everybody = false, address = ADDRESS } = {}) => {
    const { tab, session } = await openPage(world, null, address)
    if (!session) throw new Error('The class has no exam')
    const { exams, choice, entry, pupils } = session
    const all = exams.flatMap((exam) => exam.items.map((item) => ({ exam, item })))
    const chosen = all.find(({ exam, item }) => `${exam.id} ${item.name}` === place)
    if (chosen) choice.goTo(chosen)
    // Leaves out the first student unless everybody is asked for, so the item stays unfinished and
    // remains the place to go on.
    entry.saveRows(pupils.value.slice(everybody ? 0 : 1).map((pupil) => scoreRow(pupil, '18')))
    await world.phone.clock.advance(1000)
    tab.close()
  }
  const [before, notes] = ['retest 50米', 'final-sum 体育笔记']
  expect(await opensOn('2026-09-07')).toEqual([before, before])
  await enterAt('final-skills 跳绳')
  await enterAt(notes)
  // Fourteen days after the last results they still decide, even for the class that has none of
  // its own; a day later they do not.
  expect([await opensOn('2026-09-08'), await opensOn('2026-09-21')]).toEqual([
    [notes, notes],
    [notes, notes],
  ])
  expect(await opensOn('2026-09-22')).toEqual([before, before])
  await enterAt(notes, { everybody: true })
  // Once everybody in the first class has a result, its page moves on to another item of the exam,
  // while the next class still follows the phone to the notes.
  expect(await opensOn('2026-09-23')).toEqual(['final-sum 立定跳远', notes])
  await enterAt(notes, { address: NEXT_CLASS })
  // The day of the copied exam has come, which outweighs results entered only a day or two before.
  expect(await opensOn('2026-09-24')).toEqual([before, before])
  await enterAt('retest 跳绳')
  expect(await opens(NEXT_CLASS)).toBe('retest 跳绳')
})

test.each([
  ['the same page', ADDRESS],
  ['a test task', `${ADDRESS}&task=task-final`],
])('in %s, a runner with a refused result or a void behind it holds up no other', async (_, address) => {
  const world = await pairedPhone()
  const { phone, run, computer } = world
  const first = await openExam(world, '50米')
  computer.books = false
  await first.enter('8.8')
  await phone.clock.advance(2000)
  await computer.inbox.refuse(computer.inbox.records().at(-1)?.qid ?? '', '已锁定')
  computer.books = true
  await phone.clock.advance(30_000)
  first.tab.close()

  const { session } = await openExam(world, '50米', address)
  const { heat, entry, pupils, choice, exams } = session
  // Laps of 8, 9 and 10 seconds go to the second, first and third student. The first still has the
  // refused 8.8, so the 9.00 waits while the other two arrive together in one record.
  for (const [at, key] of ['stu-50302', 'stu-50301', 'stu-50303'].entries()) {
    heat.lap(8000 + at * 1000)
    heat.roster().assign(at, key)
  }
  expect(heat.submitRun()).toBe(true)
  await phone.clock.advance(60_000)
  expect(sent(world)).toEqual(['王浩宇 8.8', '李梓涵 8.00', '张子轩 10.00'])
  expect(computer.inbox.records()).toHaveLength(2)

  await run(session.voidByName('王浩宇'))
  // The void waits for the refused result, and holds what follows it in every exam.
  for (const exam of exams.slice(-1)) choice.goTo({ exam, item: exam.items.at(-1) ?? exam.items[0] })
  // The first student's 100 waits behind the void; only the second student's 101 goes out.
  entry.saveRows([0, 1].map((at) => scoreRow(pupilsOf({ pupils: pupils.peek() })(at), `${100 + at}`)))
  await phone.clock.advance(60_000)
  expect(sent(world).slice(3)).toEqual(['李梓涵 101'])
})

test('a lap left under an earlier task revision can be moved out, and the item goes on with what was handed over', async () => {
  const world = await pairedPhone()
  const { phone, run, computer } = world
  const address = `${ADDRESS}&task=task-final`
  const first = await openExam(world, '50米', address)
  await first.enter('8.8')
  first.session.heat.lap(9100)
  first.session.heat.lap(9200)
  first.session.heat.roster().assign(1, 'stu-50302')
  await phone.clock.advance(20_000)
  // The task changes after one result was sent and while two laps are still in the sheet, one of
  // them without a student.
  for (const task of computer.school.testTasks) task.revision++
  await run(first.hub.getConfig(true))
  first.tab.close()

  const { session, hub, enter, shown } = await openExam(world, '50米', address)
  const asked: (string | undefined)[] = []
  hub.sheet = async (_, [yes]) => {
    asked.push(yes?.hint)
    return yes?.k
  }
  expect([session.stopped.value, await enter('8.5')]).toEqual([true, false])
  expect(session.heat.refusesStart()).toContain('电脑任务版本或规则已变化')
  // Of a race that was still on when the page opened anew.
  session.heat.lap(9300)
  // The refused switch leaves a notice whose action moves the old laps out.
  expect(session.choice.switchItem(session.book.exam.peek().items[1] ?? session.book.item.peek())).toBe(false)
  session.notice.value?.action?.press()
  await phone.clock.advance(1000)
  // Only the two older laps are listed and removed; the 9.3 timed after reopening stays and must
  // be cleared before a new start.
  expect(asked).toEqual(['未选学生\u00a09.10、李梓涵\u00a09.20'])
  expect([session.stopped.value, shown()]).toEqual([false, ['8.8 committed']])
  expect(session.heat.laps.value).toMatchObject([{ seconds: 9.3 }])
  session.heat.roster().clearRound?.run()
  expect(session.heat.refusesStart()).toBe('')
  await enter('8.5')
  await phone.clock.advance(20_000)
  expect(sent(world)).toEqual(['王浩宇 8.8', '李梓涵 8.5'])
})

test('a sheet that was merely looked at keeps no day; a date that was set outlasts a page that opens itself anew', async () => {
  const world = await pairedPhone()
  const { phone, run } = world
  const page = await openExam(world)
  const { book, choice, otherDay } = page.session
  const [sprint, rope = sprint] = book.exam.peek().items
  // Choosing a student is enough to store a sheet, though it has no result in it.
  const tapSomebody = () =>
    run(page.session.entry.assign(pupilsOf({ pupils: page.session.pupils.peek() })(1)))
  await tapSomebody()
  choice.switchItem(sprint)
  await tapSomebody()
  expect(sheets(page)).toHaveLength(2)
  phone.clock.setWall('2026-09-08T08:00')
  await phone.clock.advance(10_000)
  // With no result in them, the sheets do not hold on to their day: overnight both items move to
  // the new date.
  expect([otherDay.value, book.sheet.value.date, sheets(page).length]).toEqual(['', '2026-09-08', 1])
  choice.switchItem(rope)
  expect(book.sheet.value.date).toBe('2026-09-08')

  choice.chooseDate('2026-09-04')
  // Hands the tab's session entries on to the new tab, as a reload would keep them; the chosen
  // date lives through this and applies to the other item too.
  const { parts } = await openRecording(world, ADDRESS, Object.fromEntries(page.tab.session))
  const again = openFinalPage({ ...parts, timing: () => null, isReloaded: true, showTop() {} }).session
  again?.choice.switchItem(again.book.exam.peek().items[0])
  expect(again?.book.sheet.value.date).toBe('2026-09-04')
})

async function sleepUntil({ phone }: World, day: string): Promise<void> {
  phone.clock.setWall(`${day}T08:00`)
  // Ten more seconds let the page's timers notice the new day.
  await phone.clock.advance(10_000)
}

test('a sheet that is emptied late, or filled in another tab, is of the right day', async () => {
  const world = await pairedPhone()
  const { parts } = await openRecording(world, ADDRESS)
  // A signal, so that the page can react the moment the timing ends, without the clock moving.
  const open = signal<OpenTiming | null>(null)
  const timing = () => open.value
  const { session } = openFinalPage({ ...parts, timing, isReloaded: false, showTop() {} })
  if (!session) throw new Error('The class has no exam')
  const { book, choice, entry, timed } = session
  const date = () => book.sheet.peek().date

  entry.type('8')
  await sleepUntil(world, '2026-09-08')
  // The typed 8 was left over night; emptying the field must let the date catch up at once.
  entry.type('')
  expect(date()).toBe('2026-09-08')

  // An open timing holds the date over night, and ending it releases the date.
  open.value = { key: timingKey(timed.peek(), undefined, new URL(ADDRESS)) } as OpenTiming
  await sleepUntil(world, '2026-09-09')
  expect(date()).toBe('2026-09-08')
  open.value = null
  expect(date()).toBe('2026-09-09')

  // Another tab saves a result into the same sheet, and this tab must take it up: the sheet then
  // keeps that day when the next one begins.
  await (await openExam(world, '50米')).enter('8.8')
  await sleepUntil(world, '2026-09-10')
  expect([date(), book.sheet.peek().recorded.length]).toEqual(['2026-09-09', 1])
  expect(choice.switchItem(book.exam.peek().items[1] ?? book.item.peek())).toBe(true)
})

test('a pasted list that was left open over night is saved for its own day', async () => {
  const world = await pairedPhone()
  const { session } = await openExam(world)
  const { book, pupils } = session
  const list = smartEntryOptions(session)
  const scope = list?.scope()
  await sleepUntil(world, '2026-09-08')
  // The sheet has moved on to the new day, but the list keeps the scope it was opened with.
  expect([book.sheet.peek().date, list?.scope()]).toEqual(['2026-09-08', scope])
  const pupil = pupilsOf({ pupils: pupils.peek() })(1)
  const line = { person: { key: pupil.key, name: pupil.name, pupil }, value: '120', index: 0 }
  const yes = () => true
  await world.run(Promise.resolve(list?.apply([line], yes, yes, '')))
  // Applying the list brings back the sheet of the day before and records the result there.
  expect(book.sheet.peek()).toMatchObject({ date: '2026-09-07', recorded: [{ raw: '120' }] })
})
