/*
 * Apart from the table for `formatTime`, the tests drive a real watch through a test phone: they
 * press its halves at chosen times, then check the round, the messages or the storage.
 * `runningRound` gives the common start, with x and y running, and hands out the switches for the
 * network and the cloud. Its `open` makes another watch under the same key, which shows what a
 * page opened anew finds in the vault. Most times are counted from `began`, so a lap's
 * milliseconds can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { stopwatchKey } from '../../../records/stopwatch-rounds.ts'
import type { Athlete } from '../../../store/state.ts'
import { trainingPhone } from '../../../testing/test-training.ts'
import { NOT_KEPT } from './keeper.ts'
import { createWatch } from './session.ts'
import { formatTime } from './words.ts'

const KEY = stopwatchKey('a1', 's1', null)

const athlete = (id: string) => ({ id, name: `队员${id}`, className: '', status: 'active' }) as Athlete

/** A running round of two athletes, started ten seconds ago. */
async function runningRound() {
  const world = trainingPhone()
  const training = await world.launch()
  const { clock } = world.phone
  const { store } = training
  store.schools.value = [{ schoolId: 's1', name: '', role: 'member' }]
  store.athletes.value = ['x', 'y'].map(athlete)
  const cloud = { reads: 0, reached: true }
  const read = async () => void cloud.reads++
  const questions: string[] = []
  const services = {
    ...training,
    store: {
      ...store,
      // False stands for groups that could not be read, which the roster treats as a failed
      // reload.
      fetchGroups: async () => cloud.reached,
      fetchAthletes: read,
      fetchEventUniverse: read,
    },
    overlays: { confirm: async ({ content }: { content: string }) => questions.push(content) > 0 },
    device: { vibrate() {} },
  }
  async function open() {
    const watch = createWatch(services, { key: KEY, offline: false, current: () => true })
    await clock.until(Promise.all([watch.restore(), watch.roster.reload()]))
    return watch
  }
  const watch = await open()
  // A start in the clock's past keeps `now < base` false, so no clock fault gets in the way.
  const began = clock.now() - 10_000
  watch.pressLeft(began)
  const { network } = world.phone
  return { training, clock, watch, began, open, cloud, questions, network, ...world.cloud }
}

// Hundredths are rounded, not cut: 13455 ms gives 13.46, and 59995 ms carries over into the
// minute. There is no field for hours, so 62 minutes stay 62.
test.each([
  [0, '0:00.00'],
  [13_455, '0:13.46'],
  [59_995, '1:00.00'],
  [3_720_000, '62:00.00'],
])('%d ms read %s', (ms, text) => expect(formatTime(ms)).toBe(text))

test('a double tap on the start is no lap, and the 201st is refused while the clock runs on', async () => {
  const { watch, began } = await runningRound()
  watch.pressLeft(began + 119)
  expect(watch.round.value.laps).toEqual([])
  // The first of these presses comes 120 ms after the start and counts, where the one at 119 ms
  // did not. The rest follow 1 ms apart, so the guard against a double tap holds for the start and
  // not between laps.
  for (let lap = 0; lap < 201; lap++) watch.pressLeft(began + 120 + lap)
  expect(watch.round.value).toMatchObject({ running: true, laps: { length: 200 } })
  expect(watch.message.value.text).toContain('本轮已记200次')
})

test('a round that is continued after the roster changed keeps its own, and stays readable', async () => {
  const { training, watch, began, open } = await runningRound()
  watch.takeLap(began + 1000, 'y')
  watch.pressRight(began + 2000)
  // y, who has a lap, leaves the team and z joins. Had the continued round taken the new roster,
  // y's lap would be bound to nobody in it.
  training.store.athletes.value = ['x', 'z'].map(athlete)
  watch.pressLeft(began + 3000)
  expect((await open()).round.value).toMatchObject({
    rosterIds: ['x', 'y'],
    laps: [{ athleteId: 'y', ms: 1000 }],
  })
})

test('a coach who comes back to a running race asks the cloud nothing, which could end the session', async () => {
  const { watch, began, cloud } = await runningRound()
  // The reload at opening has already counted, so the checks compare with this number and not with
  // zero.
  const before = cloud.reads
  await watch.comeBack()
  expect(cloud.reads).toBe(before)
  watch.pressRight(began + 2000)
  // Not awaited yet: the next check has to see the roster while the reload is still open.
  const reading = watch.comeBack()
  // The network may hang, and the names are in the round.
  expect(watch.roster.ready.value).toBe(true)
  await reading
  expect(cloud.reads).toBeGreaterThan(before)
})

