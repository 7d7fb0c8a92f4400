/*
 * Tests the scanner on the real connection page, from picture files and from a camera drawn on a
 * canvas. A recognised code ends up in the address field, where scanned reads it; a refused one is
 * answered in the dialog's status line. Both tests start through openConnection, without a code,
 * so an address in the field can only have come from the scanner.
 */
import type { Page } from 'playwright-core'
import encodeQR from 'qr'
import { expect, test } from 'vitest'
import { openPhone, type Phone } from '../support/phone.ts'

/**
 * Waits for the words and does not read the line once, so a status that passes on the way is no
 * failure.
 */
const says = (page: Page, words: RegExp) =>
  page.getByRole('dialog').getByRole('status').filter({ hasText: words }).waitFor()

async function scanned(page: Page): Promise<string> {
  // The message has to come first: read earlier, the field could still be empty.
  await page.getByText('已识别电脑配对码，请点击连接这台电脑。').waitFor()
  return page.getByLabel('粘贴电脑地址').inputValue()
}

/** Without the pairing code, as a phone that has none yet. */
async function openConnection({ page, computer, expectError }: Phone): Promise<void> {
  // Without a code the computer answers the request for its configuration with 401. That error is
  // announced before the visit, as it belongs to this start.
  expectError(/status of 401.*hub\/config/)
  await page.goto(`${computer.origin}/m/connection.html`)
}

test('reads the code from a picture where the page has no camera', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page, computer } = phone
  await openConnection(phone)
  await page.getByRole('button', { name: '扫码连接电脑' }).tap()
  await says(page, /^当前环境不能调用相机/)

  const choose = (buffer: Buffer) =>
    page.getByLabel('二维码图片').setInputFiles({ name: 'code.gif', mimeType: 'image/gif', buffer })
  const codeOf = (text: string) => Buffer.from(encodeQR(text, 'gif', { scale: 4 }))
  await choose(Buffer.from('no picture'))
  await says(page, /^图片无法识别/)
  // Made in the page: handing it over takes a busy machine half a minute.
  await page.getByLabel('二维码图片').evaluate((field: HTMLInputElement) => {
    // A file field takes no plain array; a DataTransfer is the way for a script to get a FileList.
    const chosen = new DataTransfer()
    // One byte more than 10 MiB, so it falls just outside that limit.
    chosen.items.add(new File([new Uint8Array(10 * 1024 * 1024 + 1)], 'code.gif', { type: 'image/gif' }))
    field.files = chosen.files
    // Setting files from a script fires no event, so the page would not notice the choice without
    // this one.
    field.dispatchEvent(new Event('change', { bubbles: true }))
  })
  await says(page, /^图片过大/)
  await choose(codeOf('https://example.com/?t=1'))
  await says(page, /^这个二维码不是有效的教学电脑配对码/)
  // None of the refused pictures may have been taken for a pairing code.
  expect(await page.getByText('已识别电脑配对码').count()).toBe(0)

  // The additions behind the address must be gone from the field.
  await choose(codeOf(`${computer.pairingAddress}&more=1#part`))
  expect(await scanned(page)).toBe(computer.pairingAddress)
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('scans with the camera, lets it go when the page is left, and says that the teacher gave up', async () => {
  const phone = await openPhone({ as: 'browser', insecure: false })
  const { page, computer } = phone
  await page.addInitScript(() => {
    const view = Object.assign(document.createElement('canvas'), { width: 640, height: 480 })
    const camera = { screen: new Image(), tracks: [] as MediaStreamTrack[] }
    setInterval(() => {
      const context = view.getContext('2d')
      context?.fillRect(0, 0, 640, 480)
      context?.drawImage(camera.screen, 200, 100, 260, 260)
    }, 50)
    // Replaces the browser's camera before the page can ask for it, and keeps each track so that
    // the test can see later whether it was stopped.
    navigator.mediaDevices.getUserMedia = async () => {
      const stream = view.captureStream()
      camera.tracks.push(...stream.getTracks())
      return stream
    }
    Object.assign(globalThis, { camera })
  })
  const camera = () =>
    page.evaluateHandle(
      () =>
        (globalThis as unknown as { camera: { screen: HTMLImageElement; tracks: MediaStreamTrack[] } })
          .camera,
    )
  /** Holds the camera before a screen that shows this code. */
  const pointAt = async (text: string) =>
    (await camera()).evaluate(
      ({ screen }, picture) => {
        // The next repaint, at most about 50 ms after the image has loaded, shows the new code to
        // a scan already running.
        screen.src = picture
      },
      encodeQR(text, 'data-url', { scale: 4 }),
    )
  const live = async () =>
    (await camera()).evaluate(({ tracks }) => tracks.filter((track) => track.readyState === 'live').length)

  await openConnection(phone)
  const scan = page.getByRole('button', { name: '扫码连接电脑' })
  await scan.tap()
  await says(page, /^对准电脑/)
  await phone.leave()
  await says(page, /^扫码已暂停/)
  // Checked once the pause is announced: a paused scan must not keep the camera on.
  expect(await live()).toBe(0)
  await phone.comeBack()
  // Giving up after the pause must close the scan with its own message and leave the connection as
  // it was.
  await page.keyboard.press('Escape')
  await page.getByText('已退出扫码，电脑连接未更改。').waitFor()

  await scan.tap()
  await pointAt('https://example.com/')
  await says(page, /^这个二维码不是有效的教学电脑配对码/)
  // Shown to the same scan that has just refused the other code, which must therefore still be
  // looking.
  await pointAt(computer.pairingAddress)
  expect(await scanned(page)).toBe(computer.pairingAddress)
  // Success has to release the camera too, as leaving the page does.
  expect(await live()).toBe(0)
})
