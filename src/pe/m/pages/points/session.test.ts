/*
 * Drives points sessions against a simulated phone and computer, and compares the rows booked at
 * the computer with what the cards and messages on the phone say. Tests open pages through
 * openPoints in a world of their own and move its clock by hand, since sending and booking take
 * simulated time. Trouble is injected between those steps: a crash after a number of writes,
 * failing requests, refused storage, deleted receipts or a computer that does not book. Reopening
 * a page in the same world then shows what survived in the phone's storage.
 */
import { expect, test } from 'vitest'
import { fifthGrade, studentRow } from '../../../../../stand-ins/computer/school/roster.ts'
import {
  openRecording,
  pairedPhone,
  pupilsOf,
  visitHome,
  type World,
} from '../../recording/testing/open-recording.ts'
import { createContext, withLesson } from '../../shell/lessons/resolution.ts'
import { effectiveLessons, timetableOf } from '../../shell/schedule/days.ts'
import { openPointsClass } from './class/opening.ts'
import type { PointsDraft } from './drafts/format.ts'
import { batchOf } from './drafts/message.ts'
import { createSession } from './session.ts'

/**
 * Names a class but no lesson, so the session keeps its work under points:c503, the id that stored
 * reads by default.
 */
const ADDRESS = 'https://localhost/pe/m/points.html?c=五年级3班&cid=c503'
const DAY_MS = 86_400_000
const UNDO_NOTED = '撤销已记下，电脑确认原积分后会自动抵消'

/**
 * Wires a page as the session expects it: recording parts first, then the opened class, then the
 * session. Pupils are taken from the roster as it stood at opening and counted from zero, so
 * tap(2) gives points to the student whose uid ends in 03.
 */
async function openPoints(world: World, address = ADDRESS) {
  const { tab, parts } = await openRecording(world, address)
  const { env, hub, life, drafts } = parts
  const opened = openPointsClass(life.config, new URL(address), hub.localDate())
  if (opened.state !== 'open') throw new Error(opened.state)
  const session = createSession({ ...parts, opened })
  hub.mountChrome()
  const pupil = pupilsOf({ pupils: session.roster.pupils.value })
  const { scoreOf, statusOf } = session.standing
  return {
    tab,
    env,
    hub,
    life,
    drafts,
    session,
    tap: (at: number) => session.assign(pupil(at)),
    // Score and status word in one string, so a confirmed point with nothing outstanding reads '1'
    // and one still under way reads like '0 未确认'.
    card: (at: number) => `${scoreOf(pupil(at).uid)} ${statusOf(pupil(at).uid)}`.trim(),
    stored: (id = 'points:c503') => drafts.read<PointsDraft>('points', id),
  }
}

/** The rows that the page has made at the computer, as the end of the student's uid and the points. */
const booked = ({ computer }: World) =>
  computer.points
    .ledgers()
    .personal.filter(({ point_id }) => point_id.includes('hub-point-'))
    .map(({ student_uid, delta }) => `${student_uid.slice(-2)} ${delta}`)

