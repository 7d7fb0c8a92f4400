import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { HOME_TABS } from '../src/pe/m/shell/home-tabs.ts'
import { domainTab, isLocalTab } from '../src/training/routes/local-tabs.ts'
import { isParentRoute, PARENT_HOME } from '../src/training/routes/route-classes.ts'
import { FIRST_ROUTE, ROUTES, type RoutePath } from '../src/training/routes/routes.ts'
import { routeQueries } from '../stand-ins/cloud/training/route-queries.ts'
import { openPairedPhone } from './support/pairing.ts'
import { openPhone, type Phone } from './support/phone.ts'
import { type Screen, type Sight, watchScreen } from './support/sight.ts'
import { chooseTeam } from './support/training.ts'

type Walker = Screen & { phone: Phone; page: Page }

const HOME = 'index.html'
const ACCOUNT = 'account.html'
const WELCOME = '/pages/home/index'
const APPROVALS = '/packages/parent/approvals/index'
const ALL_ROUTES = Object.keys(ROUTES) as RoutePath[]

const isTraining = ({ place }: Sight) => place.startsWith('/')

/** Whoever is signed in opens the app, not for the first time. */
async function openApp(state: 'teacher' | 'parent'): Promise<Walker> {
  const phone = await (state === 'teacher' ? openPairedPhone : openPhone)({ as: 'app', size: 'cheap', state })
  const { page } = phone
  const screen = await watchScreen(page)
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.addInitScript(() => location.host && localStorage.setItem('pe-m-onboarded', '1'))
  await phone.open(HOME)
  if (state === 'teacher') await page.getByRole('button', { name: '关闭提醒' }).tap()
  return { ...screen, phone, page }
}

/** Takes the way back that the screen offers. */
async function goBack(walker: Walker, from: Sight, step: string): Promise<Sight> {
  const { page, phone, settled } = walker
  if (from.sheet) {
    phone.app.happen({ kind: 'back' })
    return goBack(walker, await settled(`${step}, and the back key`, ({ sheet }) => !sheet), step)
  }
  const tapBack = () =>
    page.locator('.m-back, .training-header > button').filter({ visible: true }).first().tap()
  await tapBack()
  const sight = await settled(`${step}, and back`, ({ words }) => words !== from.words)
  if (sight.place !== from.place) return sight
  // A page with two views goes to its first one before it is left.
  await tapBack()
  return settled(`${step}, and back again`, ({ place }) => place !== from.place)
}

/**
 * Presses whatever can be pressed where `arrive` leads, each from the same start. Something has to come of it: a
 * page, a sheet or a panel with a way back, a change on the spot, or at least a question to computer or cloud.
 */
async function pressEverything(walker: Walker, arrive: () => Promise<void>): Promise<void> {
  const { page, phone, settled, asked } = walker
  const entries = page.locator('main :is(button:enabled, a[href]):not(.m-back)').filter({ visible: true })
  const unfold = async () => {
    await page.locator('details').evaluateAll((folds) => folds.map((fold) => fold.setAttribute('open', '')))
    return settled('the start')
  }
  await arrive()
  await settled('the start')
  for (let at = 0, start = await unfold(); at < (await entries.count()); at++, start = await unfold()) {
    const step = `${start.panel || start.place}: ${(await entries.nth(at).innerText()).replace(/\s+/g, ' ')}`
    const isStart = (sight: Sight) =>
      sight.place === start.place && sight.panel === start.panel && !sight.sheet
    // The cloud gives five tickets a minute, and forgets those that it has counted.
    phone.cloud.restart()
    const askedBefore = asked()
    await entries.nth(at).tap()
    const sight = await settled(step)

    if (sight.place !== start.place) {
      let back = await goBack(walker, sight, step)
      // The training application leads out by way of its own tabs, and always to the workbench.
      const leadsOut = isTraining(sight) && !isTraining(start)
      if (leadsOut && isTraining(back)) back = await goBack(walker, back, step)
      const { place, panel } = leadsOut ? { place: HOME, panel: 'home' } : start
      expect.soft([back.place, back.panel], step).toEqual([place, panel])
      if (isStart(back)) continue
    } else if (!isStart(sight)) {
      // The family's pages leave the back key to the phone.
      if (isTraining(sight)) await page.keyboard.press('Escape')
      else phone.app.happen({ kind: 'back' })
      const back = await settled(`${step}, and the back key`, isStart)
      const isOwnPanel = !sight.sheet && !HOME_TABS.some(({ panel }) => panel === sight.panel)
      if (isOwnPanel) {
        await pressEverything(walker, async () => {
          await arrive()
          await entries.nth(at).tap()
        })
      } else if (back.words === start.words) continue
    } else {
      expect.soft(sight.words !== start.words || asked() > askedBefore, `${step} does something`).toBe(true)
    }
    await arrive()
    await settled('the start')
  }
}

