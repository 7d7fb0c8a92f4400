/*
 * Moves a phone to another school while requests of the old one are still open, and checks that
 * their late replies leave no trace. The first test holds back what a page reads, the second what
 * it sends. Both run in the same order: hold, change school, wait until the new school's page
 * stands, let the replies go, and only then look at the text.
 */
import type { Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { CLOUD_API } from '../../src/kit/cloud-api.ts'
import { athletes, teams } from '../../stand-ins/cloud/training/tables.ts'
import { defaultOwner, otherSchool } from '../../stand-ins/owners.ts'
import { openTraining, shownPage, type TrainingPhone, trainingPhone, vaultOpen } from '../support/training.ts'

const ROUTES = [
  '/pages/attendance/index',
  '/pages/scores/index',
  '/pages/analysis/index',
  '/packages/attendanceEdit/index',
  '/packages/scoreAnalysis/index',
  '/packages/athleteScores/index?id=athlete-1',
  '/packages/grouping/index',
  '/packages/stopwatch/index',
  '/packages/plans/index',
  '/packages/matches/index',
  '/packages/report/index',
]

/** The cloud answers every read at once, but the page gets those answers only when they are let go. */
async function delayReads({ page, cloud }: TrainingPhone) {
  const replies: (() => Promise<void>)[] = []
  let holding = true
  await page.route(`${CLOUD_API}/api/**`, async (call) => {
    const request = call.request()
    // Writes pass through, as do reads that come after holdNoMore.
    if (!holding || request.method() !== 'GET') return call.fallback()
    // Fetched at once with the page's own headers, so the answer is still the old school's,
    // however late it is handed over.
    const reply = await fetch(request.url().replace(CLOUD_API, cloud.origin), { headers: request.headers() })
    const body = await reply.text()
    const headers = { 'access-control-allow-origin': '*', 'content-type': 'application/json' }
    replies.push(async () => {
      await call.fulfill({ status: reply.status, body, headers })
      // Waits until the page has the whole body, so that letGo ends only when the late replies
      // have arrived.
      await (await request.response())?.finished()
    })
  })
  return {
    count: () => replies.length,
    holdNoMore() {
      holding = false
    },
    // Call it once: the list is not emptied, and a request can be answered only one time.
    letGo: () => Promise.all(replies.map((give) => give())),
  }
}

test.each(ROUTES)('%s shows nothing of a school that was left while it loaded', async (route) => {
  const phone = await openTraining('/pages/training/index', { team: '田径队' })
  const { page, cloud, app } = phone
  phone.expectError(/401|404/)
  const oldNames = cloud.withWorld(({ db }) =>
    [...db(athletes).all(), ...db(teams).all()]
      .filter(({ schoolId }) => schoolId === defaultOwner.workspaceId)
      .map(({ name }) => name),
  )
  // With an empty list of names the last check would pass without testing anything.
  expect(oldNames).toContain('王浩宇')
  const reads = await delayReads(phone)
  await phone.goTo(route)
  // At least one read must be under way, or there would be nothing to come late.
  await expect.poll(reads.count, { timeout: 5000 }).toBeGreaterThan(0)
  // From here on the new school's reads must get through; those already held stay held.
  reads.holdNoMore()

  // The page learns of the other school when its session ends and it links again.
  app.set('otherSchool')
  cloud.control.expireSessions('pages')
  await phone.goTo('/packages/teamManager/index')
  await page.waitForFunction(
    (id) => localStorage.getItem('currentSchoolId')?.includes(id),
    otherSchool.workspaceId,
  )
  await vaultOpen(page)
  await shownPage(page).getByText('还没有队伍').waitFor()
  // The replies arrive while another page is shown. The route is then opened again, which would
  // bring up anything that was kept from them.
  await reads.letGo()
  await phone.goTo(route)

  // Takes in hidden text as well, so a name on a covered page also counts.
  const text = (await page.locator('body').textContent()) ?? ''
  expect(oldNames.filter((name) => text.includes(name))).toEqual([])
})

/**
 * One request that a page sends: the taps lead to it in order, and the last one sends it. A code,
 * if there is one, is typed just before that last tap.
 */
interface FamilyWrite {
  path: string
  state?: 'parent'
  /** Comes last on the page, and moves what is tapped. */
  last?: RegExp
  taps: string[]
  code?: string
}

const FAMILY_WRITES: Record<string, FamilyWrite> = {
  '/packages/parent/index': {
    path: '**/parent/bind*',
    state: 'parent',
    last: /^班级能量罐/,
    taps: ['绑定其他孩子', '绑定'],
    code: 'ABCDEF',
  },
  '/packages/parent/leaves/index': { path: '**/parent/leave*', state: 'parent', taps: ['提交申请'] },
  '/packages/notifications/index': { path: '**/device', state: 'parent', taps: ['开启本机通知', '同意开启'] },
  '/packages/phoneLink/index': { path: '**/code', taps: ['获取验证码'] },
}

test.each(Object.entries(FAMILY_WRITES))(
  '%s says nothing of a reply that comes after the phone has gone to another school',
  async (route, { path, state, last, taps, code }) => {
    const phone = await trainingPhone(state ? { state } : {})
    const { page, app } = phone
    phone.expectError(/401|403/)
    const held: Route[] = []
    // The POST is kept without an answer; other requests to the same path go on as usual.
    await page.route(path, (call) => (call.request().method() === 'POST' ? held.push(call) : call.fallback()))
    // The wait starts along with the launch, so that an early response isn't missed.
    await Promise.all([
      page.waitForResponse(state ? /api\/parent\/(children|notifications)/ : /api\/auth/),
      phone.launch(route),
    ])
    if (last) await page.getByText(last).waitFor()
    for (const name of taps) {
      if (code && name === taps.at(-1)) await page.getByLabel('邀请码').fill(code)
      await page.getByRole('button', { name, exact: true }).last().tap()
    }
    await expect.poll(() => held.length, { timeout: 5000 }).toBe(1)

    // An open sheet would take the move to another address for itself.
    await page.keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    app.set('otherSchool')
    // Only the part after # changes, so the document is not loaded anew and the code that awaits
    // the held reply lives on.
    await page.evaluate(() =>
      location.assign('#/packages/appLink/index?returnTo=/packages/teamManager/index'),
    )
    await shownPage(page).getByText('还没有队伍').waitFor()
    // The reply reports success with a text found nowhere else, so the page would give itself away
    // by showing it.
    const json = { success: true, message: '迟来的回答' }
    await held[0]?.fulfill({ json, headers: { 'access-control-allow-origin': '*' } })
    await (await held[0]?.request().response())?.finished()
    await vaultOpen(page)
    expect(await page.locator('body').textContent()).not.toMatch(
      /迟来的回答|通知服务已登记|验证码未发送成功|王浩宇/,
    )
  },
)
