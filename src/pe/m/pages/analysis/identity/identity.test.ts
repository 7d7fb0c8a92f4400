/*
 * Checks what ends a lease, and how saved reports and the computer reader behave when the identity
 * under them changes or ends. Each test gets its own app, phone and tab from `openPage`, and moves
 * time through the phone's clock.
 */
import { expect, test, vi } from 'vitest'
import { signedIn, testApp, testPhone } from '../../../../../kit/env/test-env.ts'
import { createComputerReader } from '../computer/computer.ts'
import { createSavedReports } from '../saved/saved-reports.ts'
import { createIdentity } from './identity.ts'

function openPage() {
  const app = testApp()
  const phone = testPhone({ app })
  const tab = phone.openTab()
  return { app, phone, tab, identity: createIdentity(tab.env), until: phone.clock.until }
}

type Page = ReturnType<typeof openPage>

// Each row names an event and brings it about; what its function returns is not looked at.
test.each<[string, (page: Page) => unknown]>([
  ['a hidden page', ({ tab }) => [tab.hide(), tab.show()]],
  ['the word of the app', ({ tab }) => tab.push({ event: 'analysisScopeInvalidated' })],
  ['an unreadable message', ({ tab }) => tab.env.bridge('peAccount')?.onmessage?.({ data: '{' })],
  [
    'another teacher',
    ({ app, tab }) => [Object.assign(app, { snapshot: signedIn('a2', 's1') }), tab.focus()],
  ],
  ['a silent app', ({ app, tab }) => [Object.assign(app.methods, { analysisScope() {} }), tab.focus()]],
])('a lease outlives a refresh, but not %s', async (_, happen) => {
  const page = openPage()
  // The action hands its lease out, so that it can be checked long after `run` is over.
  const lease = await page.until(page.identity.run((given) => given))
  await page.until(page.identity.refresh())
  expect(lease.check()).toBe(true)
  happen(page)
  // As long as the default `timeoutMs` of `createIdentity`, so the question that the focus put to
  // the silent app has run out by now.
  await page.phone.clock.advance(5000)
  expect(lease.check).toThrow('教师身份已失效')
})

test('reports are their teacher’s alone, and a damaged one fails the list and stays', async () => {
  const { app, phone, tab, identity, until } = openPage()
  const download = vi.fn()
  const reports = createSavedReports({
    env: tab.env,
    identity,
    files: { download, picture: async () => null },
  })
  const first = await until(
    reports.saveReport('team', '一', { 班级: 0, 批次: '' }, '正文', { sourceEvidence: { demo: true } }),
  )
  const second = await until(reports.saveReport('final', '二'))
  expect(await until(reports.listReports())).toEqual([second, first])
  expect(await until(reports.exportText(first))).toMatchObject({ ok: true, saved: false })
  // The zero is written and the empty 批次 is not: the body follows directly after the one 范围 line.
  expect(await download.mock.calls[0]?.[0].text()).toMatch(
    /演示数据.*\n业务：训练\n.*\n.*\n范围·班级：0\n\n正文/,
  )
  expect(await until(reports.exportPng(first))).toMatchObject({ error: '内容不足以生成图片' })

  const key = [...phone.storage.keys()].find((one) => one.endsWith(first.id)) ?? ''
  // No longer valid JSON. Listing and deleting must both refuse it.
  phone.storage.set(key, '{')
  await expect(until(reports.listReports())).rejects.toThrow('已损坏')
  await expect(until(reports.deleteReport(first.id))).rejects.toThrow('已损坏')

  app.snapshot = signedIn('a2', 's1')
  // The first call finds that the teacher changed while it asked. The second starts from the new
  // teacher, who has no reports.
  await expect(until(reports.listReports())).rejects.toThrow('教师身份已变化')
  expect(await until(reports.listReports())).toEqual([])
})

test('one read runs at a time, and ends with the identity', async () => {
  const { phone, tab, identity, until } = openPage()
  // The call never settles, so the read stays under way until something else ends it.
  const bridge = { call: () => new Promise(() => {}), cancel: vi.fn() }
  const computer = createComputerReader({ bridge, identity, now: phone.clock.now })
  // A refused address leaves nothing under way: the next read can start.
  await expect(computer.read('r', 'http://1.2.3.4:8765/')).rejects.toThrow('TRANSFER_ENDPOINT_INVALID')
  // The expectation is attached now and awaited after the page is hidden, so the rejection never
  // goes unhandled.
  const slow = expect(computer.read('r', '')).rejects.toThrow('读取已取消')
  await expect(computer.devices()).rejects.toThrow('正在读取')
  await phone.clock.settle()
  // The refused `devices()` must not have cancelled the read that was there first.
  expect(bridge.cancel).not.toHaveBeenCalled()
  tab.hide()
  await until(slow)
  expect(bridge.cancel).toHaveBeenCalled()
})
