/*
 * Enters a result for each of 45 students on the class page and reports the median time of a save.
 * All saves happen in one tab, one after another, as each moves the page on. `saveOne` touches the
 * keys 1, 2 and 6, rests, clicks, and waits for the text beside the student to change.
 */
import type { Page } from 'playwright-core'
import { median, type PageMeasure } from '../measure.ts'

const PAGE = 'pe/m/class.html'
const SEARCH = `?${new URLSearchParams({ c: '五年级3班', cid: 'c503' })}`
const CLASS_SIZE = 45

/** From each save of a class test until the next student stands there with an empty field. */
const classEntry: PageMeasure = {
  async measure(bench) {
    if (!bench.pages.includes(PAGE)) return []
    const phone = await bench.phone()
    const tab = await phone.tab()
    await tab.goto(bench.address(PAGE) + SEARCH)
    await tab.locator('.class-students > button').first().tap()
    const times = []
    for (let student = 0; student < CLASS_SIZE; student++) times.push(await saveOne(tab))
    await phone.context.close()
    return [{ of: PAGE, what: 'saving a student', value: median(times), unit: 'ms', limit: { value: 150 } }]
  },
}

export default classEntry

function saveOne(tab: Page): Promise<number> {
  return tab.evaluate(async () => {
    for (const key of '126') {
      const touch = new PointerEvent('pointerdown', { bubbles: true })
      document.querySelector(`#class-keypad [data-key="${key}"]`)?.dispatchEvent(touch)
    }
    // Lets the work that the keys set off finish, so that it doesn't count as part of the save.
    await new Promise((rested) => setTimeout(rested, 400))
    const count = document.querySelector('button.m-who small')
    if (!count) throw new Error('The page names no student')
    const start = performance.now()
    const shown = new Promise<number>((resolve) => {
      // Watching starts before the click, because a change made during the click itself would
      // otherwise go unseen.
      new MutationObserver(() => {
        // Reading the height adds the layout to the time.
        if (document.body.offsetHeight) resolve(performance.now() - start)
      }).observe(count, { characterData: true, childList: true, subtree: true })
    })
    document.querySelector<HTMLElement>('#sub')?.click()
    return shown
  })
}
