/*
 * Checks the frame around the training pages: how a coach gets in and out, how the link to the
 * cloud is made again, and how the vault in IndexedDB holds records. The tests look past the
 * screen in two ways: vaultRecords reads the stored records raw, and links counts the calls that
 * make a link. Where no page offers a step, servicesOf fetches the live services and a function is
 * run on them inside the browser. Such functions are serialised, so they can use just their
 * arguments and what the browser has.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { PageServices } from '../../src/training/page-kit/services.ts'
import {
  chooseTeam,
  openTraining,
  shownPage,
  type TrainingPhone,
  trainingPhone,
  vaultOpen,
} from '../support/training.ts'

const TODAY = '/pages/training/index'
const SCORES = '/pages/scores/index'
const STOPWATCH = '/packages/stopwatch/index'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const homeTab = (page: Page, name: string) => page.locator('.m-tabs').getByRole('button', { name })
const localTab = (page: Page, name: string) =>
  page.locator('.training-local-tabs').getByRole('button', { name })
const links = ({ cloud }: TrainingPhone) =>
  cloud.heard.filter(({ path }) => path.endsWith('/h5-exchange')).length

async function isAtHome(page: Page, tab: string): Promise<void> {
  await page.waitForURL(/\/pe\/m\/index\.html/)
  await homeTab(page, tab).and(page.locator('[aria-current]')).waitFor()
}

const vaultRecords = (page: Page) =>
  page.evaluate(async () => {
    const result = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => request.addEventListener('success', () => resolve(request.result)))
    const database = await result(indexedDB.open('lanyue-training-data-v1'))
    const records = await result(database.transaction('vaults').objectStore('vaults').getAll())
    database.close()
    return records
  })

const fillDisk = (page: Page, full: boolean) =>
  page.evaluate((full) => {
    const store = IDBObjectStore.prototype as IDBObjectStore & { realPut?: IDBObjectStore['put'] }
    // ??= keeps the browser's own put from the first call; a second call while full would
    // otherwise store the failing one as the real one.
    store.realPut ??= store.put
    store.put = full
      ? function (this: IDBObjectStore, ...what) {
          // put has to return a request, so a get on the same key serves as one. Aborting the
          // transaction then fails that request and undoes the write, much as a full disk would. A
          // reload of the page brings back the real put.
          const request = this.get(what[1] ?? '') as IDBRequest
          this.transaction.abort()
          return request
        }
      : store.realPut
  }, full)

/** What the entry hands to the root view, for doing what no page of the shell does by itself. */
const servicesOf = (page: Page) =>
  page.evaluateHandle(() => {
    type Root = { __k: { __k: [{ props: { value: PageServices } }] } }
    // Gives a handle on the live object and not a copy, so later calls change the running app. The
    // path goes through the rendered tree under #app and breaks if the root is nested differently.
    return (document.getElementById('app') as unknown as Root).__k.__k[0].props.value
  })

function writeDraft({ identity, vault }: PageServices): void {
  const owner = identity.owner()
  vault.trainingStorage.setItem(`pe-training-draft:${owner?.userId}:${owner?.schoolId}:laps`, '[12.5]')
}

/** Gives the key of what has taken the room. */
function fillVault({ identity, vault: { trainingStorage } }: PageServices): string {
  const owner = identity.owner()
  const key = `pe-training-draft:${owner?.userId}:${owner?.schoolId}:big`
  const texts = trainingStorage.keys().map((one) => [one, trainingStorage.getItem(one)])
  // Measures the room in bytes of UTF-8 JSON, with the new key already in at ''. Each x then adds
  // one byte: if 1000 bytes are taken, 4194304 - 1000 = 4193304 of them bring the total to exactly
  // 4194304.
  const taken = new TextEncoder().encode(JSON.stringify(Object.fromEntries([...texts, [key, '']]))).length
  trainingStorage.setItem(key, 'x'.repeat(4 * 1024 * 1024 - taken))
  return key
}

