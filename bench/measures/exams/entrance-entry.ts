/*
 * Times a key and a save on the entrance page, on one phone without booked records and on another
 * with 2,000. `timesWith` enters one real result to learn how it is stored, has `fillShelf`
 * replace it with the wanted number of copies, reloads so that the page starts from them, and then
 * enters 15 results. The medians of the full phone are set against those of the empty one.
 */
import type { Page } from 'playwright-core'
import type { Bench } from '../../bench.ts'
import { type Figure, median, type PageMeasure } from '../../measure.ts'

const PAGE = 'pe/m/entrance.html'
const SHELF = 'pe-m-form-draft:entrance-booked:'
const RECORDS = 2000
const ROUNDS = 15

/** A key and a save at the end of a school year, against the same on the first day. */
const entranceEntry: PageMeasure = {
  async measure(bench) {
    if (!bench.pages.includes(PAGE)) return []
    const [firstDay, lastDay] = [await timesWith(bench, 0), await timesWith(bench, RECORDS)]
    return (['key', 'save'] as const).map(
      (what): Figure => ({
        of: `${PAGE} with ${RECORDS} records`,
        what,
        value: lastDay[what],
        unit: 'ms',
        reference: firstDay[what],
        limit: { times: 2 },
      }),
    )
  },
}

export default entranceEntry

async function timesWith(bench: Bench, records: number): Promise<{ key: number; save: number }> {
  const phone = await bench.phone('nothing')
  const tab = await phone.tab()
  await tab.goto(`${bench.address(PAGE)}?${new URLSearchParams({ c: '九年级1班', cid: 'c901' })}`)
  await tab.getByRole('button', { name: '1分钟跳绳', exact: true }).tap()
  await tab.locator('#cands > button').first().tap()
  // The first result warms up the page, and shows how the phone keeps a booked one.
  await enterResult(tab)
  // Without a booked record in storage, `fillShelf` would have nothing to copy.
  await tab.waitForFunction((shelf) => Object.keys(localStorage).some((key) => key.startsWith(shelf)), SHELF)
  await tab.evaluate(fillShelf, { shelf: SHELF, records })
  await tab.reload()
  // The reloaded page has to report all the records before any time is taken.
  await tab.getByText(`已保存 ${records} 条`).waitFor()

  const times = []
  for (let round = 0; round < ROUNDS; round++) times.push(await enterResult(tab))
  await phone.context.close()
  return { key: median(times.map(({ key }) => key)), save: median(times.map(({ save }) => save)) }
}

/** Copies the one booked record, for all students of the class in turn. */
function fillShelf({ shelf, records }: { shelf: string; records: number }): void {
  const first = Object.keys(localStorage).find((key) => key.startsWith(shelf)) ?? ''
  const volume = JSON.parse(localStorage.getItem(first) ?? '{}')
  localStorage.removeItem(first)
  // Each stored volume takes 100 records, so 2,000 fill the volumes 0 to 19, and `records` has to
  // be a multiple of 100. With 0 the loop doesn't run and the shelf stays empty.
  for (let start = 0; start < records; start += 100) {
    const lines = Array.from({ length: 100 }, (_, line) => {
      const place = start + line
      // The pupils come round again after 45: place 47 is pupil 2, with the uid stu-90103 and the
      // result 147.
      const [pupil, raw] = [place % 45, 100 + (place % 90)]
      const uid = `stu-901${String(pupil + 1).padStart(2, '0')}`
      return [0, `hub-${place}`, uid, '学生', pupil < 23 ? '男' : '女', raw, `${raw}`, `q-${place}`, place]
    })
    localStorage.setItem(first.replace(/\d+$/, `${start / 100}`), JSON.stringify({ ...volume, lines }))
  }
}

/** Each time runs from the touch until the page is ready to be drawn. */
function enterResult(tab: Page): Promise<{ key: number; save: number }> {
  return tab.evaluate(async () => {
    const timed = async (selector: string, kind: string) => {
      await new Promise((rested) => setTimeout(rested, 150))
      const start = performance.now()
      document.querySelector(selector)?.dispatchEvent(new PointerEvent(kind, { bubbles: true }))
      // This short wait lets microtasks that are already queued run first, so that a redraw
      // waiting there is part of the time.
      await undefined
      // The height forces the layout before the clock is read again.
      return document.body.offsetHeight && performance.now() - start
    }
    const press = (key: string) => timed(`#entrance-keypad [data-key="${key}"]`, 'pointerdown')
    // These two only fill the field, so that the timed key is the last digit of 184.
    await press('1')
    await press('8')
    return { key: await press('4'), save: await timed('#add', 'click') }
  })
}