test.each([
  ['with', true],
  ['without', false],
])(
  '%s locks: wherever the app dies, a saved tap is booked once and a noted undo is carried out',
  async (_, locks) => {
    // Moves the crash one write further on each round, so that it falls between different steps of
    // saving, sending and undoing. The loop ends with the first round that gets through its work
    // alive.
    for (let writes = 1; writes < 120; writes++) {
      const world = await pairedPhone({ locks })
      const { phone, run } = world
      const { tab, env, session, tap } = await openPoints(world)
      await phone.clock.advance(100)
      // Armed after the page has opened and settled, so the writes made while opening do not use
      // up the count.
      phone.crashAfterWrites(writes)
      const pause = (ms: number) => new Promise<void>((next) => env.clock.after(ms, next))
      const work = async () => {
        tap(2)
        await pause(500)
        session.undoLast()
        await pause(15_000)
      }
      await run(tab.outcome(work()))
      const crashed = !tab.alive
      // Read from the memory of the page that died: once the teacher has seen this promise, the
      // undo has to happen whatever storage shows.
      const promised = session.step.value?.text === UNDO_NOTED
      phone.crashAfterWrites(Number.POSITIVE_INFINITY)

      const again = await openPoints(world)
      // What storage kept decides what is owed. A saved tap without an undo must give the row '03
      // 1' and a card of '1'; with an undo it must give '03 1' and '03 -1' and a card of '0'; with
      // neither there may be no row.
      const { pending = [], sentIds = [], undoIntents = [] } = again.stored() ?? {}
      const [tapped, undone] = [pending.length + sentIds.length > 0, promised || undoIntents.length > 0]
      await phone.clock.advance(60_000)
      expect([writes, booked(world), again.card(2), again.session.problem.value]).toEqual([
        writes,
        undone ? ['03 1', '03 -1'] : tapped ? ['03 1'] : [],
        tapped && !undone ? '1' : '0',
        undefined,
      ])
      // Surviving the whole script means that the tap and the undo were both saved, so the promise
      // must have been shown by then.
      if (!crashed) return expect(promised).toBe(true)
    }
    // Without this, a script that needs more writes than the loop allows would pass without having
    // reached its end.
    throw new Error('The work never came to its end')
  },
  120_000,
)

test('an undone tap whose page closed before it was booked is reversed once from the home page, wherever that ends', async () => {
  for (let writes = 1; writes < 60; writes++) {
    const world = await pairedPhone()
    const { phone, computer } = world
    // Keeps the tap from being booked while the page is open, so the undo is still outstanding
    // when the tab closes and falls to the home page.
    computer.books = false
    const { tab, session, tap } = await openPoints(world)
    tap(2)
    session.undoLast()
    await phone.clock.advance(1500)
    tab.close()
    computer.books = true
    await computer.inbox.settle()

    phone.crashAfterWrites(writes)
    const home = await visitHome(world)
    const crashed = !home.alive
    phone.crashAfterWrites(Number.POSITIVE_INFINITY)
    // A second visit has to finish what the crash cut short without repeating it: two rows are
    // expected in both cases.
    if (crashed) await visitHome(world)
    expect([writes, booked(world)]).toEqual([writes, ['03 1', '03 -1']])

    const again = await openPoints(world)
    await phone.clock.advance(10_000)
    const [undone] = again.stored()?.undoIntents ?? []
    // Opening the points page again must not reverse a second time. It finds the intent already
    // marked as queued and adds no third row.
    expect([booked(world).length, again.card(2), undone?.queued]).toEqual([2, '0', true])
    if (!crashed) return
  }
  throw new Error('The home page never came to its end')
}, 120_000)

test.each([
  ['with', true],
  ['without', false],
])('%s locks: two tabs with twenty taps each make forty rows, and both show them all', async (_, locks) => {
  const world = await pairedPhone({ locks })
  const { clock } = world.phone
  // Both tabs share the phone's storage and the same draft id, so each has to save its taps
  // without overwriting those of the other.
  const tabs = [await openPoints(world), await openPoints(world)]
  for (let at = 0; at < 20; at++) {
    for (const { tap } of tabs) tap(at)
    // Waits 0, 20 or 40 ms in turn, so the taps meet the other tab's saving and sending at
    // different moments.
    await clock.advance((at % 3) * 20)
  }
  tabs[0]?.tap(30)
  tabs[0]?.session.undoLast()
  tabs[1]?.tap(31)
  await clock.advance(60_000)
  // Rows compare as text: '20 1' sorts below '21', so the filter drops the forty taps on students
  // 01 to 20 and leaves the three late ones.
  expect(
    booked(world)
      .filter((row) => row > '21')
      .sort(),
  ).toEqual(['31 -1', '31 1', '32 1'])
  // Twenty taps in each of two tabs make 40 rows; the tap on 31, its reversal and the tap on 32
  // bring them to 43.
  expect(booked(world)).toHaveLength(43)
  for (const { card, session } of tabs) {
    expect([card(0), card(19), card(30), session.problem.value]).toEqual(['2', '2', '0', undefined])
  }
})

