/*
 * Runs whole fitness sessions on a simulated phone paired with a simulated computer, and checks
 * what the teacher is shown and what reaches the computer. Each test builds its own world, opens
 * one or more pages in it through openFitness, and drives them by typed results or by laps that
 * stand for the stopwatch. Pages of one world share the phone's storage, so opening a second one
 * serves as a reload, a second tab or the next day. Time passes only when a test moves the
 * simulated clock, so whatever is sent later needs a wait before it can be checked.
 */
import { signal } from '@preact/signals'
import { expect, test } from 'vitest'
import { createHub } from '../../hub/create-hub.ts'
import { openPage } from '../../recording/page-life.ts'
import { pairedPhone, pupilsOf, type World } from '../../recording/testing/open-recording.ts'
import { createFormDrafts } from '../../shell/drafts/store.ts'
import { createRosterSession } from '../../timing/run-roster/session.ts'
import type { OpenTiming, StopwatchLap, StopwatchResult } from '../../timing/stopwatch/record.ts'
import { dayBatchId, phoneBatchMeta } from './opening/batches.ts'
import { openTest } from './opening/open-test.ts'
import { createSession } from './session.ts'
import { fitnessContextFor } from './timed/own-timing.ts'
import type { FitnessSubmission } from './work/message.ts'
import { stuckText } from './work/sending.ts'

const ROPE = 'c=五年级3班&cid=c503&b=fit-school&p=rope_skip_1min'
const SPRINT = 'c=五年级3班&cid=c503&b=fit-school&p=run_50m_s'
const PLAIN = 'c=五年级3班&cid=c503'
const DAY_MS = 86_400_000

/**
 * Builds a page in the order the session needs: hub, page life, test from the address, then the
 * session. The item's members are spread into the result once, so they keep pointing at the first
 * item; after a switch of item or batch, tests must read session.item.value instead.
 */
async function openFitness({ phone, run }: World, query = ROPE, timed: OpenTiming | null = null) {
  const address = `https://localhost/pe/m/fitness.html?${query}`
  const tab = phone.openTab({ address })
  const { env } = tab
  const { hub, watchTeacherContext } = createHub(env)
  const life = await run(openPage({ hub, watchTeacher: watchTeacherContext }))
  const opened = openTest(life.config, new URL(address))
  const firstProject = opened.state === 'open' ? opened.test.projects[0] : undefined
  if (opened.state !== 'open' || !firstProject) throw new Error(opened.state)
  // Answers every sheet with its last action. In a student's menu this leads to the deletion,
  // which the deletion tests rely on; tests of retests put their own answer here.
  hub.sheet = async (_, actions) => actions.at(-1)?.k
  const drafts = createFormDrafts(env, hub)
  const openTiming = signal(timed)
  const session = createSession({ env, hub, drafts, life, test: opened.test, firstProject, openTiming })
  hub.mountChrome()
  const item = session.item.value
  const pupil = pupilsOf(opened.test)
  // Ties laps and timings to this class, this test and the batch the page opened with. The item is
  // fixed to the sprint, so the stopwatch helpers below fit pages opened on it.
  const origin = {
    key: 'fitness:run_50m_s',
    formContext: life.binding.formScope,
    businessContext: fitnessContextFor(opened.test, item.sheet.batch.id, 'run_50m_s'),
    needsReview: false,
  }
  // Read at each call, because round.begin() gives the work a new round id and laps must carry the
  // current one. Before any round has begun the id falls back to 'round'.
  const roundId = () => item.sheet.work.peek().timedRoundId || 'round'
  return {
    ...item,
    tab,
    session,
    pupil,
    said: () => session.desk.message.value?.text,
    // Opens a timing that is not running. The very object is returned, so that a later page can be
    // opened with it and compared by identity.
    pause() {
      openTiming.value = { ...origin, running: false } as OpenTiming
      return openTiming.value
    },
    // Takes a zero-based place in the class, so enter(2, '126') reaches the computer as '03 126'.
    // The promise gives what save() says, which is false when the result was not taken.
    async enter(at: number, text: string, retest = false) {
      await item.entry.pick(pupil(at), retest)
      item.entry.type(text)
      return item.entry.save()
    },
    lap(ms: number, more: Partial<StopwatchLap> = {}) {
      item.round.lap({ ...origin, ms, ...more } as StopwatchLap, roundId())
    },
    // Only the number of laps is passed, as an array of that length without contents. With the
    // default of 0 the round has a start and an end alone.
    end(ms: number, laps = 0) {
      item.round.stop({ ...origin, ms, roundId: roundId(), laps: Array(laps) } as StopwatchResult)
    },
    // Each second is set only after the one before has come, on the clock of this page's own
    // environment.
    async wait(seconds: number) {
      for (let tick = 0; tick < seconds; tick++)
        await new Promise<void>((next) => env.clock.after(1000, next))
    },
  }
}