test('one tap leads in, the bottom bar and the back key lead out, and team and tab are kept', async () => {
  const phone = await trainingPhone()
  const { page, app } = phone
  await page.addInitScript(() => localStorage.setItem('pe-m-onboarded', '1'))
  await phone.open('index.html')
  await homeTab(page, '训练').tap()
  await vaultOpen(page)
  await page.getByRole('heading', { name: '今日训练' }).waitFor()
  await chooseTeam(page, '田径队')
  await localTab(page, '队伍').tap()
  await page.getByRole('heading', { name: '队伍管理' }).waitFor()
  await homeTab(page, '课堂').tap()
  await isAtHome(page, '课堂')

  await homeTab(page, '训练').tap()
  await shownPage(page, '/pages/teams/index').waitFor()
  await button(page, '切换队伍，当前田径队').getByText('24 名队员').waitFor()
  expect(await page.evaluate(() => JSON.stringify([localStorage, sessionStorage]))).not.toMatch(/token|eyJ/i)
  // Exactly one record, and nothing in it but the prefix and hex digits: no readable name or score
  // lies in the database.
  expect(await vaultRecords(page)).toEqual([expect.stringMatching(/^LYT1:[0-9a-f]+$/)])

  await phone.goTo('/packages/plans/index')
  await homeTab(page, '课堂').tap()
  await isAtHome(page, '课堂')

  await homeTab(page, '训练').tap()
  await button(page, '切换队伍，当前田径队').waitFor()
  await phone.goTo('/packages/scoreHistory/index')
  await button(page, '‹ 返回成长').waitFor()
  // Back goes up inside training first, from history to analysis, and leaves for home from there.
  // The wait in between keeps the second press from coming while the first is still under way.
  app.happen({ kind: 'back' })
  await shownPage(page, '/pages/analysis/index').waitFor()
  app.happen({ kind: 'back' })
  await isAtHome(page, '工作台')
})

test('without the cloud the stopwatch opens, and the link comes back by itself', async () => {
  const phone = await trainingPhone({ state: 'offline' })
  const { page, app, cloud } = phone
  // The page's clock has to be in place before the app sets its timers, or fastForward could not
  // fire them.
  await page.clock.install()
  await phone.launch('/pages/scores/index')
  await shownPage(page, STOPWATCH).waitFor()
  await page.getByText('当前是本机计时模式').waitFor()
  await vaultOpen(page)
  expect(cloud.heard).toEqual([])

  app.set('teacher')
  await page.clock.fastForward(30_000)
  await shownPage(page, '/pages/scores/index').waitFor()
  await button(page, /^切换队伍/).waitFor()
  expect(await page.locator('.training-link-banner').count()).toBe(0)
})

test('a session that ends under three calls and a save is linked again once, on the same route', async () => {
  const phone = await openTraining('/pages/teams/index', { team: '篮球队' })
  const { page, cloud } = phone
  phone.expectError(/status of 401/)
  const before = links(phone)
  const services = await servicesOf(page)
  cloud.control.expireSessions('pages')
  // void lets evaluate return at once instead of waiting for the three calls, which run into the
  // ended session while the view is being written.
  await services.evaluate(({ store, navigation }) => {
    void Promise.all([store.fetchTeams(), store.fetchAthletes(true), store.fetchSchedule()])
    navigation.writeTrainingView('/pages/scores/index', 1)
  })

  await expect.poll(() => links(phone), { timeout: 15_000 }).toBe(before + 1)
  await vaultOpen(page)
  await button(page, '切换队伍，当前篮球队')
    .getByText(/\d+ 名队员/)
    .waitFor()
  await shownPage(page, '/pages/teams/index').waitFor()
  // Counted again after the page has settled: the poll stops at the first new link and would miss
  // a second.
  expect(links(phone)).toBe(before + 1)
})

test('a grant revoked while saving fails holds the screen until the records are saved', async () => {
  const phone = await openTraining(STOPWATCH, { state: 'offline' })
  const { page, app } = phone
  // The disk is full before the draft is written, so the record exists in the page's memory alone
  // when the grant goes. A reload here would lose it.
  await fillDisk(page, true)
  await (await servicesOf(page)).evaluate(writeDraft)
  await page.getByText('本页记录仍保留').waitFor()
  await phone.leave()
  app.set('signedOut')
  await phone.comeBack()

  const rescue = page.getByRole('dialog', { name: '授权已失效，已停止计次' })
  await rescue.getByRole('button', { name: '重试保存' }).tap()
  await rescue.getByText('本机保存失败').waitFor()
  expect(await vaultRecords(page)).toEqual([])
  await fillDisk(page, false)
  await rescue.getByRole('button', { name: '重试保存' }).tap()
  await rescue.waitFor({ state: 'detached' })
  expect(await vaultRecords(page)).toHaveLength(1)
})

test('at a start, the way to create a team is not offered to a coach who has one', async () => {
  const phone = await openTraining(TODAY, { team: '田径队' })
  const { page, cloud } = phone
  await vaultOpen(page)
  // Listens from before the first render, so a text that stands for a moment is caught too. The
  // Set keeps each wording once, and '' means no strip. The delayed replies stretch the time in
  // between. A list with one entry proves that the strip said nothing but the reading notice.
  await page.addInitScript(() => {
    const heard = new Set<string>()
    const listen = () => heard.add(document.querySelector('.training-page .m-strip')?.textContent ?? '')
    new MutationObserver(listen).observe(document, { childList: true, subtree: true, characterData: true })
    Object.assign(globalThis, { heard })
  })
  cloud.control.delayReplies(150)
  await phone.launch(SCORES)
  await button(page, '切换队伍，当前田径队').getByText('24 名队员').waitFor()
  await shownPage(page, SCORES).getByText('待确认提交').waitFor()
  const heard = await page.evaluate(() => [...(globalThis as unknown as { heard: Set<string> }).heard])
  expect(heard.filter(Boolean)).toEqual(['正在读取本队名单…'])
})

