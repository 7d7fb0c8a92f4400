/*
 * Drives the stopwatch page with simulated fingers and compares the laps it kept with the moments
 * of the touches. The first touch starts the watch, 50 laps follow, the page is reloaded, and 50
 * more are taken. Touch times and kept laps are then paired by position, so both lists must be
 * complete and in the same order.
 */
import { type Fingers, fingersOn, middleOf } from '../../scenarios/support/fingers.ts'
import type { PE_SW as Stopwatch } from '../../src/pe/m/timing/stopwatch/stopwatch.ts'
import type { PageMeasure } from '../measure.ts'

/**
 * A global of the page, declared for its type alone; it is used inside the function that runs in
 * the browser.
 */
declare const PE_SW: typeof Stopwatch

const PAGE = 'pe/m/timer.html'
const HALF = 50
const LAPS = 2 * HALF
const LEFT = '[data-side="left"]'

/**
 * How far the stopwatch is off when runners come in, two thirds of them in pairs that take both thumbs, and
 * the page is loaded anew when half of them are in.
 */
const lapTimes: PageMeasure = {
  async measure(bench) {
    if (!bench.pages.includes(PAGE)) return []
    const phone = await bench.phone()
    const tab = await phone.tab()
    await tab.goto(bench.address(PAGE))
    await tab.locator(LEFT).waitFor()
    const fingers = await fingersOn(tab)
    // The moment of this touch is the zero point for every lap, also those after the reload, so
    // the times from the fingers must share one clock.
    const started = await fingers.down(1, await middleOf(tab, LEFT))
    await fingers.up(1)
    await tab.locator('#sw-lap').waitFor()
    await tab.waitForTimeout(500)
    const touches = await takeLaps(fingers, await middleOf(tab, LEFT))
    await tab.waitForTimeout(500)
    await tab.reload()
    await tab.locator('#sw-lap').waitFor()
    await tab.waitForTimeout(500)
    touches.push(...(await takeLaps(fingers, await middleOf(tab, LEFT))))
    await tab.waitForTimeout(500)
    const taken = await tab.evaluate(() => {
      const timing = PE_SW.running()
      return timing && !timing.foreignScope ? timing.laps.map(({ ms }) => ms) : []
    })
    await phone.context.close()
    // One lost or doubled lap would shift all later pairs, so a wrong count fails rather than
    // giving false errors.
    if (taken.length !== LAPS) throw new Error(`${taken.length} of ${LAPS} laps were kept`)
    // Laps count from the start, not from the lap before: a start at 1,000 and a touch at 3,500
    // expect 2,500, so a kept 2,504 is off by 4.
    const errors = touches.map((at, index) => Math.abs((taken[index] ?? 0) - (at - started)))
    // In ascending order, index 94 is the error that 95 of the 100 laps do not exceed.
    errors.sort((a, b) => a - b)
    const of = `${LAPS} laps`
    return [
      { of, what: 'error of 95', value: errors[94] ?? 0, unit: 'ms', limit: { value: 10 } },
      { of, what: 'largest error', value: errors[LAPS - 1] ?? 0, unit: 'ms', limit: { value: 20 } },
    ]
  },
}

export default lapTimes

async function takeLaps(fingers: Fingers, { x, y }: { x: number; y: number }): Promise<number[]> {
  const touches: number[] = []
  for (let turn = 0; touches.length < HALF; turn++) {
    // Turns alternate between one and two touches, three laps in two turns. After 32 turns there
    // are 48; a single makes 49, and the next pair would overshoot, so it becomes a single and
    // ends at exactly 50.
    const pair = turn % 2 === 1 && touches.length + 2 <= HALF
    touches.push(await fingers.down(1, { x, y }))
    // The second finger lands beside the first while that one is still down.
    if (pair) touches.push(await fingers.down(2, { x: x + 30, y: y + 20 }))
    await fingers.up(1)
    if (pair) await fingers.up(2)
  }
  return touches
}
