import type { Locator, Page } from 'playwright-core'
import { CLOUD_API } from '../../src/kit/cloud-api.ts'
import type { Owner } from '../../stand-ins/owners.ts'
import { openPhone, type Phone, type PhoneOptions } from './phone.ts'

export interface TrainingOptions extends Omit<PhoneOptions, 'as'> {
  /** The team to work on, such as 田径队 or 篮球队. */
  team?: string
}

/** The phone app with the training application in it. */
export interface TrainingPhone extends Phone {
  /** Loads the application anew at a route, and waits for nothing. */
  launch(route: string, tab?: Page): Promise<void>
  /** Moves to a route without a new launch. */
  goTo(route: string): Promise<void>
  /** The phone keeps its pages, as a real app does, but no request reaches the cloud. */
  cutCloud(cut: boolean): Promise<void>
}

/** A coach, or with `state: 'parent'` a parent, on a route: linked, with the vault open and the team read. */
export async function openTraining(route: string, options: TrainingOptions = {}): Promise<TrainingPhone> {
  const phone = await trainingPhone(options)
  const { page } = phone
  await phone.launch(options.team ? '/pages/training/index' : route)
  if (options.state === 'parent') {
    await page.waitForFunction(() => localStorage.getItem('appLinkedRole') !== null)
  } else await vaultOpen(page)
  if (options.team) {
    await chooseTeam(page, options.team)
    await phone.goTo(route)
  }
  return phone
}

/** The same phone before any launch, for what has to be arranged first. */
export async function trainingPhone(options: TrainingOptions = {}): Promise<TrainingPhone> {
  const phone = await openPhone({ ...options, as: 'app' })
  const context = phone.page.context()
  const everyRequest = `${CLOUD_API}/**`
  const refuse: Parameters<typeof context.route>[1] = (request) => request.abort('internetdisconnected')

  return Object.assign(phone, {
    async launch(route: string, tab = phone.page) {
      if (tab.url().includes('/training/index.html')) await tab.goto('about:blank')
      await phone.open(`/training/index.html#${route}`, tab)
    },
    async goTo(route: string) {
      await phone.page.evaluate((hash) => location.assign(hash), `#${route}`)
      await shownPage(phone.page, route).waitFor()
    },
    async cutCloud(cut: boolean) {
      phone.expectError(/ERR_INTERNET_DISCONNECTED/)
      await (cut ? context.route(everyRequest, refuse) : context.unroute(everyRequest, refuse))
    },
  })
}

/** The page that is seen; covered ones are in the document too, so look for texts within this. */
export function shownPage(page: Page, route?: string): Locator {
  const path = route ? `[data-route="${route.split('?')[0]}"]` : ''
  return page.locator(`.training-page${path}:not([hidden])`)
}

export const vaultOpen = (page: Page): Promise<void> =>
  page.getByText('已保存到本机', { exact: true }).waitFor()

/** From one of the four tabs. */
export async function chooseTeam(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: /^切换队伍/ }).tap()
  const sheet = page.getByRole('dialog', { name: '选择队伍' })
  await sheet.getByRole('button', { name }).tap()
  await sheet.waitFor({ state: 'detached' })
}

/** On the page that links: shows a code, which this account confirms in the app meanwhile. */
export async function linkByCode(phone: Phone, who: Pick<Owner, 'accountId' | 'workspaceId'>): Promise<void> {
  await phone.page.getByRole('button', { name: '生成关联码' }).tap()
  const code = await phone.page.locator('.app-link-code').innerText()
  await phone.leave()
  phone.cloud.control.confirmLink(code, who)
  await phone.comeBack()
}
