/*
 * Exercises the command box on a simulated phone, in several tests paired with a simulated
 * computer that keeps an inbox. `openBox` opens a page and its box, and a second call on the same
 * world shows what the first page left in storage. `crashEverywhere` builds on this: it repeats a
 * piece of work, ends the app one write later in each round, and lets a fresh page be judged. The
 * later tests cover a refused undo, a change of day, full storage, the limit on parked sentences
 * and entries without a scope.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../../../kit/env/test-env.ts'
import { createHub } from '../../../hub/create-hub.ts'
import { hubPhone } from '../../../hub/testing/hub-phone.ts'
import { openPage } from '../../../recording/page-life.ts'
import { openAnyPage, pairedPhone, type World } from '../../../recording/testing/open-recording.ts'
import { createPinyin } from '../../../score-entry/pinyin/pinyin.ts'
import { createSchool } from '../school.ts'
import { createBox } from './box.ts'

/**
 * The school needs the config that `openPage` delivers, so the page is awaited before the box is
 * built. Names are matched exactly here, because the sound table is never loaded.
 */
async function openBox({ phone }: Pick<World, 'phone'>, address = 'https://localhost/pe/m/quick.html') {
  const tab = phone.openTab({ address })
  const { env } = tab
  const { hub, watchTeacherContext, withOutboxStorage } = createHub(env)
  const life = await phone.clock.until(openPage({ hub, watchTeacher: watchTeacherContext }))
  const school = createSchool(env, life.config)
  // The rejection ends only `learnNames`: `start` gathers its tasks with `Promise.allSettled`, so
  // resuming and catching up go on.
  const pinyin = { ...createPinyin(env), load: () => Promise.reject(new Error('No table')) }
  const box = createBox({ env, hub, life, school, pinyin, withOutboxStorage, forward: () => undefined })
  box.start()
  hub.startAuto()
  // `start` does not wait for its tasks, so 20 simulated seconds pass here to let them and the
  // hub's automatic work run.
  await phone.clock.advance(20_000)
  const check = (sentence: string) => {
    box.sentence.value = sentence
    box.check()
  }
  return {
    tab,
    hub,
    box,
    check,
    execute(sentence: string) {
      check(sentence)
      return box.confirm()
    },
    // The id is looked up when the undo is called, so a page opened after a crash takes it from
    // the log as it was restored.
    undoLast: () => box.undo(box.log.value.at(-1)?.id ?? ''),
  }
}

/**
 * A page is opened only to save a roster of one student on the phone. Pages opened later in this
 * world find that roster there.
 */
async function phoneWithoutComputer(): Promise<World> {
  const world = hubPhone()
  const { hub } = await openBox(world)
  hub.saveLocalRoster([{ uid: 'own-1', name: '王浩宇', className: '五年级3班' }])
  return world
}

type Opened = Awaited<ReturnType<typeof openBox>>

/** Ends the app after each write of the work in turn, and shows `judge` the page that opens next. */
async function crashEverywhere(
  prepare: () => Promise<{ world: World; page: Opened }>,
  work: (page: Opened) => Promise<void>,
  judge: (page: Opened, world: World) => Promise<void> | void,
): Promise<void> {
  // Each round prepares a fresh world, so the writes of an earlier round do not count. The first
  // round ends the app after one write, the second after two, and so on.
  for (let writes = 1; writes < 40; writes++) {
    const { world, page } = await prepare()
    world.phone.crashAfterWrites(writes)
    await world.run(page.tab.outcome(work(page)))
    const crashed = !page.tab.alive
    // The limit is lifted before the next page opens, or that page could die during its own
    // recovery.
    world.phone.crashAfterWrites(Number.POSITIVE_INFINITY)
    await judge(await openBox(world), world)
    // A round without a crash is judged too and then ends the loop, so the undisturbed course is
    // also covered.
    if (!crashed) return
  }
  // If all 39 rounds crash, the end of the work was never tested, and that must not pass as a
  // success.
  throw new Error('The work never came to its end')
}

const booked = ({ computer }: World) => computer.inbox.records().map(({ type, state }) => `${type} ${state}`)

test('wherever the app dies, a confirmed sentence is booked once and can be undone, or is still parked', async () => {
  await crashEverywhere(
    async () => {
      const world = await pairedPhone()
      const page = await openBox(world)
      page.check('李欣怡请假两天')
      const [parked] = page.box.parked.value
      // The name has more than one candidate, so the sentence was parked. Choosing the second one
      // puts up the card that the work then confirms.
      if (parked?.candidates[1]) page.box.assign(parked.id, parked.candidates[1])
      return { world, page }
    },
    ({ box }) => box.confirm(),
    ({ box }, world) => {
      const log = box.log.value.map(({ qid, unsent }) => ({ qid, unsent }))
      // `toEqual` overlooks properties that are undefined. An entry therefore matches only if its
      // `unsent` is undefined, as it is no longer waiting to be sent.
      expect(log).toEqual(world.computer.inbox.records().map(({ qid }) => ({ qid })))
      // Two outcomes are allowed: still parked with nothing booked, or no longer parked with
      // exactly one roll-call record.
      expect(booked(world)).toEqual(box.parked.value.length > 0 ? [] : ['rollcall committed'])
    },
  )
}, 120_000)

