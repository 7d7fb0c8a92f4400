/*
 * Checks the stopwatch in two ways with a team of 60. It taps the left pad through touch input,
 * keeps the time of each press, and compares the listed laps with the gaps between those presses.
 * Afterwards it leaves the page alone for a second and counts the changes made outside the
 * readout. The laps must be listed and saved before either figure is taken, or late drawing would
 * be counted as idle changes.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { fingersOn, middleOf } from '../../../scenarios/support/fingers.ts'
import { startPhoneApp } from '../../../stand-ins/phone-app/index.ts'
import type { Figure, PageMeasure } from '../../measure.ts'
import { leaveForVault, withTeamOf } from '../../training-team.ts'

const LAPS = 60
const VAULT_BYTES = 2 * 2 ** 20
const LEFT = '[data-side="left"]'

/** How far the coach's stopwatch is off when a large team comes in, and what it draws between two runners. */
const trainingLaps: PageMeasure = {
  async measure(bench) {
    if (!existsSync(join(bench.site, 'training'))) return []
    const app = await startPhoneApp({ site: bench.site, cloud: bench.cloud })
    const phone = await bench.phone('nothing')
    try {
      return await withTeamOf(bench, LAPS, async () => {
        const tab = await phone.tab()
        await tab.goto(app.open(bench.emptyPage))
        await leaveForVault(tab, VAULT_BYTES)
        await tab.goto(app.open('/training/index.html#/packages/stopwatch/index'))
        // The first touch must wait until all 60 runners are in the heat.
        await tab.getByText(`本轮准备${LAPS}人`).waitFor()
        return timeHeat(tab)
      })
    } finally {
      await phone.context.close()
      await app.close()
    }
  },
}

export default trainingLaps

async function timeHeat(tab: Page): Promise<Figure[]> {
  const fingers = await fingersOn(tab)
  const pad = await middleOf(tab, LEFT)
  const touches: number[] = []
  // The first touch starts the watch and each later one is a finish, so 60 laps take 61 touches.
  while (touches.length <= LAPS) {
    touches.push(await fingers.down(1, pad))
    await fingers.up(1)
    await tab.waitForTimeout(200)
  }
  await tab.getByText(`本次计次（${LAPS}次）`).waitFor()
  await tab.getByText('已保存到本机').waitFor()

  const [started = 0, ...finishes] = touches
  // Laps are matched by position, so the list must stand in the order of the touches. With a start
  // at 1000 and a first finish at 1230, a lap shown as 0:00.24 is 240 ms against 230, an error of
  // 10.
  const errors = (await tab.locator('.stopwatch-laps .m-num').allTextContents())
    .map((shown, at) => Math.abs(msOf(shown) - ((finishes[at] ?? 0) - started)))
    .sort((one, other) => one - other)
  const of = `${LAPS} laps in training`
  // For 60 laps the index is 57 - 1 = 56, the 57th smallest error; the three largest may exceed
  // the limit.
  return [
    {
      of,
      what: 'error of 95 %, as listed',
      value: errors[Math.ceil(0.95 * LAPS) - 1] ?? 0,
      unit: 'ms',
      limit: { value: 10 },
    },
    {
      of,
      what: 'changes beside the readout',
      value: await changesBesideReadout(tab),
      unit: 'times',
      limit: { value: 0 },
    },
  ]
}

function msOf(shown: string): number {
  const [minutes = 0, seconds = 0] = shown.split(':').map(Number)
  // 1:05.23 gives 1000 * (60 + 5.23) = 65230; rounding removes what the floating-point product
  // leaves over.
  return Math.round(1000 * (60 * minutes + seconds))
}

function changesBesideReadout(tab: Page): Promise<number> {
  return tab.locator('.stopwatch').evaluate(async (page) => {
    const readout = page.querySelector('.stopwatch-readout')
    const changes: MutationRecord[] = []
    const watch = new MutationObserver((seen) => changes.push(...seen))
    watch.observe(page, { subtree: true, childList: true, characterData: true, attributes: true })
    await new Promise((resolve) => setTimeout(resolve, 1000))
    watch.disconnect()
    // Changes to the readout itself or inside it are left out. Without a readout on the page,
    // every change counts.
    return changes.filter(({ target }) => !readout?.contains(target)).length
  })
}