type Page = Awaited<ReturnType<typeof openFitness>>

/** What the computer got, in its order. */
const sent = ({ computer }: World) =>
  computer.inbox.records().map(({ data }) => {
    // Partial, because a deletion brings no records; it then reads as 'void' further down.
    const { records } = data as Partial<FitnessSubmission>
    const results = records?.map(
      ({ student_uid, items }) => `${student_uid.slice(-2)} ${Object.values(items)[0]?.raw}`,
    )
    // One string stands for one message, with its students joined by commas. '01 8,02 9' is thus a
    // single submission of two students, while '01 8', '02 9' would be two.
    return results?.join() ?? 'void'
  })

/** Ends the app after each write of the work in turn, and looks at what the next page makes of it. */
async function crashEverywhere(
  prepare: (page: Page, world: World) => Promise<unknown>,
  work: (page: Page) => Promise<unknown>,
  check: (page: Page, world: World) => Promise<void>,
): Promise<void> {
  // Every turn starts with a fresh world and allows one write more than the last. The loop ends
  // with the first run that outlives its work, and that run is checked as well.
  for (let writes = 1, crashed = true; crashed; writes++) {
    const world = await pairedPhone()
    const { phone, run, computer } = world
    const { origin } = computer
    const page = await openFitness(world)
    await run(prepare(page, world))
    // Set after the preparation, so that only writes of the work itself are counted.
    phone.crashAfterWrites(writes)
    // The twelve seconds belong to the work, so the app also dies at writes made while the result
    // is being sent.
    await run(page.tab.outcome(work(page).then(() => page.wait(12))))
    crashed = !page.tab.alive
    // Lifts the limit before the next page opens, which otherwise could not write freely.
    phone.crashAfterWrites(Number.POSITIVE_INFINITY)
    // A preparation may have moved the computer to keep a result waiting; here it is back where
    // the phone knows it.
    computer.origin = origin
    const again = await openFitness(world)
    await phone.clock.advance(60_000)
    await check(again, world)
  }
}

test('wherever the app dies, a result arrives once or is still in its field', async () => {
  await crashEverywhere(
    async () => undefined,
    (page) => page.enter(2, '126'),
    async ({ entry, standing, pupil, enter }, world) => {
      // Both outcomes are allowed, but they must agree: with the result at the computer the mark
      // is set and the next student is selected, without it there is no mark and the student is
      // still selected.
      const arrived = sent(world).length > 0
      expect(sent(world)).toEqual(arrived ? ['03 126'] : [])
      expect(standing.completion(pupil(2).key)).toBe(arrived ? 'received' : '')
      expect(entry.selected.value).toBe(pupil(arrived ? 3 : 2))
      // Whatever the crash left behind, the page must still take a result for somebody else.
      expect(await world.run(enter(9, '99'))).toBe(true)
    },
  )
}, 60_000)

test('wherever the app dies, a retest replaces the waiting result or leaves it', async () => {
  await crashEverywhere(
    async (page, { computer }) => {
      // With the computer at another origin the 126 stays on the phone, so the retest meets a
      // result that is still waiting.
      computer.origin = 'http://192.168.1.99:1'
      await page.enter(2, '126')
      await page.wait(1)
    },
    (page) => page.enter(2, '140', true),
    async ({ entry, standing, pupil }, world) => {
      // A retest that is still open on the new page means the 140 was not saved, so the 126 must
      // go. Either way there is one message: a replaced 126 may not arrive before the 140.
      const count = entry.isRetest.value ? 126 : 140
      expect(sent(world)).toEqual([`03 ${count}`])
      expect(standing.sent.value.get(pupil(2).key)).toMatchObject({ raw: count, verdict: 'committed' })
    },
  )
}, 60_000)

test('wherever the app dies, a deletion arrives once and frees the student', async () => {
  await crashEverywhere(
    (page) => page.enter(2, '126').then(() => page.wait(12)),
    (page) => page.menu(page.pupil(2)),
    async ({ standing, pupil }, world) => {
      // No either-or here: after a crash at any write of the deletion, the next page has to finish
      // it, and may not send it twice.
      expect(sent(world)).toEqual(['03 126', 'void'])
      expect(standing.isFree(pupil(2))).toBe(true)
    },
  )
}, 60_000)

test('a booked retest is shown, though the computer was last read before it', async () => {
  const world = await pairedPhone()
  const { enter, wait, desk, lines } = await openFitness(world)
  await world.run(enter(2, '126').then(() => wait(12)))
  const booked = { student_uid: 'stu-50303', batchId: 'fit-school', project: 'rope_skip_1min', raw: 126 }
  // Puts in the computer's row for the first result by hand. No such row follows for the 140, so
  // the overview has to get along with older values from the computer.
  desk.computer.take([booked], desk.computer.context.value)
  expect(lines.value[2]).toMatchObject({ phoneValue: '', computerValue: '126' })
  await world.run(enter(2, '140', true).then(() => wait(12)))
  expect(lines.value[2]).toMatchObject({ phoneValue: '140', statusText: '电脑已保存' })
})

