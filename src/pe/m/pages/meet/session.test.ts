/*
 * Runs the meet session against a simulated phone and computer, and checks that a result arrives
 * once, locks its object and is freed at the right time. Opening the page again in the same world
 * stands for a restart: the session is new, while the phone's storage and the computer's inbox
 * carry over. The last tests need no world and check the reading of tasks and the input rules
 * directly.
 */
import { expect, test } from 'vitest'
import { meetTasks } from '../../../../../stand-ins/computer/school/meets.ts'
import { openAnyPage, pairedPhone, visitHome, type World } from '../../recording/testing/open-recording.ts'
import { inputError } from './form.ts'
import { createSession } from './session.ts'
import { normalize, optionOf } from './tasks.ts'

async function openMeet(world: World) {
  const { tab, parts } = await openAnyPage(world, 'https://localhost/pe/m/meet.html')
  // createSession takes its first configuration from `life.config`, so it is fetched here before
  // the session is made. The `ask` below agrees to every question.
  const life = { ...parts.life, config: await world.run(parts.hub.getConfig()) }
  return { ...parts, tab, session: createSession({ ...parts, life, ask: async () => true }) }
}

test.each(['meet', 'home'])(
  'wherever the app dies, a result arrives once and unlocks: the %s page opens next',
  async (next) => {
    // Each round lets the app die one write later than the last, in a world of its own. The first
    // round that survives its submission ends the test, as every earlier point has then been
    // tried.
    for (let writes = 1; writes < 60; writes++) {
      const world = await pairedPhone()
      const { phone, run, computer } = world
      const send = ({ session }: Awaited<ReturnType<typeof openMeet>>) => {
        session.type('score_h', '2')
        session.type('score_a', '1')
        return session.submit()
      }
      const first = await openMeet(world)
      phone.crashAfterWrites(writes)
      await run(first.tab.outcome(send(first)))
      const crashed = !first.tab.alive
      // Lifts the limit, or the pages opened next would die of it too.
      phone.crashAfterWrites(Number.POSITIVE_INFINITY)

      const sent = () => computer.inbox.records().filter(({ type }) => type === 'meet_score')
      // Here the home page alone has to bring the result to the computer, before the meet page is
      // opened again. `writes` stands in both tuples so that a failure names its point of death.
      if (next === 'home') {
        await visitHome(world)
        expect([writes, sent().length]).toEqual([writes, 1])
      }
      const again = await openMeet(world)
      // Where the first page left a marker, the object is locked and this second submission must
      // add no record.
      await run(send(again))
      again.hub.mountChrome()
      await phone.clock.advance(30_000)
      await run(again.session.refreshReceipt())
      await run(again.session.refreshTasks())
      const { standing, shown } = again.session
      // One record in the inbox, the object free, and its revision raised from 0 to 1 by the
      // booking.
      expect([writes, sent().length, standing.value?.locked, shown.value?.revision]).toEqual([
        writes,
        1,
        false,
        1,
      ])
      if (!crashed) return
    }
    // Reached when even 59 writes were not enough; without it the test would pass with points left
    // untried.
    throw new Error('The work never came to its end')
  },
  120_000,
)

test('a marker without a number locks its object until the computer has moved on', async () => {
  const world = await pairedPhone()
  const first = await openMeet(world)
  const { markerId = '', revision } = first.session.shown.value ?? {}
  // With no `qid` there is no receipt to ask for, so only a changed revision can settle this
  // marker.
  first.drafts.write('meet', markerId, { revision, uncertain: true })

  const { session } = await openMeet(world)
  expect(session.standing.value?.guidance.text).toContain('此对象提交结果待核对')
  await world.run(session.refreshTasks())
  expect([session.standing.value?.locked, session.status.value?.text]).toEqual([
    true,
    expect.stringContaining('原登记尚未确认'),
  ])
  // Up to here the revision was the marker's own, and the re-read was refused. Raising it to 1 is
  // the sign that the computer has moved on.
  const { teamScores } = world.computer.school.meetTasks
  Object.assign(teamScores[0]?.expected ?? {}, { score_revision: 1 })
  await world.run(session.refreshTasks())
  expect(session.standing.value?.locked).toBe(false)
  // With the fixture gone from the list, findFresh finds nothing and the re-read reports the
  // object as removed.
  teamScores.shift()
  await world.run(session.refreshTasks())
  expect(session.status.value?.text).toContain('重新打开本页')
})

test('a booked result is greeted as booked, and stays locked until it is read anew', async () => {
  const world = await pairedPhone()
  const first = await openMeet(world)
  first.session.type('score_h', '2')
  first.session.type('score_a', '1')
  await world.run(first.session.submit())
  const { session } = await openMeet(world)
  // Gives the catch-up that createSession starts time to fetch the receipt. The object already has
  // revision 1 and the marker still 0, so without the receipt this would read as an old revision.
  await world.phone.clock.advance(1000)
  expect([session.shown.value?.revision, session.standing.value]).toMatchObject([
    1,
    { locked: true, inDoubt: false, guidance: { tone: 'ok', text: expect.stringContaining('已业务入账') } },
  ])
  await world.run(session.refreshTasks())
  expect(session.standing.value?.locked).toBe(false)
})

