/*
 * Times a key in the note field of the listening page after six photos have been added, against a
 * tap on the empty page's button in the same tab. The photo is made once and attached six times.
 * For each key a listener is installed first, then the key is pressed, and then the listener's
 * promise is read.
 */
import { photoOf } from '../../scenarios/support/photos.ts'
import { type PageMeasure, typical } from '../measure.ts'
import { watchPages } from '../page-probe.ts'

const PAGE = 'pe/m/listen.html'
const PHOTOS = 6
const PAUSE_MS = 150

/** A key in an observation whose draft carries photos. */
const noteKey: PageMeasure = {
  async measure(bench) {
    if (!bench.pages.includes(PAGE)) return []
    const phone = await bench.phone()
    const probe = await watchPages(phone.context)
    const tab = await phone.tab()
    await tab.goto(bench.address(bench.emptyPage))
    const photo = await photoOf(tab, 1600, 1200)
    const reference = await typical(tab, PAUSE_MS, () => probe.tap(tab, 'button'))

    await tab.goto(bench.address(PAGE))
    for (let at = 0; at < PHOTOS; at++) {
      await tab.getByLabel('添加听课照片').setInputFiles(photo)
      // Waiting for each preview keeps the uploads in sequence and has all six in place before
      // typing starts.
      await tab.getByAltText('待提交听课照片').nth(at).waitFor()
    }
    await tab.locator('#note').focus()
    const value = await typical(tab, PAUSE_MS, async () => {
      // The promise comes wrapped in an object, since Playwright would await a bare one here,
      // before the key is pressed.
      const timing = await tab.evaluateHandle(timeNextKey)
      await tab.keyboard.press('a')
      return timing.evaluate(({ drawn }) => drawn)
    })
    await phone.context.close()
    return [
      { of: `a note with ${PHOTOS} photos`, what: 'key', value, unit: 'ms', reference, limit: { times: 2 } },
    ]
  },
}

export default noteKey

/** From the next key until the frame after it has been drawn. */
function timeNextKey(): { drawn: Promise<number> } {
  const drawn = new Promise<number>((resolve) => {
    // An event's timeStamp and performance.now share a clock. The timeout set within the frame
    // callback runs after that frame's rendering work.
    const time = ({ timeStamp }: Event) =>
      requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp)))
    addEventListener('keydown', time, { once: true })
  })
  return { drawn }
}
