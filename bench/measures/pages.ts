import { gzipSync } from 'node:zlib'
import type { Page, Response } from 'playwright-core'
import type { Bench } from '../bench.ts'
import { type Figure, type Limit, median, type PageMeasure } from '../measure.ts'
import { type PageProbe, watchPages } from '../page-probe.ts'

const ROUNDS = 9

interface Promised {
  usable?: Limit
  script?: Limit
  /** What to tap, where the first button is not what teachers tap most. */
  tap?: string
}

/** A class is waiting while these open. */
const recordingPage: Promised = { usable: { times: 2 }, script: { value: 60 } }

/** What single pages promise; all the others are measured too. */
const promised: Record<string, Promised> = {
  'pe/m/index.html': { ...recordingPage, tap: '.m-tabs [data-tab="workbench"]' },
  'pe/m/class.html': recordingPage,
  'pe/m/entrance.html': recordingPage,
  'pe/m/final.html': recordingPage,
  'pe/m/fitness.html': recordingPage,
  'pe/m/rollcall.html': recordingPage,
}

interface Opening {
  usable: number
  script: number
  tap: number | undefined
}

/** Every page of the site: how soon it is usable, how much script that takes, how soon a tap is drawn. */
const pages: PageMeasure = {
  async measure(bench) {
    const phone = await bench.phone()
    const probe = await watchPages(phone.context)
    const tab = await phone.tab()
    const openings = new Map<string, Opening[]>()
    for (let round = 0; round <= ROUNDS; round++) {
      for (const path of [bench.emptyPage, ...bench.pages]) {
        const opening = await open(tab, bench.address(path), probe, promised[path]?.tap)
        // The first round warms up the browser.
        if (opening && round > 0) openings.set(path, [...(openings.get(path) ?? []), opening])
      }
    }
    await phone.context.close()
    return figures(bench, openings)
  },
}

export default pages

/** Nothing for a page that only leads on to another one. */
async function open(
  tab: Page,
  address: string,
  probe: PageProbe,
  target = 'button:enabled',
): Promise<Opening | undefined> {
  const scripts: Promise<Buffer>[] = []
  const collect = (response: Response) => {
    if (!response.headers()['content-type']?.startsWith('text/javascript')) return
    const body = response.body()
    // A page that leads on to another one takes its scripts away with it.
    body.catch(() => undefined)
    scripts.push(body)
  }
  tab.on('response', collect)
  await tab.goto(address)
  const usable = tab.url() === address ? await probe.usable(tab) : undefined
  tab.off('response', collect)
  if (usable === undefined) return undefined
  const sizes = (await Promise.all(scripts)).map((body) => gzipSync(body).length)
  const script = sizes.reduce((sum, size) => sum + size, 0) / 1024
  return { usable, script, tap: await probe.tap(tab, target) }
}

function figures(bench: Bench, openings: Map<string, Opening[]>): Figure[] {
  const empty = summary(openings.get(bench.emptyPage) ?? [])
  return bench.pages.flatMap((of) => {
    const measured = openings.get(of)
    if (!measured) return []
    const { usable, script, tap } = summary(measured)
    const limits = promised[of]
    const rows: Figure[] = [
      { of, what: 'usable', value: usable, unit: 'ms', reference: empty.usable, limit: limits?.usable },
      { of, what: 'script', value: script, unit: 'KB', limit: limits?.script },
    ]
    if (tap !== undefined) rows.push({ of, what: 'tap', value: tap, unit: 'ms', reference: empty.tap })
    return rows
  })
}

function summary(openings: Opening[]): Opening {
  const taps = openings.flatMap(({ tap }) => tap ?? [])
  return {
    usable: median(openings.map(({ usable }) => usable)),
    script: median(openings.map(({ script }) => script)),
    tap: taps.length > 0 ? median(taps) : undefined,
  }
}
