import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type BrowserContext, chromium, devices, type Page } from 'playwright-core'
import { findBrowser } from '../build/browser.ts'
import type { Cloud } from '../stand-ins/cloud/index.ts'
import { startComputer } from '../stand-ins/computer/index.ts'
import { pairedPlace } from './paired-phone.ts'
import { schoolYear } from './school-year.ts'

/** How much slower than this machine's the processor of a school phone is taken to be. */
const SLOWDOWN = 6

/** Pages from here have no locks and no digests of the platform, as on the school's network. */
const HOST = 'computer.local'

/** Pages from here have them, as inside the phone app. */
const SECURE_HOST = '127.0.0.1'

const EMPTY_PAGE = 'pe/bench-empty.html'

export type Load = 'nothing' | 'school year' | 'paired school year'

/** The built site on a teacher's computer, and phones to open it on. */
export interface Bench {
  /** The folder that it was built into. */
  readonly site: string
  /** Every page of the site, such as `pe/m/index.html`. */
  readonly pages: readonly string[]
  readonly emptyPage: string
  /** The one that the site was built for. It closes with the bench. */
  readonly cloud: Cloud
  /** Where the school's network has the page, or where it is as secure as inside the phone app. */
  address(page: string, how?: 'secure'): string
  /** A phone with its own storage. Unless told what it holds, the options of the run decide. */
  phone(holds?: Load): Promise<Phone>
  close(): Promise<void>
}

export interface Phone {
  readonly context: BrowserContext
  /** A new tab, paired with the computer, its processor slowed. */
  tab(): Promise<Page>
}

export async function openBench(
  site: string,
  cloud: Cloud,
  pages: string[],
  usualLoad: Load,
): Promise<Bench> {
  await writeFile(join(site, EMPTY_PAGE), emptyPage)
  const computer = await startComputer({ site, host: HOST })
  const browser = await chromium.launch({
    executablePath: await findBrowser(),
    args: [`--host-resolver-rules=MAP ${HOST} ${SECURE_HOST}`],
  })
  const address: Bench['address'] = (page, how) => {
    const url = new URL(page, computer.origin)
    if (how === 'secure') url.hostname = SECURE_HOST
    return url.href
  }

  return {
    site,
    pages,
    emptyPage: EMPTY_PAGE,
    cloud,
    address,
    async phone(holds = usualLoad) {
      const context = await browser.newContext({ ...devices['Galaxy S8'], locale: 'zh-CN' })
      // Functions handed to a page were compiled by tsx, which wraps the inner ones in this helper.
      await context.addInitScript('globalThis.__name = (run) => run')
      if (holds !== 'nothing') {
        const texts = schoolYear(holds === 'paired school year' ? pairedPlace : undefined)
        await fill(context, address(EMPTY_PAGE), texts)
        await fill(context, address(EMPTY_PAGE, 'secure'), texts)
      }
      return {
        context,
        async tab() {
          const page = await context.newPage()
          await page.goto(computer.pairingAddress, { waitUntil: 'networkidle' })
          const devtools = await context.newCDPSession(page)
          await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
          return page
        },
      }
    },
    async close() {
      await browser.close()
      await computer.close()
      await cloud.close()
    },
  }
}

async function fill(
  context: BrowserContext,
  address: string,
  texts: ReadonlyMap<string, string>,
): Promise<void> {
  const page = await context.newPage()
  await page.goto(address)
  await page.evaluate(
    (entries) => {
      for (const [key, text] of entries) localStorage.setItem(key, text)
    },
    [...texts],
  )
  await page.close()
}

const emptyPage = `<!doctype html>
<html lang="zh-CN">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1" />
    <title>空白页</title>
  </head>
  <body><button onclick="this.textContent += '1'">按</button></body>
</html>
`