test('once one result was read anew, the others still read as booked, however many there were', async () => {
  const world = await pairedPhone()
  const { session, drafts } = await openMeet(world)
  // With the two real submissions below, up to 102 receipts are open. That is more than the 100
  // asked for at once, so the re-read needs a second group.
  for (let at = 0; at < 100; at++) drafts.write('meet', `earlier-${at}`, { revision: 0, qid: `q-${at}` })
  for (const at of [0, 1]) {
    await world.run(session.chooseObject(at))
    session.type('score_h', '2')
    session.type('score_a', '1')
    await world.run(session.submit())
  }
  await world.run(session.refreshTasks())
  expect([session.status.value, session.standing.value?.locked]).toEqual([undefined, false])
  // The re-read was of object 1, but it replaced the configuration for all. Object 0 now has a
  // newer revision than its marker, and its receipt has to explain that.
  await world.run(session.chooseObject(0))
  expect(session.standing.value?.guidance.text).toContain('已业务入账')
})

test('a booked result whose receipt a full phone gave up is free once it is read anew', async () => {
  const world = await pairedPhone()
  const { phone, run } = world
  const first = await openMeet(world)
  first.session.type('score_h', '2')
  first.session.type('score_a', '1')
  await run(first.session.submit())
  await run(first.hub.refreshReceipts([first.session.standing.value?.qid ?? '']))
  const qid = first.session.standing.value?.qid ?? ''
  phone.storage.delete(`pe-m-business-receipt:${qid}`)

  const reread = async () => {
    const { session } = await openMeet(world)
    const atFirst = session.standing.value?.locked
    await run(session.refreshTasks())
    return [atFirst, session.standing.value?.locked]
  }
  // While the outbox still lists the number, the missing receipt does not count as given up, and
  // the re-read leaves the object locked. Once the queue is gone, the same re-read frees it.
  phone.storage.set('pe-m-queue', JSON.stringify([{ qid, type: 'meet_score', data: {} }]))
  expect(await reread()).toEqual([true, true])
  phone.storage.delete('pe-m-queue')
  expect(await reread()).toEqual([true, false])
})

test('an empty result is booked only where it takes one away', async () => {
  const world = await pairedPhone()
  const { run, computer } = world
  const { session } = await openMeet(world)
  await run(session.chooseKind('perf'))
  // Without a value the fields stay as drawn, which differs from typing an empty text.
  const submit = async (value?: string) => {
    if (value !== undefined) session.type('value', value)
    await run(session.submit())
    return [session.status.value?.text, computer.inbox.records().length]
  }
  const nothingNew = '还没有填写新的结果'
  expect([await submit(), await submit(' ')]).toEqual([
    [nothingNew, 0],
    [nothingNew, 0],
  ])
  await submit('14.2')
  await run(session.refreshReceipt())
  await run(session.refreshTasks())
  // The old value is 14.2 by now. Leaving it alone is no news, while emptying the field takes it
  // away and makes the second record.
  expect([await submit(), await submit('')]).toEqual([
    [nothingNew, 1],
    [expect.stringContaining('已送达'), 2],
  ])
})

test('a page whose computer has changed sends nothing, and says why', async () => {
  const world = await pairedPhone()
  const { session } = await openMeet(world)
  session.type('score_h', '2')
  session.type('score_a', '1')
  // The new pairing ends the page's life, so the submission fails while it waits for the fresh
  // configuration, before a marker is written.
  world.computer.device.renewToken()
  await world.pair()
  await world.run(session.submit())
  expect([session.status.value?.text, world.computer.inbox.records()]).toEqual([
    expect.stringContaining('教师或电脑作用域已切换'),
    [],
  ])
})

const tasks = meetTasks(new Date(0))

test('objects that are not whole, or not the only ones of their key, are listed and refused', () => {
  // The 7 is no map, so it becomes the sixth object, named by its position alone. The third keeps
  // its own error, and the two after it share a key.
  const { objects } = normalize({ meetTasks: { perfResults: [...tasks.perfResults, 7] } }, 'perf')
  const twice = '稳定身份冲突：电脑下发了重复对象'
  expect(objects.map(({ error }) => error)).toEqual([
    '',
    '',
    '报名身份快照缺失或冲突',
    twice,
    twice,
    '缺少稳定赛事、报名或项目 ID',
  ])
  expect(objects.map(optionOf).at(-1)).toBe('第 6 项（不可提交）')
})

test.each([
  ['perf', 1, { value: '' }, ''],
  ['perf', 1, { value: '2.5' }, '名次须为正整数'],
  ['santiao', 0, { j1: '12.5', j2: '0', j3: '600' }, ''],
  ['santiao', 0, { j1: '12', j2: '', j3: '12' }, '三跳数值须完整且在 0 至 600 之间'],
  ['santiao', 1, { count: '12.5' }, '集体个数须为整数'],
  ['team', 0, { score_h: '1', score_a: '1' }, ''],
] as const)('%s %i with %j says "%s"', (kind, at, texts, error) => {
  // An empty error means accepted; 0 and 600 are both within the range. A missing object gives
  // undefined, which fails the row.
  const object = normalize({ meetTasks: tasks }, kind).objects[at]
  expect(object && inputError(object, texts)).toBe(error)
})