test('a result that still waits on the phone can be deleted only once the computer has it', async () => {
  const world = await pairedPhone()
  const { enter, wait, menu, pupil, desk } = await openFitness(world)
  const { origin } = world.computer
  const said: string[] = []
  desk.hub.snack = (text) => void said.push(text)
  const remove = () => world.run(menu(pupil(2)).then(() => wait(12)))
  world.computer.origin = 'http://192.168.1.99:1'
  await world.run(enter(2, '126').then(() => wait(1)))
  await remove()
  world.computer.origin = origin
  // With the computer back at its origin, the waiting result gets through without a tap. Only then
  // can the second attempt at deleting succeed.
  await world.run(wait(40))
  await remove()
  expect(said).toEqual(['成绩还没存到电脑，存好后才能删除', expect.stringContaining('已提交删除')])
  expect(sent(world)).toEqual(['03 126', 'void'])
})

test('a refused deletion keeps the result and says why', async () => {
  const world = await pairedPhone()
  const page = await openFitness(world)
  await world.run(page.enter(2, '126').then(() => page.wait(12)))
  // Locks the batch at the school after the result has arrived. Other tests call getConfig(true)
  // after such a change; this one does not, so the menu still offers the deletion.
  Object.assign(world.computer.school.fitnessBatches[0] ?? {}, { locked: true })
  await world.run(page.menu(page.pupil(2)).then(() => page.wait(12)))
  expect(page.said()).toContain('删除未完成：这个体测批次已锁定')
  expect(page.standing.completion(page.pupil(2).key)).toBe('received')
})

// Each case names the storage write that fails and the words the teacher must then read. The third
// is told by its text and not its key: the draft whose outgoing list is empty and whose selection
// has already moved on from student 03 to 04.
test.each<[string, (key: string, text: string) => boolean, string]>([
  ['the record', (key) => key.startsWith('pe-m-queue-item:'), '成绩尚未进入手机队列'],
  ['the marks', (key) => key.endsWith(':qids'), '完成标记保存失败'],
  [
    'the emptied draft',
    (_, text) => text.includes('"outgoing":[]') && text.includes('"manualStudentKey":"stu-50304"'),
    '草稿清理失败',
  ],
  ['the rope counts', (key) => key.endsWith(':scores'), '已登记，清单暂时无法保留次数'],
])(
  'a phone that cannot keep %s says how far the result got, and sends it once',
  async (_, isRefused, words) => {
    const world = await pairedPhone()
    const { tab, session, enter, wait, said } = await openFitness(world)
    const { local } = tab.env
    const { set } = local
    // Fails like a full storage, but only for the writes of the case. All others go through, so
    // the result gets exactly as far as the step under test.
    local.set = (key, text) => {
      if (isRefused(key, text)) throw new Error('full')
      set(key, text)
    }
    await world.run(enter(2, '126').then(() => wait(1)))
    // The reason may stand in the message or in the session's stuck signal, depending on the step
    // that failed.
    const told = said() ?? stuckText(session.stuck.value)
    expect(told).toContain(words)
    // Only a result that never got into the queue may be absent at the computer. In the other
    // three cases it has been sent already, and the words must not claim otherwise.
    expect(told.includes('尚未进入')).toBe(sent(world).length === 0)
    local.set = set
    // The session retries every 8 seconds while something is stuck, so 20 seconds hold at least
    // two attempts.
    await world.run(wait(20))
    expect([session.stuck.value, ...sent(world)]).toEqual(['', '03 126'])
  },
)

test('a waiting result reads as unsubmitted only while its retest is open', async () => {
  const world = await pairedPhone()
  const { enter, wait, entry, lines, pupil } = await openFitness(world)
  world.computer.origin = 'http://192.168.1.99:1'
  await world.run(enter(2, '126').then(() => wait(1)))
  await entry.pick(pupil(2), true)
  expect(lines.value[2]).toMatchObject({ phoneValue: '126', statusText: '已录，未提交' })
  // Picking somebody else without the retest flag gives up the open retest, and the old 126 counts
  // as waiting again.
  await entry.pick(pupil(3))
  expect(lines.value[2]?.statusText).toBe('只在手机')
})

