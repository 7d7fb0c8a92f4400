import type { BrowserContext, Page } from 'playwright-core'
import { expect, inject, onTestFinished } from 'vitest'
import { CLOUD_API } from '../../src/kit/cloud-api.ts'
import { type Cloud, startCloud } from '../../stand-ins/cloud/index.ts'
import { type Computer, startComputer } from '../../stand-ins/computer/index.ts'
import { leavePage, returnToPage } from '../../stand-ins/phone-app/away.ts'
import {
  type AppState,
  type PhoneApp,
  type PhoneAppOptions,
  startPhoneApp,
} from '../../stand-ins/phone-app/index.ts'
import { sharedBrowser } from './browser.ts'

const SITE = inject('site')

/** Where the app serves its pages from on a real phone: pages tell by it that they are inside the app. */
const APP_ORIGIN = 'https://localhost'

/** Phone and computer stand in the same school: the computer's lessons are on when the phone's clock says so. */
const TIME_ZONE = 'Asia/Shanghai'
process.env['TZ'] = TIME_ZONE

const sizes = {
  phone: { width: 390, height: 844 },
  cheap: { width: 360, height: 640 },
  sideways: { width: 844, height: 390 },
  small: { width: 320, height: 568 },
}

export interface PhoneOptions {
  /** Inside the phone app, or in the phone's browser at the address that the computer shows. */
  as: 'app' | 'browser'
  size?: keyof typeof sizes
  /** How many times slower the processor is. */
  throttle?: number
  /**
   * At school the computer's pages come unencrypted: no named locks, no platform digests, no camera. False
   * gives a phone's browser all of that.
   */
  insecure?: boolean
  /** Whom the app has signed in. */
  state?: AppState
  platform?: PhoneAppOptions['platform']
  /** Lets a phone's browser reach the cloud, as the app always does. The browser then keeps no cache. */
  cloud?: boolean
  /** Another person's phone, with which this one shares computer and cloud. */
  beside?: Pick<Phone, 'computer' | 'cloud'>
}

/** A phone beside a teacher's computer, both new. They are gone when the test ends. */
export interface Phone {
  /** The first tab. */
  readonly page: Page
  readonly computer: Computer
  readonly cloud: Cloud
  /** The app around the pages; a phone that has only a browser throws. */
  readonly app: PhoneApp
  /** Opens a phone page by its file name, any other by its path. */
  open(page: string, tab?: Page): Promise<void>
  /** One more tab over the same storage. */
  newTab(): Promise<Page>
  /** The teacher switches to another app. */
  leave(): Promise<void>
  comeBack(): Promise<void>
  /** The system ends the app without a word to its page. The first tab is a new, empty one afterwards. */
  endApp(): Promise<void>
  /** Saves what the first tab shows as `.cache/shots/<name>.png`. */
  screenshot(name: string): Promise<void>
  /** Errors that pages report fail the test, except those with such a text. */
  expectError(text: RegExp): void
}