test('a tap made out of reach is undone, though a full phone gives up the receipts of both bookings', async () => {
  const world = await pairedPhone()
  const { phone } = world
  // Lets the home page do the sending and then deletes the receipts, so the next page cannot learn
  // from them what became of its messages.
  const bookAndForget = async () => {
    await visitHome(world)
    const receipts = [...phone.storage.keys()].filter((key) => key.startsWith('pe-m-business-receipt:'))
    for (const key of receipts) phone.storage.delete(key)
  }
  // Failing requests keep both taps and the undo on the phone until the first page has closed.
  phone.network.trouble = () => ({ request: 'failed' })
  const first = await openPoints(world)
  first.tap(0)
  first.tap(1)
  first.session.undoLast()
  await phone.clock.advance(2000)
  first.tab.close()

  phone.network.trouble = () => undefined
  await bookAndForget()
  const second = await openPoints(world)
  await phone.clock.advance(1000)
  second.tab.close()
  await bookAndForget()
  expect(booked(world)).toEqual(['01 1', '02 1', '02 -1'])
  // With both rounds of receipts gone, a third page must still count the first tap and show the
  // second as reversed, without reporting a problem.
  const { card, session } = await openPoints(world)
  expect([card(0), card(1), session.problem.value]).toEqual(['1', '0', undefined])
})

test('a card shows what its student got on that day, in whatever lesson', async () => {
  const world = await pairedPhone()
  const { phone } = world
  const { life, hub } = await openPoints(world)
  const date = hub.localDate()
  const [lesson] = effectiveLessons(timetableOf(life.config), date)
  const classId = `${lesson?.classId}`
  const ofClass = `https://localhost/pe/m/points.html?c=${lesson?.className}&cid=${classId}`
  // The same class opened through its lesson gets a draft of its own, so the two sessions below
  // agree only if standing is counted across drafts.
  const ofLesson = withLesson(ofClass, createContext(life.config, date, lesson, classId, `pe-${classId}`))
  const cards = ({ card }: { card(at: number): string }) => [card(0), card(1), card(2)]

  const first = await openPoints(world, ofClass)
  for (const at of [0, 1]) first.tap(at)
  first.session.undoLast()
  await phone.clock.advance(20_000)
  const second = await openPoints(world, ofLesson)
  await phone.clock.advance(1000)
  expect(cards(second)).toEqual(['1', '0', '0'])

  phone.network.trouble = () => ({ request: 'failed' })
  for (const at of [0, 2]) second.tap(at)
  await phone.clock.advance(1000)
  // The score stays at what is confirmed: the first student keeps the 1 from before, and the new
  // tap adds just the status word. The page opened by class shows the same, though the taps were
  // made in the other one.
  expect([cards(second), cards(first)]).toEqual([
    ['1 未确认', '0', '0 未确认'],
    ['1 未确认', '0', '0 未确认'],
  ])
  // Only the session without a lesson can do this, because a lesson fixes the date. No points were
  // given on the day before, so the cards fall to zero.
  first.session.chooseDate(hub.localDate(phone.clock.now() - DAY_MS))
  expect(cards(first)).toEqual(['0', '0', '0'])
})