test('a retested student takes no second new time, and the box names the first', async () => {
  const world = await pairedPhone()
  const { desk, sheet, lap, finishOrder, assigning, menu, pupil } = await openFitness(world, SPRINT)
  desk.hub.sheet = async () => 'retest'
  await world.run(menu(pupil(0)))
  for (const ms of [8000, 9000]) lap(ms)
  // Row indexes start at 0 and the labels at 1, so the row assigned here is the one that the
  // objection calls 第 2 条.
  finishOrder.adapter.assign(1, pupil(0).key)
  for (const row of sheet.rows.value.slice(0, 1)) assigning.open(row)
  expect(assigning.objection(pupil(0))).toContain('（第 2 条）')
  assigning.startWalk()
  expect(assigning.objection(pupil(0))).toContain('请先撤销旧记录')
})

test('a time that was taken is shown after a reload, until the next key', async () => {
  const world = await pairedPhone()
  const before = await openFitness(world, SPRINT)
  before.entry.type('8.3')
  // Takes the typed 8.3 as a time that is held until it has a runner. The page opened next must
  // find it in the saved draft.
  before.assigning.holdTyped()
  const { entry } = await openFitness(world, SPRINT)
  expect(entry.held.value).toBe('8.3 秒')
  entry.type('8.35')
  expect(entry.held.value).toBe('')
})

test('a round is not cleared over marks that cannot be read', async () => {
  const world = await pairedPhone()
  const { sheet, lap, round, said } = await openFitness(world, SPRINT)
  sheet.change({ timedRoundId: 'round' }, '')
  lap(8000)
  // A lone brace is not valid JSON, so the marks of this round cannot be read. Clearing then has
  // to refuse and keep the row, as its time would be lost.
  world.phone.storage.set(sheet.marksKey, '{')
  expect(await world.run(round.clear())).toBe(false)
  expect(said()).toContain('请重新打开本页核对后再清除')
  expect(sheet.rows.value).toHaveLength(1)
})

test('a second tab neither overwrites the draft nor records a student twice', async () => {
  const world = await pairedPhone()
  // Both pages open before anything is saved, so the second still holds a draft without the 126
  // when it tries to save.
  const [one, other] = [await openFitness(world), await openFitness(world)]
  await world.run(one.enter(2, '126').then(() => one.wait(5)))
  expect(await world.run(other.enter(2, '99'))).toBe(false)
  await world.phone.clock.advance(20_000)
  expect(sent(world)).toEqual(['03 126'])
})

test('rows outlast a changed roster; that of a student who left waits for another', async () => {
  const world = await pairedPhone()
  const before = await openFitness(world, SPRINT)
  for (const at of [0, 1]) {
    before.lap(8057 + at * 1000)
    before.finishOrder.adapter.assign(at, before.pupil(at).key)
  }
  world.computer.school.students.shift()
  // Makes the phone read the shortened roster, on which student 01 is missing.
  await world.run(before.desk.hub.getConfig(true))
  const after = await openFitness(world, SPRINT)
  // 8057 ms is kept as 8.06. The row of the student who left keeps its time but loses its id,
  // while the other row stays with 50302.
  expect(after.sheet.rows.value.map(({ raw, ids }) => [raw, ...ids])).toEqual([[8.06], [9.06, 'stu-50302']])
  expect(after.sheet.notice).toContain('名单有变化')
  // Opened once more, the page must still have both rows, so adapting them to the new roster may
  // not cost any.
  expect((await openFitness(world, SPRINT)).sheet.rows.value).toHaveLength(2)
})

test('a time taken after a pause stays behind in an official test, and holds up no other', async () => {
  const world = await pairedPhone()
  const page = await openFitness(world, SPRINT)
  // Of the three laps only the last is held back: needsReview alone does not stop a time, but
  // resumed does in an official batch.
  const laps: Partial<StopwatchLap>[] = [{ needsReview: true }, {}, { resumed: true }]
  for (const [at, lap] of laps.entries()) {
    page.lap(8000 + at * 1000, lap)
    page.finishOrder.adapter.assign(at, page.pupil(at).key)
  }
  await world.run(page.commits.submit().then(() => page.wait(12)))
  expect(sent(world)).toEqual(['01 8,02 9'])
  // While other results can go, the one that stays behind is passed over in silence. It is
  // explained once nothing else is left to submit.
  expect(page.said()).toBeUndefined()
  await world.run(page.commits.submit())
  expect(page.said()).toContain('正式体测存在暂停后继续的成绩')
  expect(page.sheet.rows.value).toMatchObject([{ raw: 10, resumed: true }])

  // Nor does it after a retest that was given up.
  page.desk.hub.sheet = async () => 'retest'
  await world.run(page.menu(page.pupil(0)))
  for (const [at, lap] of [{ resumed: true }, {}].entries()) {
    page.lap(7000 + at * 100, lap)
    // Row 0 is still the 10 s that was held back, hence at + 1. The resumed 7.0 goes to student
    // 01, whose retest is open, and the 7.1 to student 04.
    page.finishOrder.adapter.assign(at + 1, page.pupil(at * 3).key)
  }
  // The second visit to the menu gives up the retest. Its resumed time must then not hold up the
  // 7.1 of student 04.
  await world.run(page.menu(page.pupil(0)))
  await world.run(page.commits.submit().then(() => page.wait(12)))
  expect(sent(world)).toEqual(['01 8,02 9', '04 7.1'])
})

