/*
 * Drives the line-up sign-in through a simulated phone, computer inbox and clock, without drawing
 * the page. One helper opens the line-up session with its marks, another leaves marks in the
 * roll-call list of the same class, and `booked` reads back what the computer received. The tests
 * share one world between these tabs, so drafts in the list can hold up a sign-in here. Time moves
 * only through the clock, which makes the pauses between presses part of what is tested.
 */
import { expect, test } from 'vitest'
import { listOf } from '../../../../kit/plain-data.ts'
import { readClassAddress } from '../../recording/class/roster.ts'
import {
  openAnyPage,
  openRecording,
  pairedPhone,
  pupilsOf,
  type World,
} from '../../recording/testing/open-recording.ts'
import { createSession as createRollCall } from '../rollcall/session.ts'
import { openLineUp } from './line-up-class.ts'
import { createSession } from './session.ts'

/**
 * The class is in the query, so replacing `queue` with `rollcall` in this address opens the list
 * of the same class.
 */
const ADDRESS = 'https://localhost/pe/m/queue.html?c=五年级3班&cid=c503'

/**
 * Photo making is stubbed to report a fault, because these tests sign in from the roster alone and
 * need no picture.
 */
async function openPage(world: World) {
  const { tab, parts } = await openAnyPage(world, ADDRESS)
  const opened = openLineUp(parts.life.config, readClassAddress(new URL(ADDRESS)))
  if (opened.state !== 'open') throw new Error(opened.state)
  const { group } = opened
  const makePhoto = async () => ({ fault: 'unreadable' }) as never
  const { signing, work } = createSession({ ...parts, group, makePhoto, tell: async () => undefined })
  parts.hub.mountChrome()
  return { tab, hub: parts.hub, signing, work, pupil: pupilsOf(group) }
}

/**
 * Taps the pupils at the given places in a tab of its own. Without `handIn` the marks stay behind
 * as a draft after the tab closes, which is what the sign-in asks about.
 */
async function markInList(world: World, places: readonly number[], handIn = false): Promise<void> {
  const { tab, parts } = await openRecording(world, ADDRESS.replace('queue', 'rollcall'))
  const list = createRollCall(parts)
  list.chooseDate(parts.hub.localDate())
  for (const at of places) list.tap(pupilsOf(list)(at))
  if (handIn) {
    list.submit()
    await world.phone.clock.advance(5000)
  }
  tab.close()
}

/** Day and absentees of each sign-in that the computer has. */
const booked = ({ computer }: World) =>
  computer.inbox
    .records()
    .map(({ data }) => [data['date'], listOf(data['absent']).map((row) => Object(row).student_uid)])

test('a sign-in that stood open over night is booked once and for its own day, after a word on the list’s marks, wherever the app ends', async () => {
  // The app is stopped after one write, then after two, and so on, until a run gets through
  // without a crash and returns. Each turn starts with a new world, so nothing carries over.
  for (let writes = 1; writes < 40; writes++) {
    const world = await pairedPhone()
    const { phone, run } = world
    const { clock } = phone
    await markInList(world, [0, 1])
    const { tab, hub, signing, pupil } = await openPage(world)
    const [day, absent] = [hub.localDate(), pupil(2).key]
    signing.withoutPhoto('all-present')
    tab.hide()
    // The wall clock jumps by 86,400,000 ms, one day, while the tab is hidden. The marks were
    // begun before that, so the round keeps its first day.
    clock.setWall(clock.now() + 86_400_000)
    tab.show()
    await clock.advance(1000)
    signing.tapCard(absent)
    expect(signing.dayNotice.value).toContain(`这是 ${day} 的签到`)

    phone.crashAfterWrites(writes)
    // Both presses must be refused. The second comes after 500 ms, before the first objection has
    // stood for the 1000 ms that lets it be answered, and it puts up a new one. Only after the
    // longer pause does a press count as the answer.
    for (const pause of [500, 1000]) {
      await run(tab.outcome(signing.submit()))
      expect([signing.menu.value?.objection, booked(world)]).toEqual([
        expect.stringContaining('列表里标了 2 人，还没提交'),
        [],
      ])
      await clock.advance(pause)
    }
    // Two presses at once must still leave one record.
    await run(tab.outcome(Promise.all([signing.submit(), signing.submit()])))
    const crashed = !tab.alive
    phone.crashAfterWrites(Number.POSITIVE_INFINITY)

    const next = await openPage(world)
    await clock.advance(60_000)
    const calls = booked(world)
    // After a crash the record may be absent or there once, but never twice and never under the
    // new day.
    expect([writes, calls]).toEqual([writes, crashed && calls.length === 0 ? [] : [[day, [absent]]]])
    expect(next.signing.date.value).toBe(next.hub.localDate())
    if (crashed) continue

    clock.setWall(clock.now() + 86_400_000)
    await clock.advance(20_000)
    expect([signing.sent.value, signing.marks.value.size, signing.date.value]).toEqual([
      false,
      0,
      hub.localDate(),
    ])
    return
  }
  throw new Error('The work never came to its end')
}, 120_000)

test('the list’s marks are asked about as they stand, what was handed in ends with its day, and a list that is handed in meanwhile is named', async () => {
  const world = await pairedPhone()
  const { phone, run } = world
  const { clock } = phone
  const { tab, hub, signing, work, pupil } = await openPage(world)
  const press = async () => {
    await run(signing.submit())
    await clock.advance(1000)
    return signing.menu.value?.objection ?? ''
  }
  const day = hub.localDate()
  signing.withoutPhoto('all-present')
  signing.tapCard(pupil(1).key)
  await markInList(world, [0])
  expect(await press()).toContain('标了 1 人')
  await markInList(world, [2])
  expect(await press()).toContain('标了 2 人')
  // With the menu closed, the earlier objection is no longer on the screen, so the next press has
  // to ask again.
  signing.menu.value = undefined
  expect(await press()).toContain('标了 2 人')

  // The request takes 20 seconds, so midnight passes between sending and the answer. The record
  // must keep the old day while the page begins a new round.
  phone.network.trouble = () => ({ request: 20_000 })
  const sending = signing.submit()
  await clock.advance(100)
  tab.hide()
  clock.setWall(clock.now() + 86_400_000)
  tab.show()
  phone.network.trouble = () => undefined
  await run(sending)
  await clock.advance(60_000)
  expect([signing.sent.value, signing.marks.value.size, signing.date.value]).toEqual([
    false,
    0,
    hub.localDate(),
  ])
  expect(booked(world)).toEqual([[day, [pupil(1).key]]])

  signing.allPresent()
  tab.hide()
  await markInList(world, [0], true)
  tab.show()
  await clock.advance(1000)
  expect(work.notice.value?.text).toContain('已点过名')
})