test('wherever the app dies, an undo that was noted reaches the computer once', async () => {
  await crashEverywhere(
    async () => {
      const world = await pairedPhone()
      const page = await openBox(world)
      await world.run(page.execute('王浩宇加2分'))
      return { world, page }
    },
    (page) => page.undoLast(),
    async (page, world) => {
      // The undo is a second points record. The entry may be called undone only if that record
      // arrived, and asking again must not add a third.
      expect(page.box.log.value[0]?.undone).toBe(booked(world).length === 2)
      await world.run(page.undoLast())
      await world.phone.clock.advance(1000)
      expect(booked(world)).toEqual(['points committed', 'points committed'])
    },
  )
}, 120_000)

test('wherever the app dies, a record is called undone exactly when it has left the outbox', async () => {
  await crashEverywhere(
    async () => {
      const world = await phoneWithoutComputer()
      const page = await openBox(world)
      await world.run(page.execute('王浩宇迟到'))
      return { world, page }
    },
    (page) => page.undoLast(),
    ({ box, hub }) => expect(box.log.value.map(({ undone }) => undone)).toEqual([hub.queueCount() === 0]),
  )
})

test('an undo that the computer refused while the page was dead is not called done', async () => {
  const world = await pairedPhone()
  const { phone, computer } = world
  const page = await openBox(world)
  await world.run(page.execute('王浩宇加2分'))
  computer.books = false
  const answer = computer.answer
  // The tab closes once the second record, the undo, is in the inbox, but before the answer is
  // passed on. The page therefore never learns how its undo ended.
  computer.answer = (call) => answer(call).finally(() => booked(world).length === 2 && page.tab.close())
  await world.run(page.tab.outcome(page.undoLast()))
  await computer.inbox.refuse(computer.inbox.records()[1]?.qid ?? '', '学生不在名单')
  // Another page of the app fetches the computer's verdict. The box that opens afterwards has to
  // report it for the page that died.
  const { parts } = await openAnyPage(world, 'https://localhost/pe/m/index.html')
  parts.hub.startAuto()
  await phone.clock.advance(120_000)

  const { box } = await openBox(world)
  expect(box.tip.value?.text).toBe('撤销提交失败：学生不在名单')
  expect(box.log.value).toMatchObject([{ undone: false, undoStatus: '撤销待电脑核对' }])
})

test('a sentence that gets its student, or is confirmed, on a later day is booked for its own', async () => {
  const world = await pairedPhone()
  const { phone, run, computer } = world
  const { clock } = phone
  const page = await openBox(world)
  const { box, hub, tab } = page
  const saidOn = hub.localDate()
  page.check('李欣怡迟到')
  page.check('王浩宇发烧')
  const action = () => box.card.value?.kind === 'confirm' && box.card.value.order.command.confirm.lines[1]
  expect(action()).toBe('动作：今天见习/不适（发烧）')

  tab.hide()
  // The wall clock jumps 24 hours while the tab is hidden. Once it is shown again, the open card
  // must name the date instead of 今天.
  clock.setWall(clock.now() + 86_400_000)
  tab.show()
  await clock.advance(2000)
  expect(action()).toBe(`动作：${saidOn} 见习/不适（发烧）`)
  await run(box.confirm())
  const [parked] = box.parked.value
  if (parked?.candidates[1]) box.assign(parked.id, parked.candidates[1])
  expect(action()).toBe(`动作：${saidOn}「迟到」`)
  await run(box.confirm())
  expect(computer.inbox.records().map(({ data }) => data['date'])).toEqual([saidOn, saidOn])
})

test('on a phone with ever more room, a sentence is either kept whole or stays in the field', async () => {
  const world = await phoneWithoutComputer()
  const { phone } = world
  const { box, hub, check, execute } = await openBox(world)
  // The quota equals the length of all stored keys and values together, so not one more character
  // fits.
  phone.quota = [...phone.storage].flat().join('').length
  check('张三迟到')
  expect([box.sentence.value, box.tip.value?.tone, box.parked.value]).toEqual(['张三迟到', 'bad', []])

  // Each round tries the same card again with 200 more characters of room. The loop ends when the
  // card goes, which happens only after a successful run.
  for (await world.run(execute('王浩宇迟到')); box.card.value; await world.run(box.confirm())) {
    expect(box.tip.value?.text).toContain('（未入执行记录）')
    expect([box.sentence.value, box.log.value, hub.queueCount()]).toEqual(['王浩宇迟到', [], 0])
    phone.quota += 200
  }
  expect([box.sentence.value, box.log.value.length, hub.queueCount()]).toEqual(['', 1, 1])
})

test('the newest 50 sentences stay parked', async () => {
  const { box, check } = await openBox(hubPhone())
  // With 51 sentences and room for 50, the one for day 1 drops out and the one for day 2 becomes
  // the oldest.
  for (let days = 1; days <= 51; days++) check(`张三请${days}天假`)
  expect([box.parked.value.length, box.parked.value[0]?.text]).toEqual([50, '张三请2天假'])
})

test('entries without a scope are adopted in a plain browser, and left alone in the app', async () => {
  const key = 'pe-m-quickcmd-log.v1'
  // The `null` stands for a damaged entry: one entry, not two, is expected after adoption.
  const local = { [key]: JSON.stringify([{ id: 'qc1', text: '张三迟到' }, null]) }
  const browser = testPhone({ local })
  const adopting = await openBox({ phone: browser }, 'http://192.168.1.20:8765/m/quick.html')
  expect([adopting.box.log.value.length, browser.storage.has(key)]).toEqual([1, false])

  const app = hubPhone({ local })
  expect([(await openBox(app)).box.log.value, app.phone.storage.has(key)]).toEqual([[], true])
})