test('whoever ran on a paused clock runs again, among others or alone, and each time goes to its runner', async () => {
  const world = await pairedPhone()
  const { sheet, round, lanes, lap, end, finishOrder, commits, pupil, wait } = await openFitness(
    world,
    SPRINT,
  )
  const { tap } = createRosterSession({
    adapter: finishOrder.adapter,
    hub: () => undefined,
    onPage: () => true,
    draw: () => undefined,
  })
  // Runs one round and taps its runners in the order they finished. Laps are spaced by position in
  // the heat and not by place in the class, so heat([0, 2, 3], 8100) gives 8.1, 9.1 and 10.1 to
  // students 01, 03 and 04.
  function heat(places: number[], first: number, more: Partial<StopwatchLap> = {}): void {
    // Has to come first, since the laps take their round id from the work at the moment they are
    // made.
    round.begin()
    for (const at of places.keys()) lap(first + at * 1000, more)
    end(first + 5000, places.length)
    for (const at of places) tap(pupil(at).key)
  }
  lanes.bind(1, pupil(1).key)
  heat([0, 1], 8000, { resumed: true })
  heat([0, 2, 3], 8100)
  await world.run(commits.submit().then(() => wait(12)))
  const reopened = await openFitness(world, SPRINT)
  // Student 01 has run again, so his paused time is gone. Student 02 has not, and his 9 s waits in
  // toRepeat, apart from the laps, also on a newly opened page.
  expect(reopened.sheet.work.value).toMatchObject({ laps: [], toRepeat: [{ raw: 9, ids: [pupil(1).key] }] })
  // By start and end alone, though the lanes still name him.
  round.begin()
  end(8200)
  tap(pupil(1).key)
  await world.run(commits.submit().then(() => wait(12)))
  expect(sent(world)).toEqual(['01 8.1,03 9.1,04 10.1', '02 8.2'])
  expect(sheet.work.value).toMatchObject({ laps: [], toRepeat: [] })
})

/** In each student's menu the retest is chosen. Gives the titles of all sheets. */
function chooseRetests({ desk }: Page): string[] {
  const asked: string[] = []
  desk.hub.sheet = async (title, actions) => {
    asked.push(title)
    // A sheet without a retest among its actions gets its last one, as in openFitness.
    return (actions.find(({ k }) => k === 'retest') ?? actions.at(-1))?.k
  }
  return asked
}

test('two retests and a newcomer of one heat go with one submission', async () => {
  const world = await pairedPhone()
  const page = await openFitness(world, SPRINT)
  const { lap, finishOrder, commits, menu, pupil, wait, said } = page
  const asked = chooseRetests(page)
  // The place serves both as row index and as student, so in each heat finish has to be called in
  // the order 0, 1, 2.
  const finish = (at: number, ms: number) => {
    lap(ms)
    finishOrder.adapter.assign(at, pupil(at).key)
  }
  for (const at of [0, 1]) finish(at, 8000 + at * 1000)
  await world.run(commits.submit().then(() => wait(12)))

  await world.run(menu(pupil(2)))
  // Student 03 has no new time yet, so turning to student 01 cancels his turn. Further down,
  // student 02 can follow without cancelling student 01, who has his 7.1 by then.
  await world.run(menu(pupil(0)))
  expect(said()).toContain(`${pupil(2).label}还没有新成绩，补测已取消`)
  finish(0, 7100)
  await world.run(menu(pupil(1)))
  finish(1, 7200)
  finish(2, 7300)
  await world.run(commits.submit().then(() => wait(12)))
  expect(sent(world)).toEqual(['01 8,02 9', '01 7.1,02 7.2,03 7.3'])
  // The question about the retest comes once for each of the two who had a result before, and not
  // for the newcomer.
  expect(asked.filter((title) => title.includes('本次补测'))).toHaveLength(2)
})

test('a retest that a reload has cut off says how it goes on', async () => {
  const world = await pairedPhone()
  const page = await openFitness(world, SPRINT)
  const { lap, finishOrder, commits, menu, pupil, wait } = page
  chooseRetests(page)
  const finish = (ms: number) => {
    lap(ms)
    finishOrder.adapter.assign(0, pupil(0).key)
  }
  finish(8000)
  await world.run(commits.submit().then(() => wait(12)))
  await world.run(menu(pupil(0)))
  finish(7100)

  const again = await openFitness(world, SPRINT)
  // Every page has its own hub, so the answers must be set again after the reload.
  chooseRetests(again)
  await world.run(again.commits.submit())
  // The row with the 7.1 outlasts the reload, but the permission to replace the old result does
  // not. It has to be given again in the menu before the row can go.
  expect(again.said()).toContain(`先点${pupil(0).label}的「⋯」选补测`)
  await world.run(again.menu(pupil(0)))
  await world.run(again.commits.submit().then(() => again.wait(12)))
  expect(sent(world)).toEqual(['01 8', '01 7.1'])
})