test('waiting taps outlive a change of the roster: each goes as soon as its own student fits', async () => {
  const world = await pairedPhone()
  const { phone, computer } = world
  const { students } = computer.school
  const first = await openPoints(world)
  await phone.clock.advance(100)
  // The page dies with the four taps in storage, which leaves their delivery to the next page.
  phone.crashAfterWrites(1)
  for (const at of [0, 1, 2, 3]) first.tap(at)
  await phone.clock.advance(1000)
  phone.crashAfterWrites(Number.POSITIVE_INFINITY)

  // The row is changed in place, so the computer's own roster changes with it. The fallback is
  // there for the type alone, as the class has a fourth student.
  const [renamed = studentRow(fifthGrade, 0, '', '男')] = students.slice(3)
  const { name } = renamed
  renamed.name = '另一人'
  students.push(studentRow(fifthGrade, 46, '沈嘉禾', '女'))
  await world.run(world.open().hub.config.getConfig(true))
  const { hub, session, tap } = await openPoints(world)
  tap(5)
  await phone.clock.advance(30_000)
  // The tap on the renamed student no longer fits and is held, but it does not block the others:
  // 01, 02 and 03 go out, and so does the new tap on 06.
  expect([booked(world), session.standing.held.value.length]).toEqual([['01 1', '02 1', '03 1', '06 1'], 1])

  renamed.name = name
  // Getting the old name back into the open page is enough to release the held tap; nobody has to
  // tap that student again.
  await world.run(hub.getConfig(true))
  tap(6)
  await phone.clock.advance(30_000)
  expect(session.problem.value?.text).toContain('电脑名单已更新')
  expect([booked(world).slice(4), session.standing.held.value]).toEqual([['04 1', '07 1'], []])
})

test('a storage that refuses the draft promises no undo; sending again saves and carries out both', async () => {
  const world = await pairedPhone()
  const { clock } = world.phone
  const { env, session, tap, card } = await openPoints(world)
  const { set } = env.local
  // Only draft writes fail, while other keys are still stored, so a message sent without a saved
  // draft would show up as a booked row.
  env.local.set = (key, text) => {
    if (key.startsWith('pe-m-form-draft:')) throw new Error('The quota has been exceeded')
    set(key, text)
  }
  tap(0)
  session.undoLast()
  await clock.advance(10_000)
  // The step text is blank because the undo is announced only after it has been saved. The tap is
  // still on the card as 未发出, held in memory.
  expect([session.problem.value?.text, session.step.value?.text, card(0), booked(world)]).toEqual([
    '积分草稿保存失败，请勿关闭页面',
    '',
    '0 未发出',
    [],
  ])

  env.local.set = set
  session.problem.value?.action?.press()
  await clock.advance(60_000)
  expect([session.problem.value, session.step.value?.text]).toEqual([undefined, UNDO_NOTED])
  expect(booked(world)).toEqual(['01 1', '01 -1'])
})

test('a draft under the class name moves whole, and an undo of three rows in it does not hold up the next', async () => {
  const world = await pairedPhone()
  const { clock } = world.phone
  const { tab, parts } = await openRecording(world, ADDRESS)
  const { drafts, life, hub } = parts
  const at = new Date(clock.now()).toISOString()
  // Three kinds of op in one draft: one that stands for three rows, one already listed in sentIds,
  // which must not go out again, and one still waiting.
  const [tripled, sent, waiting] = world.computer.school.students.map(({ student_uid, name }, place) => ({
    pending_id: `point-earlier${place}`,
    student_uid,
    name,
    rule_id: 'own',
    rule_name: '表扬',
    delta: 1,
    at,
    n: place === 0 ? 3 : 1,
  }))
  const undoIntents = [tripled, waiting].map((op, place) => ({
    opId: op?.pending_id,
    qid: `q-earlierundo${place}`,
    sid: `reverse-earlier${place}`,
    at,
    binding: life.binding,
  }))
  const pending = [tripled, sent, waiting]
  drafts.write('points', 'points:五年级3班', {
    pending,
    date: hub.localDate(),
    sentIds: [sent?.pending_id],
    undoIntents,
  })
  tab.close()

  const { session, stored } = await openPoints(world)
  await clock.advance(60_000)
  // The op with n 3 gives three rows, so its undo has no single row to reverse and is reported
  // instead. The undo after it is still carried out, and student 02 gets no row.
  expect(booked(world)).toEqual(['01 1', '01 1', '01 1', '03 1', '03 -1'])
  expect(stored('points:五年级3班')).toBeNull()
  expect(session.problem.value?.text).toContain('撤销所指原积分不止一笔')
  session.problem.value?.action?.press()
  await clock.advance(20_000)
  expect(session.problem.value).toBeUndefined()
})

