/*
 * Tries the to-do parts on a simulated phone and computer: submission under crashes, ticking
 * before and after the receipts load, reading back a draft, and the cut in the mirror. `openTodos`
 * opens the page and builds a sending over an imitation of the notification plugin. Its alarms
 * live in an array that the caller owns, so they outlast a crashed tab as a phone's own
 * notifications would.
 */
import { signal } from '@preact/signals'
import { expect, test } from 'vitest'
import { openRecording, pairedPhone, type World } from '../../recording/testing/open-recording.ts'
import { createComputerTodos } from './computer-todos.ts'
import { readTodoDraft } from './list.ts'
import { mirrorOf } from './mirror.ts'
import { createSending } from './sending.ts'

async function openTodos(world: World, alarms: number[]) {
  const { tab, parts } = await openRecording(world, 'https://localhost/pe/m/todo.html?c=五年级3班&cid=c503')
  const LocalNotifications = {
    requestPermission: async () => ({ display: 'granted' }),
    pending: async () => ({ notifications: alarms.map((id) => ({ id })) }),
    schedule: async ({ notifications }: { notifications: { id: number }[] }) =>
      alarms.push(...notifications.map(({ id }) => id)),
    // Empties the whole array whatever ids are asked for, which is enough here because the test
    // sets a single alarm.
    cancel: async () => alarms.splice(0),
  }
  const app = () => ({
    isNative: () => true,
    platform: () => 'android' as const,
    plugins: { LocalNotifications },
  })
  const sending = createSending({ ...parts, env: { ...parts.env, app } }, () => undefined)
  parts.hub.mountChrome()
  return { tab, sending }
}

test('wherever the app dies, the list arrives once with one alarm, or is still there without any', async () => {
  // Each round takes a new phone and allows one more write than the last, so the crash moves step
  // by step through the submission. The loop ends with the first round in which the tab survives.
  for (let writes = 1, crashed = true; crashed; writes++) {
    const world = await pairedPhone()
    const alarms: number[] = []
    const { tab, sending } = await openTodos(world, alarms)
    sending.form.keep({ items: [{ title: '还器材', date: '2099-01-01', clock: '08:00', note: '' }] })
    sending.onPhone.value = true
    world.phone.crashAfterWrites(writes)
    // The ten seconds after `submit` keep the run going, so that work which outlasts the call can
    // also meet the crash.
    const work = async () => {
      await sending.submit()
      await new Promise<void>((done) => tab.env.clock.after(10_000, done))
    }
    await world.run(tab.outcome(work()))
    crashed = !tab.alive
    // Lifts the limit, or the reopened app would not be able to finish what the crash cut short.
    world.phone.crashAfterWrites(Number.POSITIVE_INFINITY)

    const again = await openTodos(world, alarms)
    await world.phone.clock.advance(30_000)
    const records = world.computer.inbox.records().filter(({ type }) => type === 'todo').length
    const left = again.sending.form.fields.value.items.length
    // One record or one item left, never both or neither, means that the list was neither lost nor
    // doubled. The alarms must equal the records, so a list that stayed behind has none. `writes`
    // stands on both sides only to show in a failure which round it was.
    expect([writes, records + left, alarms.length]).toEqual([writes, 1, records])
    // The round without a crash must deliver the list, and needing more than three writes proves
    // that at least three crash points were tried.
    if (!crashed) expect([records, writes > 3]).toEqual([1, true])
  }
})

test('a to-do can be ticked as soon as the receipts can tell whether it is ticked already', async () => {
  const world = await pairedPhone()
  const { parts } = await openRecording(world, 'https://localhost/pe/m/todo.html?c=五年级3班&cid=c503')
  let loaded = () => {}
  // Hands the end of loading to the test, which calls `loaded` when it wants the receipts to be
  // there.
  const loadReceipts = () =>
    new Promise<void>((done) => {
      loaded = done
    })
  const { rows, complete } = createComputerTodos({ ...parts, loadReceipts }, signal(0), () => {})
  const tickFirst = async () => {
    const [before] = rows.peek()
    if (before) await world.run(complete(before.todo))
    return [before?.status, rows.peek()[0]?.status?.state]
  }
  // While the receipts are loading the status is undefined, and the tick changes nothing. Once
  // they are loaded, null says that the to-do is known to be unticked, and the same call commits
  // it.
  expect(await tickFirst()).toEqual([undefined, undefined])
  loaded()
  await world.phone.clock.settle()
  expect(await tickFirst()).toEqual([null, 'committed'])
})

test('a time without a text is not brought back on another day', () => {
  const draft = { items: [{ title: '还器材' }, { title: 7 }, null], date: '2026-03-09', clock: '08:00' }
  // The entries with a numeric title and with null are dropped. With no title in the form, the old
  // date gives way to today and the time is cleared; the second draft has a title and keeps both.
  expect(readTodoDraft(draft, '2026-03-13')).toMatchObject({
    items: [{ title: '还器材' }],
    date: '2026-03-13',
    clock: '',
  })
  expect(readTodoDraft({ ...draft, title: '补测' }, '2026-03-13')).toMatchObject({
    date: '2026-03-09',
    clock: '08:00',
  })
})

test('rows beyond a hundred count as left out, and the time is that of the phone', () => {
  const rows = Array.from({ length: 150 }, (_, id) => ({ id, version: 1 }))
  // Months count from 0, so 11 is December. The date is built from local parts, so the expected
  // 12-28 09:55 holds in whatever time zone the test runs.
  const mirrorAt = new Date(2026, 11, 28, 9, 55).toISOString()
  const mirror = mirrorOf({ ok: true, todos: { schema: 1, rows, total: 150, omitted: 0 }, mirrorAt })
  expect([mirror.rows.length, mirror.summary]).toEqual([
    100,
    '电脑端未完成 150 条；当前显示 100 条，另有 50 条请在电脑端查看。 镜像时间：12-28 09:55',
  ])
})