/** Loads a page anew, also where the history would only move within it. */
async function reopen({ phone, page }: Walker, address: string): Promise<void> {
  await page.goto('about:blank')
  await phone.open(address)
}

// In the app the training tab is the training application, whose routes are walked below.
test.each(HOME_TABS.filter(({ id }) => id !== 'training'))(
  'every entry of $label opens, and leads back',
  async ({ id }) => {
    const walker = await openApp('teacher')
    await pressEverything(walker, () => reopen(walker, `${HOME}?tab=${id}`))
  },
)

test('every link of the connection page opens, and leads back', async () => {
  const walker = await openApp('teacher')
  await pressEverything(walker, async () => {
    await reopen(walker, `${HOME}?tab=me`)
    await walker.page.locator('#me-connection').tap()
    await walker.settled('the connection page', ({ place }) => place === 'connection.html')
  })
})

async function openRoute({ phone, page, settled }: Walker, route: string, landing: string): Promise<Sight> {
  phone.cloud.restart()
  await page.evaluate((hash) => location.assign(hash), `#${route}`)
  return settled(route, ({ place }) => place === landing)
}

/** Where a coach is taken from routes that are not for coaches who have signed in. */
const COACH_LEADS_ON: Partial<Record<RoutePath, string>> = {
  [WELCOME]: '/pages/attendance/index',
  '/packages/parent/index': APPROVALS,
  '/packages/parent/child/index': APPROVALS,
  '/packages/parent/leaves/index': APPROVALS,
  '/packages/appLink/index': FIRST_ROUTE,
  '/packages/passwordLogin/index': ACCOUNT,
  '/packages/notifications/index': ACCOUNT,
}

test('every route of the training application opens for a coach, and leads back', async () => {
  const walker = await openApp('teacher')
  const { page, phone, settled } = walker
  const queries = await routeQueries(phone.cloud)
  const enter = async () => {
    await page.locator('.m-tabs').getByRole('button', { name: '训练' }).tap()
    return settled('the training tab', isTraining)
  }
  await enter()
  await chooseTeam(page, '篮球队')

  for (const route of ALL_ROUTES) {
    const landing = COACH_LEADS_ON[route] ?? route
    const sight = await openRoute(walker, route + (queries[route] ?? ''), landing)
    const back = await goBack(walker, sight, route)
    const leadsOut = isLocalTab(landing) || landing === ACCOUNT
    expect.soft(back.place, route).toBe(leadsOut ? HOME : (domainTab(landing) ?? FIRST_ROUTE))
    const { place } = leadsOut ? await enter() : back
    if (place !== FIRST_ROUTE) await openRoute(walker, FIRST_ROUTE, FIRST_ROUTE)
  }
})

/** From every other route that is not a family's, a parent is taken to their own first page. */
const PARENT_LEADS_ON: Partial<Record<RoutePath, string>> = {
  [WELCOME]: WELCOME,
  [APPROVALS]: PARENT_HOME,
  '/packages/passwordLogin/index': ACCOUNT,
}

test('a parent stays among the family’s pages, whatever is opened', async () => {
  const walker = await openApp('parent')
  const { page, phone, settled } = walker
  const queries = await routeQueries(phone.cloud)
  const atHome = (step: string) => settled(step, ({ place }) => place === PARENT_HOME)
  const comeBy = async (address: string) => {
    phone.cloud.restart()
    await reopen(walker, address)
    await atHome(address)
  }
  await atHome('the start')
  for (const { id } of HOME_TABS) await comeBy(`${HOME}?tab=${id}`)
  await pressEverything(walker, () => comeBy(HOME))

  for (const route of ALL_ROUTES) {
    const landing = PARENT_LEADS_ON[route] ?? (isParentRoute(route) ? route : PARENT_HOME)
    const sight = await openRoute(walker, route + (queries[route] ?? ''), landing)
    if (landing === PARENT_HOME) continue
    // The welcome page is a start of its own.
    if (route === WELCOME) await page.getByRole('button', { name: '我是家长' }).tap()
    else await goBack(walker, sight, route)
    await atHome(`${route}, and back`)
  }

  await phone.open('connection.html')
  await page.getByText('教师账号已退出或学校未确认').waitFor()
  await page.locator('.m-back').tap()
  await atHome('the connection page, and back')
})