test('in a batch of the day a pause neither marks nor holds back, also once the computer has it', async () => {
  const world = await pairedPhone()
  const batch_id = dayBatchId('2026-09-01')
  Object.assign(world.computer.school.fitnessBatches[0] ?? {}, { batch_id })
  // Opens a page merely to bring the changed batch into the phone's configuration. The page under
  // test is opened afterwards and finds the batch known to the computer.
  await world.run((await openFitness(world, PLAIN)).desk.hub.getConfig(true))
  const query = `${PLAIN}&b=${batch_id}`
  const { sheet, lap, finishOrder, commits, pupil, wait } = await openFitness(world, query)
  lap(8000, { resumed: true })
  finishOrder.adapter.assign(0, pupil(0).key)
  expect(sheet).toMatchObject({ batch: { isNew: false }, rows: { value: [{ needsReview: false }] } })
  await world.run(commits.submit().then(() => wait(12)))
  expect(sent(world)).toEqual(['01 8'])
})

test('one runner alone has his time by start and end, also where lanes were used before', async () => {
  const world = await pairedPhone()
  const { sheet, round, lanes, lap, end, pupil, wait } = await openFitness(world, SPRINT)
  // Lanes count from 1 while the list counts from 0: lineUp(0, 1) puts student 01 into lane 1 and
  // student 02 into lane 2.
  const lineUp = (...places: number[]) => places.map((at, lane) => lanes.bind(lane + 1, pupil(at).key))
  lineUp(0, 1)
  round.begin()
  end(1000)
  // Two lanes are taken and no lap was made, so the end alone gives no row.
  expect(sheet.rows.value).toEqual([])
  round.begin()
  for (const lane of [1, 2]) lap(8000 + lane * 100, { meta: { lane } })
  end(9000, 2)
  // Laps that name a lane find their runner through it, 8.1 for lane 1 and 8.2 for lane 2. They
  // are handed in without a tap and leave no row.
  expect(sheet.rows.value).toEqual([])
  round.begin()
  end(8400)
  // The same two lanes are still bound, but both runners have their times by now. The end
  // therefore counts as the time of one runner, who has yet to be named.
  expect(sheet.rows.value).toMatchObject([{ raw: 8.4, ids: [] }])
  expect(lineUp(2, 3)).toEqual([true, true])
  expect(lanes.frozen.value).toBe(false)
  await world.run(wait(12))
  expect(sent(world)).toEqual(['01 8.1', '02 8.2'])
})

test('a retest leads back to whoever was interrupted, also after the page was left', async () => {
  const world = await pairedPhone()
  const { tab, enter, entry, pupil } = await openFitness(world)
  // The second is away.
  await enter(0, '100')
  await enter(2, '102')
  // Interrupts student 04, who was next after 03. Student 02 has no result either, so a plain
  // search for the first free student would lead to the wrong one.
  await world.run(entry.pick(pupil(0), true))
  tab.close()
  const again = await openFitness(world)
  expect(again.entry.isRetest.value).toBe(true)
  await world.run(again.enter(0, '110', true))
  expect(again.entry.selected.value).toBe(again.pupil(3))
})

test('a retest begun over the stopwatch ends with a turn to another item', async () => {
  const world = await pairedPhone()
  const { session, desk, sheet, lap, finishOrder, commits, menu, pupil } = await openFitness(world, SPRINT)
  const { key } = pupil(0)
  lap(8000)
  finishOrder.adapter.assign(0, key)
  await world.run(commits.submit())
  desk.hub.sheet = async () => 'retest'
  await world.run(menu(pupil(0)))
  // Reads the item anew each time, because every switch opens another one.
  const isFree = () => session.item.value.standing.isFree(pupil(0))
  expect(isFree()).toBe(true)
  // Goes to the second item and back. The sprint is opened afresh on return, and the retest
  // permission must not come back with it.
  for (const project of [...desk.test.projects.slice(1, 2), sheet.project]) session.switchProject(project)
  expect(isFree()).toBe(false)
})

