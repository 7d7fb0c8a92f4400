/*
 * Compares what one page can reach inside the app and in the phone's browser. In the app it asks
 * for the account over a message bridge, then has the native HTTP plugin query the computer, and
 * both answers must name the same account and workspace. The browser test is the counterpart: the
 * same page must find neither bridge nor secure-context features.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { AppShell, PushBridge } from '../../src/kit/env/app-shell.ts'
import { openPhone } from '../support/phone.ts'

declare const peShell: AppShell
declare const peAccount: PushBridge

/**
 * Browsers offer both only in a secure context, so the pair tells whether the page runs in one.
 */
const platform = (page: Page) =>
  page.evaluate(() => ({ locks: 'locks' in navigator, digests: crypto.subtle !== undefined }))

test('inside the app a page has its account and reaches the computer through the phone', async () => {
  const phone = await openPhone({ as: 'app' })
  phone.expectError(/missing\.png/)
  await phone.open('kit.html')
  expect(await platform(phone.page)).toEqual({ locks: true, digests: true })

  const account = await phone.page.evaluate(
    () =>
      new Promise((resolve) => {
        // The handler is set before the message goes out, so the reply cannot be missed.
        peAccount.onmessage = ({ data }) => resolve(JSON.parse(String(data)).snapshot.account)
        peAccount.postMessage(JSON.stringify({ id: 1, method: 'status' }))
      }),
  )
  expect(account).toMatchObject({ accountId: 'a1', workspaceId: 's1', role: 'teacher' })

  const answer = await phone.page.evaluate(
    ({ origin, token }) =>
      peShell.plugins.PeHttp?.request({
        url: `${origin}/__pe/hub/trusted-owner`,
        method: 'GET',
        headers: { 'X-PE-Hub-Token': token },
        responseType: 'json',
        connectTimeout: 1000,
        readTimeout: 1000,
        disableRedirects: true,
      }),
    { origin: phone.computer.origin, token: phone.computer.token },
  )
  expect(answer).toMatchObject({
    status: 200,
    data: { ok: true, owner: { accountId: 'a1', workspaceId: 's1' } },
  })
  // Having asked for the account and used the token, the page must have left nothing in web
  // storage.
  expect(await phone.page.evaluate(() => localStorage.length + sessionStorage.length)).toBe(0)
})

test("in the phone's browser the same page has neither the app nor locks and digests", async () => {
  const phone = await openPhone({ as: 'browser' })
  phone.expectError(/missing\.png/)
  await phone.open('kit.html')
  expect(await platform(phone.page)).toEqual({ locks: false, digests: false })
  expect(await phone.page.evaluate(() => 'peShell' in globalThis || 'peAccount' in globalThis)).toBe(false)
})