test.each([
  { reached: true, runners: ['x'] },
  { reached: false, runners: ['x', 'y'] },
])('a round is for its group only when that could be read at the start: %o', async ({ reached, runners }) => {
  const { training, clock, watch, began, cloud } = await runningRound()
  training.store.groups.value = [{ id: 'g', date: 0, event: 'sprint', athleteIds: ['x'] }]
  watch.pressRight(began + 1000)
  await clock.until(watch.endRound())
  watch.chooseGroup('g')
  // The loop sets `cloud.reached` itself. The first pass begins the round and decides who runs;
  // the other two continue it after a failed and a successful read, and must not change that.
  for (cloud.reached of [reached, false, true]) {
    await watch.roster.reload()
    watch.pressLeft(clock.now())
    await clock.advance(5000)
    watch.pressRight(clock.now())
  }
  expect(watch.roster.runners.value.map(({ id }) => id)).toEqual(runners)
})

test('a group that turns out to be unreadable during the race leaves its round to everybody', async () => {
  const { training, clock, watch, began, cloud } = await runningRound()
  training.store.groups.value = [{ id: 'g', date: 0, event: 'sprint', athleteIds: ['x'] }]
  watch.pressRight(began + 1000)
  await clock.until(watch.endRound())
  watch.chooseGroup('g')
  // On the page an effect keeps this running; here the test starts and stops it.
  const stop = watch.roster.fixWhenKnown()
  cloud.reached = false
  const reading = watch.comeBack()
  // The read is still open, so the round begins with its group but no roster. Once the read fails,
  // the effect first clears the group, which makes the roster ready, and then runs again and fixes
  // x and y.
  watch.pressLeft(began + 2000)
  await reading
  stop()
  expect(watch.round.value).toMatchObject({ running: true, groupId: null, rosterIds: ['x', 'y'] })
})

test('after a saved heat the left half starts the next one, with the names of its own group', async () => {
  const { training, clock, watch, began } = await runningRound()
  watch.pressRight(began + 1000)
  await clock.until(watch.endRound())
  training.store.groups.value = ['x', 'y'].map((id) => ({ id, date: 0, event: 'sprint', athleteIds: [id] }))
  watch.chooseGroup('x')
  watch.selectEvent('100m')
  watch.pressLeft(began + 2000)
  watch.pressLeft(began + 3000)
  watch.pressLeft(began + 3500)
  watch.pressRight(began + 4000)
  watch.assignLap(watch.round.value.laps[0]?.id ?? '', 'x')
  await clock.until(watch.saveGroup())
  // The first lap is saved, but the second has no athlete, so this press continues the heat. It
  // had run 2000 ms, from 2000 to 4000, hence the base of 5000 - 2000 = 3000 after `began`.
  watch.pressLeft(began + 5000)
  expect(watch.round.value).toMatchObject({ base: began + 3000, groupId: 'x', laps: { length: 2 } })

  watch.pressRight(began + 5500)
  // Takes away the lap without a name. With just the saved one left, the next press starts a new
  // heat and moves on from group x to y.
  watch.undoLap()
  watch.pressLeft(began + 6000)
  expect(watch.round.value).toMatchObject({
    running: true,
    base: began + 6000,
    event: '100m',
    groupId: 'y',
    rosterIds: ['y'],
    laps: [],
  })
})