test('a group that was begun locks the plan, and only the exit leads back to the whole class', async () => {
  const world = await pairedPhone()
  const page = await openFitness(world, SPRINT)
  const { planning, finishOrder, groups, lanes, lap, pupil, said, wait, commits } = page
  planning.continueWithNext()
  // Student 01 takes lane 2 and cannot stand in lane 5 as well. Student 09 is refused because the
  // group has eight: after one has run, the message further down counts seven.
  expect([lanes.bind(2, pupil(0).key), lanes.bind(5, pupil(0).key), lanes.bind(5, pupil(8).key)]).toEqual([
    true,
    false,
    false,
  ])
  lap(8000, { meta: { lane: 2 } })
  planning.continueWithNext()
  expect(said()).toContain('本组还有 7 人')
  // With one time taken, the group can neither be resized nor left by turning back.
  expect([planning.changePlan({ groupSize: 4 }), planning.turnTo(-1)]).toEqual([false, false])
  await world.run(planning.skipGroup())
  expect([groups.plan.value.groupIndex, lanes.runner(2)]).toEqual([1, undefined])

  // Somebody of another group has run along.
  lap(8200)
  const runner = () => finishOrder.adapter.students()[30]
  expect([runner()?.off, finishOrder.adapter.group?.set({ index: 2 })]).toEqual(['不在本组', false])
  // The exit to the whole class stays open where a turn to another group was just refused.
  // Afterwards student 31 is no longer marked as outside the group.
  expect(finishOrder.adapter.group?.set({ mode: 'all' })).toBe(true)
  await world.run(wait(1))
  expect([groups.chosen.value, runner()?.off]).toEqual([undefined, ''])
  finishOrder.adapter.assign(0, pupil(30).key)
  await world.run(commits.submit().then(() => wait(5)))
  expect(sent(world)).toEqual(['01 8', '31 8.2'])
  // An open timing, even a paused one, blocks the change between whole class and groups.
  page.pause()
  expect(finishOrder.adapter.group?.set({ mode: 'grp' })).toBe(false)
  expect(said()).toBe('请先结束计时，再换「全班 / 分组」')
})

test('a round that was left leads back from another item and from another batch, until it is handed in', async () => {
  const world = await pairedPhone()
  const { session, sheet, lap, commits, finishOrder, pupil } = await openFitness(world, SPRINT)
  const { elsewhere, offers, item } = session
  const goBack = () => elsewhere.value && session.goTo(elsewhere.value)
  const turnAway = () => session.desk.test.projects.slice(1, 2).forEach(session.switchProject)
  lap(8000)
  finishOrder.adapter.assign(0, pupil(0).key)
  expect(elsewhere.value).toBeUndefined()
  turnAway()
  expect(elsewhere.value?.label).toBe('50米')
  for (const today of offers.value.slice(0, 1)) session.switchBatch(today)
  // Within the same batch the name of the item was enough; from another batch the label also has
  // to name the batch.
  expect(elsewhere.value?.label).toContain('全校体测')
  goBack()
  // The way back restores batch and item together, and the row with its runner comes from the kept
  // draft.
  expect(item.value.sheet).toMatchObject({ id: sheet.id, rows: { value: [{ ids: [pupil(0).key] }] } })
  await world.run(commits.submit())
  turnAway()
  expect(elsewhere.value).toBeUndefined()
})

test('results in a test that the school has locked can be looked at, and hold nobody', async () => {
  const world = await pairedPhone()
  const before = await openFitness(world, SPRINT)
  before.lap(8000)
  before.finishOrder.adapter.assign(0, before.pupil(0).key)
  const [batch = {}] = world.computer.school.fitnessBatches
  Object.assign(batch, { locked: true })
  await world.run(before.desk.hub.getConfig(true))

  const { session, wait } = await openFitness(world, PLAIN)
  const { elsewhere, offers, item } = session
  expect(elsewhere.value?.label).toContain('全校体测')
  if (elsewhere.value) session.goTo(elsewhere.value)
  const { sheet, round, commits, menu } = item.value
  expect(sheet).toMatchObject({ id: before.sheet.id, rows: { value: [{ raw: 8 }] } })
  expect(round.begin).toThrow('请先选择这次测试')
  await world.run(commits.submit().then(() => menu(before.pupil(1))))
  await world.run(wait(12))
  // A batch that is unavailable does not count as under way although it holds a row. Otherwise
  // switchBatch would refuse and the teacher could not get out.
  expect([sent(world), session.isUnderWay()]).toEqual([[], false])
  expect(offers.value.map((offer) => session.switchBatch(offer))).toEqual([true])
  expect(sheet.rows.value).toHaveLength(1)
})

