import type { Page } from 'playwright-core'
import type { Bench, Load } from '../../bench.ts'
import { median, type PageMeasure } from '../../measure.ts'

const PAGE = 'pe/m/fitness.html'
const CLASS_SIZE = 45
/** One save alone would be at the mercy of whatever else the machine does. */
const SAMPLE = 5

/** The last students of a class at the end of a school year, against the first on an empty phone. */
const fitnessEntry: PageMeasure = {
  async measure(bench) {
    if (!bench.pages.includes(PAGE)) return []
    // The very first save warms up the page.
    const first = (await saveTimes(bench, 'nothing', SAMPLE + 1)).slice(1)
    const last = (await saveTimes(bench, 'school year', CLASS_SIZE)).slice(-SAMPLE)
    const of = `${PAGE} after a school year`
    const what = 'saving the 45th student'
    return [{ of, what, value: median(last), unit: 'ms', reference: median(first), limit: { times: 2 } }]
  },
}

export default fitnessEntry

async function saveTimes(bench: Bench, holds: Load, students: number): Promise<number[]> {
  const phone = await bench.phone(holds)
  const tab = await phone.tab()
  const query = new URLSearchParams({ c: '五年级3班', cid: 'c503', p: 'rope_skip_1min' })
  await tab.goto(`${bench.address(PAGE)}?${query}`)
  await tab.locator('#single-list .m-score').first().tap()
  await phone.context.setOffline(true)
  const times = []
  for (let student = 0; student < students; student++) times.push(await saveOne(tab))
  await phone.context.close()
  return times
}

/** From the tap until the page is ready to be drawn with the next student. */
function saveOne(tab: Page): Promise<number> {
  return tab.evaluate(async () => {
    for (const key of '126') {
      const touch = new PointerEvent('pointerdown', { bubbles: true })
      document.querySelector(`#fitness-keypad [data-key="${key}"]`)?.dispatchEvent(touch)
    }
    await new Promise((rested) => setTimeout(rested, 400))
    const start = performance.now()
    document.querySelector<HTMLElement>('#lapbtn')?.click()
    await undefined
    return document.body.offsetHeight && performance.now() - start
  })
}
