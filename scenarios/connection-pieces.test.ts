/*
 * Drives the code scanner and the panel of connected devices on kit-records.html, with a phone and
 * a computer opened together by openPhone. The scanner tests read two places: the status line in
 * the dialog tells what the scanner thinks of a picture, and #said tells what the page got back
 * from it. A refused code may change only the first. The last test walks one computer through
 * request, permission and removal in the panel, so its presses depend on their order.
 */
import type { Page } from 'playwright-core'
import encodeQR from 'qr'
import { expect, test } from 'vitest'
import { openPhone } from './support/phone.ts'

const said = (page: Page) => page.locator('#said').textContent()
const status = (page: Page) => page.getByRole('dialog').getByRole('status')

test('reads the code from a picture where the page has no camera', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page, computer } = phone
  await phone.open('kit-records.html')
  await page.getByRole('button', { name: '扫码连接电脑' }).tap()
  // Polled, because the dialog writes its status some time after the tap; a single read could come
  // too early.
  await expect.poll(() => status(page).textContent()).toMatch(/^当前环境不能调用相机/)

  const choose = (buffer: Buffer) =>
    page.getByLabel('二维码图片').setInputFiles({ name: 'code.gif', mimeType: 'image/gif', buffer })
  const codeOf = (text: string) => Buffer.from(encodeQR(text, 'gif', { scale: 4 }))
  await choose(Buffer.from('no picture'))
  await expect.poll(() => status(page).textContent()).toMatch(/^图片无法识别/)
  // One byte over 10 MiB (10,485,761 bytes), the smallest size that is over that limit.
  await choose(Buffer.alloc(10 * 1024 * 1024 + 1))
  await expect.poll(() => status(page).textContent()).toMatch(/^图片过大/)
  await choose(codeOf('https://example.com/?t=1'))
  await expect.poll(() => status(page).textContent()).toMatch(/^这个二维码不是有效的教学电脑配对码/)
  // Three refused pictures in a row must have handed nothing to the page, so the first text still
  // stands.
  expect(await said(page)).toBe('还没有操作')

  // Surplus query parts and a fragment are added to the address; the result must be the bare
  // pairing address again.
  await choose(codeOf(`${computer.pairingAddress}&more=1#part`))
  await expect.poll(() => said(page)).toBe(computer.pairingAddress)
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('scans with the camera, lets it go when the page is left, and says once that the teacher gave up', async () => {
  const phone = await openPhone({ as: 'browser', insecure: false })
  const { page, computer } = phone
  // An init script runs before the page's own scripts, so it has to be registered before
  // phone.open for the scanner to find this camera.
  await page.addInitScript(() => {
    const view = Object.assign(document.createElement('canvas'), { width: 640, height: 480 })
    const camera = { screen: new Image(), tracks: [] as MediaStreamTrack[] }
    // Repaints every 50 ms, so the captured stream keeps delivering frames. Until an image is
    // loaded, the frame is plain black.
    setInterval(() => {
      const context = view.getContext('2d')
      context?.fillRect(0, 0, 640, 480)
      context?.drawImage(camera.screen, 200, 100, 260, 260)
    }, 50)
    navigator.mediaDevices.getUserMedia = async () => {
      const stream = view.captureStream()
      camera.tracks.push(...stream.getTracks())
      return stream
    }
    Object.assign(globalThis, { camera })
  })
  // A handle and not a value, since an image element and media tracks can't be copied out of the
  // page.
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
        screen.src = picture
      },
      encodeQR(text, 'data-url', { scale: 4 }),
    )
  // A stopped track reports "ended", so zero here means that the camera was released.
  const live = async () =>
    (await camera()).evaluate(({ tracks }) => tracks.filter((track) => track.readyState === 'live').length)

  await phone.open('kit-records.html')
  const scan = page.getByRole('button', { name: '扫码连接电脑' })
  await scan.tap()
  await expect.poll(() => status(page).textContent()).toMatch(/^对准电脑/)
  await phone.leave()
  // Read once without polling: by the time leave() resolves, the tracks must have stopped and the
  // pause must be announced.
  expect([await live(), await status(page).textContent()]).toEqual([0, expect.stringMatching(/^扫码已暂停/)])
  await phone.comeBack()
  await page.keyboard.press('Escape')
  expect(await said(page)).toBe('已退出扫码')

  await scan.tap()
  // A foreign code must not end the scan: the dialog stays open and reads the next code without
  // another tap.
  await pointAt('https://example.com/')
  await expect.poll(() => status(page).textContent()).toMatch(/^这个二维码不是有效的教学电脑配对码/)
  await pointAt(computer.pairingAddress)
  await expect.poll(() => said(page)).toBe(computer.pairingAddress)
  expect(await live()).toBe(0)
})

test('allows a computer, and disables it only at the second press', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page } = phone
  await phone.open('kit-records.html')
  const open = page.getByRole('button', { name: '已连接的设备' })
  // Opened by keyboard so that this button holds the focus beforehand, which the last check needs.
  await open.focus()
  await page.keyboard.press('Enter')
  const panel = page.getByRole('dialog', { name: '电脑连接' })
  const press = (name: string) => panel.getByRole('button', { name }).tap()
  await press('允许这台电脑')
  await panel.getByText('手机已允许，等待电脑完成确认').waitFor()
  // The first refresh still finds the computer unconfirmed; the one after it finds it authorised.
  await press('刷新请求与授权状态')
  await panel.getByText('手机已允许，等待电脑完成确认').waitFor()
  await press('刷新请求与授权状态')
  await panel.getByText('已授权', { exact: true }).waitFor()
  await press('停用这台电脑')
  await press('确认停用')
  await panel.getByText('暂时没有待确认的电脑。请先在电脑软件中发起连接。').waitFor()
  await page.keyboard.press('Escape')
  // Closing the panel must hand the focus back to the button that opened it.
  expect(await open.evaluate((button) => button === document.activeElement)).toBe(true)
})