test('an earlier version’s journal is sent once, and its last step is taken back on the phone alone', async () => {
  const world = await pairedPhone()
  const { clock } = world.phone
  const { tab, parts } = await openRecording(world, ADDRESS)
  const { drafts, life, hub } = parts
  const [at, date] = [new Date(clock.now()).toISOString(), hub.localDate()]
  const rule = { rule_id: 'own', rule_name: '表扬', delta: 1, at, date }
  const claimed = { student_uid: 'stu-50301', name: '王浩宇', ...rule }
  const held = { student_uid: 'stu-left', name: '已转学', ...rule, n: 2 }
  const place = { className: '五年级3班', classId: 'c503', peClassId: 'pe-c503' }
  // The op sits both in pending and in the journal's prepared message, so sending the two
  // separately would book it twice.
  const payload = batchOf(claimed, place, 'point-earlier', at)
  const journal = {
    version: 1,
    qid: 'q-earlierjournal',
    at,
    binding: life.binding,
    ready: [claimed],
    payload,
  }
  drafts.write('points', 'points:c503', { pending: [claimed, held], date, journal })
  tab.close()

  const first = await openPoints(world)
  await clock.advance(30_000)
  // The op for a student who is not in the class stays pending with its count of 2 and does not
  // keep the journal from being finished.
  expect([booked(world), first.stored()?.journal, first.stored()?.pending]).toEqual([
    ['01 1'],
    undefined,
    [held],
  ])

  // A last step without a pending_id cannot be undone by a message. Undoing it lowers the held op
  // from n 2 to n 1 and leaves no intent behind.
  const last = { kind: 'single', entries: [{ student_uid: held.student_uid, rule_id: 'own' }] }
  first.drafts.write('points', 'points:c503', { ...first.stored(), last })
  const { session, stored } = await openPoints(world)
  session.undoLast()
  await clock.advance(30_000)
  expect(stored()).toMatchObject({ pending: [{ n: 1 }], last: null, undoIntents: [] })
  expect(booked(world)).toEqual(['01 1'])
})

test('a week later confirmed taps have left the draft, also without their receipts; a refused one stays', async () => {
  const world = await pairedPhone()
  const { phone, computer } = world
  computer.books = false
  const { tab, env, session, tap, card, stored } = await openPoints(world)
  tap(0)
  session.undoLast()
  tap(1)
  await phone.clock.advance(2000)
  // The first record is the tap on the first student, so its undo has nothing to reverse; settling
  // then books the second tap.
  await computer.inbox.refuse(computer.inbox.records()[0]?.qid ?? '', '学生不在名单')
  await computer.inbox.settle()
  await phone.clock.advance(30_000)
  expect([card(0), card(1), session.problem.value?.text]).toEqual([
    '0 发送失败',
    '1',
    '原积分未被电脑收下，撤销已保存；请先在原电脑核对',
  ])
  // Takes the receipt of the confirmed tap away, so its later removal from the draft cannot depend
  // on that receipt.
  env.local.remove(`pe-m-business-receipt:${stored()?.displayOps[1]?.qid}`)
  tab.close()

  // Days add up over the calls, because each sets the clock forward from where the last one left
  // it.
  const kept = async (days: number) => {
    phone.clock.setWall(phone.clock.now() + days * DAY_MS)
    const page = await openPoints(world)
    await phone.clock.advance(1000)
    return [page.card(1), page.stored()?.displayOps.length, page.stored()?.undoIntents.length]
  }
  // After 6 days the card is at 0 because the day on screen has changed, yet both ops are still
  // stored. At 6 + 1 = 7 days the confirmed op is gone, while the refused one remains with its
  // undo.
  expect([await kept(0), await kept(6), await kept(1)]).toEqual([
    ['1', 2, 1],
    ['0', 2, 1],
    ['0', 1, 1],
  ])
})
