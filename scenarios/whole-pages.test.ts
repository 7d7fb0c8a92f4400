/*
 * Opens the built pages in a browser and checks which scripts they ask for, and what happens when
 * one of those cannot be fetched. The list of pages is read from the build folder, so a new page
 * is covered without a change here. Scripts that are requested and scripts that are merely named
 * in the page's code are judged by the same rule.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import encodeQR from 'qr'
import { expect, inject, test } from 'vitest'
import { pageAddress } from '../src/pe/m/shell/navigation/pages.ts'
import { openPhone } from './support/phone.ts'

const FOLDER = join(inject('site'), 'pe/m')
/** Spreadsheets, Word, QR decoding, 3-D, the signature check and the quiz; the build names such scripts after them. */
const ON_DEMAND = /^(xlsx|mammoth|qr|three|curves|question-bank)-[\w-]{8}\.js$/

const pages = readdirSync(FOLDER).filter((file) => file.endsWith('.html') && file !== 'kit.html')

const read = (file: string) => readFileSync(join(FOLDER, file), 'utf8')
/**
 * Returns the first group of every match, so each pattern passed in needs one capturing group.
 */
const found = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map(([, name = '']) => name)
const scriptsOf = (page: string) => found(read(page), /<script[^>]* src="([^"]+)"/g)

test.each(pages)(
  'once it is drawn, %s has its way back and asks for no script but heavy libraries',
  async (name) => {
    const phone = await openPhone({ as: 'browser' })
    const { page } = phone
    const asked: string[] = []
    page.on('request', (request) => {
      if (request.resourceType() === 'script') asked.push(basename(new URL(request.url()).pathname))
    })
    // The clock is replaced before the page loads, so that its timers can be run forward by 20
    // seconds below without waiting for them.
    await page.clock.install()
    await phone.open(`${name}?c=五年级3班&cid=c503`)
    await page.locator('button, a').filter({ visible: true }).first().waitFor()
    await page.clock.runFor(20_000)
    // A page without an address in the app's navigation gets `undefined` here, and must then not
    // have the navigation object either.
    const keepsHistory = pageAddress(page.url(), new URL(page.url())) !== undefined
    expect(await page.evaluate(() => 'PE_M_NAV' in globalThis)).toBe(keepsHistory)

    // What no timer has asked for, some tap may: every script that the page's own one can name counts too.
    const reachable = scriptsOf(name).flatMap((script) => found(read(script), /["'`]\.\/([\w.-]+\.js)["'`]/g))
    // A page may lead on to another one.
    const withPages = pages.flatMap(scriptsOf).map((script) => basename(script))
    // Scripts that some page loads by its own tags are left out. Of the rest, a name such as
    // `qr-AbCd_123.js` passes, while a small helper fetched late would fail the test.
    const late = [...asked, ...reachable].filter((script) => !withPages.includes(script))
    expect(late.filter((script) => !ON_DEMAND.test(script))).toEqual([])
  },
)

test.runIf(pages.includes('connection.html'))(
  'a library that could not be fetched is said to be missing, and comes when the network is back',
  async () => {
    const phone = await openPhone({ as: 'browser' })
    const { page, computer } = phone
    phone.expectError(/ERR_INTERNET_DISCONNECTED/)
    const buffer = Buffer.from(encodeQR(computer.pairingAddress, 'gif', { scale: 6 }))
    const choosePicture = () =>
      page.getByLabel('二维码图片').setInputFiles({ name: 'code.gif', mimeType: 'image/gif', buffer })
    await page.goto(`${computer.origin}/m/connection.html`)
    await page.getByRole('button', { name: '扫码连接电脑' }).tap()

    // The connection is cut only after the page has loaded, so the decoding library is the one
    // thing it lacks.
    await page.context().setOffline(true)
    await choosePicture()
    await page.getByText('二维码识别组件未能载入').waitFor()

    await page.context().setOffline(false)
    // The same picture is chosen again without a reload, so the page must try anew to fetch the
    // library after a failure.
    await choosePicture()
    await page.getByText('已识别电脑配对码，请点击连接这台电脑。').waitFor()
  },
)
