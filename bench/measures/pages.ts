import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import type { Bench } from '../bench.ts'
import { type Figure, type Limit, median, type PageMeasure } from '../measure.ts'
import { type PageProbe, watchPages } from '../page-probe.ts'

const ROUNDS = 9

const USABLE: Limit = { times: 3 }
/** Most change what is shown. */
const TAP: Limit = { times: 3 }
const REPEATED_TAP: Limit = { times: 2 }

interface Visit {
  /** What to tap, where the first button is not what teachers tap most. */
  tap?: string
  /** Teachers repeat this tap for every student. */
  repeated?: true
  /** What the page is opened for, where it shows nothing of itself without. */
  search?: string
}

const search = `?${new URLSearchParams({ c: '五年级3班', cid: 'c503' })}`

/** Marks outlast the rounds, and a tap on a marked student opens the leave form. */
const UNMARKED = '.m-stu:not(.bad, .warn)'

/** Pages that are not named here are opened plainly, and their first button is tapped. */
const visits: Record<string, Visit> = {
  'pe/m/index.html': { tap: '.m-tabs [data-tab="workbench"]' },
  'pe/m/account.html': { tap: '#pw-entry .m-link' },
  'pe/m/class.html': { search },
  'pe/m/class-tools.html': { search, tap: '.m-foot .m-btn' },
  'pe/m/classroom.html': { search, tap: 'summary' },
  'pe/m/note.html': { search, tap: '[role="tab"]:nth-child(2)' },
  'pe/m/listen.html': { search, tap: '.m-link' },
  'pe/m/snap.html': { search, tap: 'textarea' },
  'pe/m/final.html': { search, tap: '.se-chip:nth-child(2)' },
  'pe/m/quick.html': { search, tap: '#qc-presets button:last-child' },
  'pe/m/points.html': { search, tap: '.m-stu', repeated: true },
  'pe/m/entrance.html': {
    search: `?${new URLSearchParams({ c: '九年级1班', cid: 'c901' })}`,
    tap: '#g [aria-pressed="false"]',
  },
  'pe/m/fitness.html': { search, tap: '#single-mode' },
  'pe/m/team.html': { search: '?mode=local', tap: UNMARKED, repeated: true },
  'pe/m/connection.html': { tap: '#pending-open' },
  'pe/m/meet.html': { tap: '.m-switch [aria-pressed="false"]' },
  'pe/m/queue.html': { search },
  'pe/m/rollcall.html': { search, tap: UNMARKED, repeated: true },
  'pe/m/roster.html': { search, tap: '.roster-index button' },
  'pe/m/student.html': { search: `${search}&uid=stu-50301` },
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
        const opening = await open(bench, tab, path, probe)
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
async function open(bench: Bench, tab: Page, path: string, probe: PageProbe): Promise<Opening | undefined> {
  const { search = '', tap = 'button:enabled' } = visits[path] ?? {}
  const address = bench.address(path) + search
  await tab.goto(address)
  if (tab.url() !== address) return undefined
  const usable = await probe.usable(tab)
  const scripts = await tab.evaluate(scriptsUntil, usable)
  const sizes = await Promise.all(scripts.map((script) => compressedSize(bench, script)))
  const script = sizes.reduce((sum, size) => sum + size, 0) / 1024
  return { usable, script, tap: await probe.tap(tab, tap) }
}

/** Paths of the scripts that the page asked for before it was usable. */
function scriptsUntil(usable: number): string[] {
  return performance
    .getEntriesByType('resource')
    .filter(({ startTime }) => startTime < usable)
    .map(({ name }) => new URL(name).pathname)
    .filter((path) => path.endsWith('.js'))
}

const sizes = new Map<string, Promise<number>>()

function compressedSize(bench: Bench, path: string): Promise<number> {
  const size = sizes.get(path) ?? readSize(bench.address(path, 'secure'))
  sizes.set(path, size)
  return size
}

async function readSize(address: string): Promise<number> {
  const reply = await fetch(address)
  return gzipSync(await reply.arrayBuffer()).length
}

function figures(bench: Bench, openings: Map<string, Opening[]>): Figure[] {
  const empty = summary(openings.get(bench.emptyPage) ?? [])
  return bench.pages.flatMap((of) => {
    const measured = openings.get(of)
    if (!measured) return []
    const { usable, script, tap } = summary(measured)
    const rows: Figure[] = [
      { of, what: 'usable', value: usable, unit: 'ms', reference: empty.usable, limit: USABLE },
      { of, what: 'script', value: script, unit: 'KB' },
    ]
    if (tap !== undefined) {
      const limit = visits[of]?.repeated ? REPEATED_TAP : TAP
      rows.push({ of, what: 'tap', value: tap, unit: 'ms', reference: empty.tap, limit })
    }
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