test('without a network names can be given, and heat follows heat while their laps wait in the outbox', async () => {
  const { training, clock, watch, began, cloud, questions, network, records } = await runningRound()
  watch.selectEvent('100m')
  cloud.reached = false
  // Each request now fails without an answer, which is the case where the whole group goes to the
  // outbox.
  network.trouble = () => ({ request: 'failed' })
  async function time(start: number) {
    watch.pressLeft(start + 1000)
    watch.pressLeft(start + 2000)
    watch.pressRight(start + 3000)
    await clock.until(watch.comeBack())
    // Ready although the reload failed: the round has had its roster since the start.
    expect([watch.roster.ready.value, watch.roster.unread.value]).toEqual([true, true])
    for (const id of ['x', 'y']) {
      // Takes the first lap without a name each time, so x gets the earlier lap and y the later
      // one.
      watch.assignLap(watch.round.value.laps.find((lap) => !lap.athleteId)?.id ?? '', id)
    }
    await watch.endRound()
    expect(watch.message.value.text).toContain('还有2笔已绑定成绩未确认保存')
    await clock.until(watch.saveGroup())
    expect(watch.message.value.text).toContain('原提交已保留')
  }
  await time(began)
  watch.pressLeft(began + 10_000)
  await time(began + 10_000)
  await clock.until(watch.endRound())
  expect(questions.at(-1)).toContain('2笔成绩还没有上传，已留在“待确认提交”')
  expect(watch.round.value).toMatchObject({ time: 0, laps: [] })

  network.trouble = () => undefined
  // The two laps of both heats are still waiting. Sent now, they give four records, with scores of
  // 1 and 2 seconds in each heat.
  for (const intent of training.outbox.pendingRecordIntents()) await training.outbox.retryRecordIntent(intent)
  const scores = [
    { athleteId: 'x', score: 1 },
    { athleteId: 'y', score: 2 },
  ]
  expect(records).toMatchObject([...scores, ...scores])
})

test('a clock that was set back refuses laps; stopping keeps the earlier ones', async () => {
  const { training, clock, watch, began, open } = await runningRound()
  watch.takeLap(began + 1000)
  // A start one minute ahead of the clock looks the same as a clock that was set back during the
  // race.
  training.stopwatches.writeStopwatch(KEY, { ...watch.round.value, base: clock.now() + 60_000 })
  const again = await open()
  again.pressLeft(clock.now())
  expect(again.clockFault.value).toBe(true)
  again.pressRight(clock.now())
  // The time would be minus 60 seconds and is held at 0, while the lap keeps the 1000 ms it was
  // taken with. A stopped round has no clock fault.
  expect(again.round.value).toMatchObject({ running: false, time: 0, laps: [{ ms: 1000 }] })
  expect(again.clockFault.value).toBe(false)
})

test('a lap that is on its way when the coach leaves is saved in the round as well', async () => {
  const { training, clock, watch, began, routes } = await runningRound()
  watch.takeLap(began + 1000, 'x')
  watch.pressRight(began + 2000)
  watch.selectEvent('100m')
  let leaving: Promise<boolean> | undefined
  routes['POST /records'] = () => {
    // Leaving begins inside the request, before its answer is there. The exit must wait until the
    // receipt is in the round.
    leaving = training.host.prepareTrainingExit()
    return { id: 7 }
  }
  await clock.until(watch.saveGroup())
  expect(await leaving).toBe(true)
  expect(watch.round.value.laps).toMatchObject([{ saveState: 'saved', recordId: 7 }])
})

test('a round does not end over unsaved laps, and comes back when its successor cannot be saved', async () => {
  const { training, clock, watch, began } = await runningRound()
  watch.takeLap(began + 1000, 'x')
  watch.pressRight(began + 2000)
  await watch.endRound()
  expect(watch.message.value.text).toContain('还有1笔已绑定成绩未确认保存')

  watch.unbindLap(watch.round.value.laps[0]?.id ?? '')
  await clock.settle()
  // Set after the clock has settled, so that the failure meets the end of the round and not the
  // unbinding before it.
  training.trouble.database = true
  await clock.until(watch.endRound())
  expect(watch.warning.value).toBe(NOT_KEPT)
  // The old round with its lap is still the stored one, as its empty successor was not taken.
  expect(training.stopwatches.readStopwatch(KEY)?.laps).toHaveLength(1)
})

test('an unreadable round stays stored until the coach clears it', async () => {
  const { training, clock, open } = await runningRound()
  training.vault.trainingStorage.setItem(KEY, '{"version":2}')
  const watch = await open()
  // The round was not restored, so the press must do nothing; a start would write over the stored
  // text.
  watch.pressLeft(clock.now())
  expect(training.vault.trainingStorage.getItem(KEY)).toBe('{"version":2}')
  await clock.until(watch.endRound())
  expect(watch.restored.value).toBe(true)
  expect(training.stopwatches.readStopwatch(KEY)?.laps).toEqual([])
})