test("yesterday's batch stays on offer while it holds a row, and drafts without work go", async () => {
  const world = await pairedPhone()
  const sprint = await openFitness(world, PLAIN)
  // The lap gets no runner; even so, this row counts as work that keeps its batch on offer and its
  // draft on the shelf.
  sprint.lap(8000)
  const rope = await openFitness(world)
  await world.run(rope.enter(0, '100').then(() => rope.wait(12)))
  sprint.tab.close()
  rope.tab.close()
  await world.phone.clock.advance(DAY_MS)

  const today = await openFitness(world, `${PLAIN}&b=fit-school`)
  // Goes past the 3 seconds after which the session tidies the drafts.
  await world.run(today.wait(5))
  expect(today.session.offers.value[0]).toMatchObject({ id: sprint.sheet.batch.id, isNew: true })
  const next = await openFitness(world)
  expect(next.desk.shelf.ids.filter(next.desk.shelf.peek)).toEqual([sprint.sheet.id])
  // The rope draft is gone by now, so the mark of the received result must not depend on it.
  expect(next.standing.completion(next.pupil(0).key)).toBe('received')
})

test('each class goes on in its own test, whichever the phone was in last', async () => {
  const world = await pairedPhone()
  const other = 'c=七年级2班&cid=c702&p=vital_capacity_ml'
  const record = async (query: string) => {
    const { tab, enter, sheet, wait } = await openFitness(world, query)
    await world.run(enter(0, '200').then(() => wait(12)))
    tab.close()
    return sheet.batch.id
  }
  const batches = [await record(other), await record(ROPE)]
  await world.phone.clock.advance(DAY_MS)
  // Neither address names a batch, so each class has to find the one it used last, although the
  // other class was on the phone in between.
  const [theirs, ours] = [await openFitness(world, other), await openFitness(world, PLAIN)]
  expect([theirs, ours].map(({ sheet }) => sheet.batch.id)).toEqual(batches)

  for (const batch of world.computer.school.fitnessBatches) batch.locked = batch.batch_id === 'fit-school'
  await world.run(ours.desk.hub.getConfig(true))
  // A locked batch is kept and shown as unavailable; the class is not moved quietly to another
  // one.
  expect((await openFitness(world, PLAIN)).sheet.batch).toMatchObject({ id: 'fit-school', unavailable: true })
})

test('left open over night, the page follows the day unless work holds it', async () => {
  const world = await pairedPhone()
  const { tab, desk, session, sheet, lap, commits, finishOrder, pupil, wait } = await openFitness(
    world,
    PLAIN,
  )
  const chip = () => {
    const { id } = session.item.value.sheet.batch
    return session.offers.value.find((offer) => offer.id === id)?.label
  }
  const [day, todays] = [desk.hub.localDate(), chip()]
  // Hides the tab, moves the wall clock and shows the tab again, as when a phone is woken the next
  // morning.
  async function sleepUntil(date: string) {
    tab.hide()
    world.phone.clock.setWall(`${date}T08:00`)
    tab.show()
    await world.run(wait(1))
  }
  lap(8000)
  await sleepUntil('2027-03-05')
  // The lap without a runner holds the page in the batch of the day before. Its chip then carries
  // that day's label instead of the one for today.
  expect(chip()).toBe(phoneBatchMeta(dayBatchId(day)).round)
  finishOrder.adapter.assign(0, pupil(0).key)
  await world.run(commits.submit().then(() => wait(12)))
  expect(sent(world)).toEqual(['01 8'])
  await sleepUntil('2027-03-06')
  expect(chip()).toBe(todays)
  expect(session.item.value.sheet.project).toBe(sheet.project)

  // Left in view after a way back that named the day's batch, it has turned by itself before the first start.
  const { page } = tab.env
  // Puts the current day's batch into the address, as the way back from a timing does. The session
  // must drop it again, or it would count as the teacher's choice and hold the page to the old
  // day.
  page.rewriteAddress(`${page.address().href}&b=${session.item.value.sheet.batch.id}`)
  world.phone.clock.setWall('2027-03-07T08:00')
  // This time the tab is never hidden, so the change of day has to be noticed while the page stays
  // in view.
  await world.run(wait(10))
  const { round, sheet: todaySheet } = session.item.value
  expect([todaySheet.batch.id, round.begin()]).toEqual(['m-2027-03-07', todaySheet.work.value.timedRoundId])
})

test('a race that was left paused over night is ended and handed in where it began', async () => {
  const world = await pairedPhone()
  const before = await openFitness(world, PLAIN)
  const { id } = before.sheet.batch
  const paused = before.pause()
  before.tab.close()
  await world.phone.clock.advance(DAY_MS)
  const { session, lap, finishOrder, pupil, commits, wait } = await openFitness(
    world,
    `${PLAIN}&b=${id}`,
    paused,
  )
  // The timing belongs to the batch of the day before, which the address still names. It is
  // therefore accepted as the page's own, and the lap goes where the race began.
  expect(session.desk.timing.value).toBe(paused)
  lap(8000)
  finishOrder.adapter.assign(0, pupil(0).key)
  await world.run(commits.submit().then(() => wait(12)))
  expect(sent(world)).toEqual(['01 8'])
})