export async function openPhone(options: PhoneOptions): Promise<Phone> {
  const { as, size = 'phone', throttle, insecure = true } = options
  const host = as === 'app' ? '192.168.1.50' : insecure ? 'teacher-mac.local' : '127.0.0.1'
  const { computer, cloud } = options.beside ?? (await startSchool(host))
  const app = as === 'app' ? await startApp(options, host, cloud) : undefined

  const context = await (await sharedBrowser()).newContext({
    viewport: sizes[size],
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    locale: 'zh-CN',
    timezoneId: TIME_ZONE,
  })
  onTestFinished(() => context.close())
  // A busy machine needs the half minute that is usual for itself.
  context.setDefaultTimeout(60_000)
  if (app) await serveFromApp(context, app)
  if (app || options.cloud) await leadToCloud(context, cloud)
  onTestFinished(() => context.unrouteAll({ behavior: 'ignoreErrors' }))
  // Comes last because it has to look first: what the end of the test breaks off is no error of a page.
  const expectedErrors = failOnErrors(context)

  const newTab = async (): Promise<Page> => {
    const tab = await context.newPage()
    if (throttle) {
      const session = await context.newCDPSession(tab)
      await session.send('Emulation.setCPUThrottlingRate', { rate: throttle })
    }
    return tab
  }
  const away = async (hidden: boolean): Promise<void> => {
    app?.happen({ kind: hidden ? 'leave' : 'return' })
    const tellPage = hidden ? leavePage : returnToPage
    await Promise.all(
      context.pages().map(async (tab) => {
        if (!app) await tab.evaluate(tellPage)
        await tab.waitForFunction((expected) => document.hidden === expected, hidden)
      }),
    )
  }

  let page = await newTab()
  return {
    get page() {
      return page
    },
    computer,
    cloud,
    get app() {
      if (!app) throw new Error('this phone has only a browser')
      return app
    },
    async open(name, tab = page) {
      const address = new URL(name, app ? `${APP_ORIGIN}/pe/m/` : computer.pairingAddress)
      if (!app) address.searchParams.set('t', computer.token)
      await tab.goto(address.href)
    },
    newTab,
    leave: () => away(true),
    comeBack: () => away(false),
    async endApp() {
      const ended = page
      const session = await context.newCDPSession(ended)
      await session.send('Emulation.setScriptExecutionDisabled', { value: true })
      page = await newTab()
      await ended.close()
    },
    async screenshot(name) {
      await page.screenshot({ path: `.cache/shots/${name}.png` })
    },
    expectError(text) {
      expectedErrors.push(text)
    },
  }
}

async function startSchool(host: string): Promise<Pick<Phone, 'computer' | 'cloud'>> {
  const computer = await startComputer({ site: SITE, host })
  onTestFinished(() => computer.close())
  const cloud = await startCloud({ knownAs: CLOUD_API })
  onTestFinished(() => cloud.close())
  return { computer, cloud }
}

async function startApp(options: PhoneOptions, computerHost: string, cloud: Cloud): Promise<PhoneApp> {
  const { state = 'teacher', platform = 'android' } = options
  const network = { addresses: ['192.168.1.23'], hosts: { [computerHost]: '127.0.0.1' } }
  const app = await startPhoneApp({ site: SITE, cloud, state, platform, network })
  onTestFinished(() => app.close())
  return app
}

async function serveFromApp(context: BrowserContext, app: PhoneApp): Promise<void> {
  await context.route(`${APP_ORIGIN}/**`, async (route) => {
    const { pathname, search } = new URL(route.request().url())
    // The app knows its own time-outs.
    const response = await route.fetch({ url: app.open(pathname + search), timeout: 0 })
    await route.fulfill({ response })
  })
}

/** The site was built with the cloud's public address; each phone has a cloud of its own behind it. */
export async function leadToCloud(context: BrowserContext, cloud: Cloud): Promise<void> {
  await context.route(`${CLOUD_API}/**`, async (route) => {
    const { pathname, search } = new URL(route.request().url())
    const response = await route
      .fetch({ url: cloud.origin + pathname + search, timeout: 0 })
      .catch(() => undefined)
    await (response ? route.fulfill({ response }) : route.abort('connectionreset'))
  })
}

/** Gives the list of the texts that are let pass. */
export function failOnErrors(context: BrowserContext): RegExp[] {
  // That is how the cloud says that a coach has saved no preset yet.
  const expected = [/status of 404.*\/api\/sync\/work\//]
  const errors: string[] = []
  context.on('weberror', (event) => errors.push(String(event.error().stack)))
  context.on('console', (message) => {
    const { url } = message.location()
    if (message.type() === 'error' && !url.endsWith('/favicon.ico')) errors.push(`${message.text()} (${url})`)
  })
  onTestFinished(() => {
    expect(errors.filter((error) => !expected.some((text) => text.test(error)))).toEqual([])
  })
  return expected
}