test('with a full vault the coach can make room, and no way on loses the typed score', async () => {
  const phone = await openTraining(SCORES, { team: '田径队' })
  const { page } = phone
  const services = await servicesOf(page)
  const filled = await services.evaluate(fillVault)
  const score = shownPage(page, SCORES).getByPlaceholder('00.00').first()
  await score.fill('12.34')
  await page.getByText('草稿尚未保存，原输入保留，请重试').first().waitFor()
  await button(page, '待确认提交').tap()
  await shownPage(page, '/packages/pendingRecords/index').waitFor()
  await homeTab(page, '课堂').tap()
  await page.getByText('记录尚未保存，退出未完成，请重试').waitFor()
  // With the score unsaved this button goes back to the score page; once there is room, the same
  // button leads to analysis.
  await button(page, '‹ 返回成长').tap()
  await shownPage(page, SCORES).waitFor()
  expect(await score.inputValue()).toBe('12.34')

  await button(page, '待确认提交').tap()
  await services.evaluate(({ vault }, key) => vault.trainingStorage.removeItem(key), filled)
  await button(page, '‹ 返回成长').tap()
  await shownPage(page, '/pages/analysis/index').waitFor()
  // The relaunch throws away what the page held, so 12.34 has to come from the vault.
  await phone.launch(SCORES)
  await expect.poll(() => score.inputValue()).toBe('12.34')
})

test('a parent at the coach’s address reaches the family’s page after one link', async () => {
  const phone = await openTraining(TODAY, { state: 'parent' })
  await shownPage(phone.page, '/packages/parent/index').waitFor()
  expect(links(phone)).toBe(1)
  expect(await phone.page.locator('.training-header, .m-tabs').count()).toBe(0)
})

test('a second tab is told and overwrites nothing; another teacher finds nothing of the first', async () => {
  const phone = await openTraining(TODAY)
  const { page, app } = phone
  const second = await phone.newTab()
  await phone.launch(TODAY, second)
  // The second tab has opened the vault before the first one writes, so its own write is based on
  // an old state and must be refused.
  await vaultOpen(second)
  await page.bringToFront()
  await chooseTeam(page, '田径队')
  await vaultOpen(page)
  const stored = await vaultRecords(page)

  await second.bringToFront()
  await chooseTeam(second, '篮球队')
  await second.getByText('其他页面已修改本机记录').waitFor()
  await homeTab(second, '课堂').tap()
  await second.getByText('记录尚未保存，退出未完成，请重试').waitFor()
  expect(await second.evaluate(() => sessionStorage.getItem('pe-m-training-return-tab'))).toBeNull()
  expect(await vaultRecords(page)).toEqual(stored)
  await second.close()

  app.set('otherTeacher')
  await phone.launch(TODAY)
  await button(page, '切换队伍，当前选择队伍').waitFor()
})

test('a record with one changed digit gives the error dialog and stays stored', async () => {
  const phone = await openTraining(TODAY, { team: '田径队' })
  const { page } = phone
  await vaultOpen(page)
  // Leaves the training pages but stays on their origin, so IndexedDB is in reach while this page
  // shows no training screen that could write its own state.
  await phone.open('account.html')
  await page.evaluate(async () => {
    const result = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => request.addEventListener('success', () => resolve(request.result)))
    const database = await result(indexedDB.open('lanyue-training-data-v1'))
    const found = await result(database.transaction('vaults', 'readwrite').objectStore('vaults').openCursor())
    const record = String(found?.value)
    // A final 0 becomes 1 and any other digit 0, so the record keeps its length and form and
    // differs in exactly one digit.
    if (found) await result(found.update(record.slice(0, -1) + (record.endsWith('0') ? '1' : '0')))
    database.close()
  })
  const damaged = await vaultRecords(page)

  await phone.launch(TODAY)
  const dialog = page.getByRole('dialog', { name: '准备本机训练记录' })
  await dialog.getByText('本机加密记录无法读取，原资料已保留').waitFor()
  await dialog.getByRole('button', { name: '重新读取' }).waitFor()
  expect(await vaultRecords(page)).toEqual(damaged)
})
