/*
 * Drives the motion workshop page in a browser to see that scenes draw, come to rest, fail in a
 * controlled way and clean up. A function passed to `openWorkshop` runs in the page before its own
 * scripts, either to count drawing or to take WebGL away. The tests then follow
 * `data-motion-state` on the page and read the counters through `page.evaluate`, since `PE_MOTION`
 * and `counted` exist as globals of the page and not of this process.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Motion } from '../src/pe/m/timing/motion/motion.ts'
import { openPhone } from './support/phone.ts'

declare const PE_MOTION: Motion
declare const counted: { draws: number; frames: number }

const SCENES = ['表盘', '分组', '奖牌', '星星', '篮球', '动作']

async function openWorkshop(prepare: () => void) {
  const phone = await openPhone({ as: 'browser', size: 'cheap' })
  // The script has to be registered before the page is opened, or the page could take hold of the
  // unwrapped functions first.
  await phone.page.addInitScript(prepare)
  await phone.open('kit-motion.html')
  return phone
}

/**
 * Playwright sends this function to the page as source text, so it can use browser globals and its
 * own variables but nothing else from this module.
 */
function countDrawing() {
  const counted = { draws: 0, frames: 0 }
  const { drawElements } = WebGL2RenderingContext.prototype
  const askForFrame = requestAnimationFrame
  WebGL2RenderingContext.prototype.drawElements = function (...call) {
    counted.draws++
    // The mark lets a test wait for a canvas that has been drawn on, which `ready` alone does not
    // show.
    if (this.canvas instanceof HTMLCanvasElement) this.canvas.dataset['drawn'] = ''
    drawElements.apply(this, call)
  }
  window.requestAnimationFrame = (run) => {
    counted.frames++
    return askForFrame(run)
  }
  // The page gets the same object that the wrappers count on, so later reads see the current
  // numbers.
  Object.assign(window, { counted })
}

const press = (page: Page, name: string) => page.getByText(name, { exact: true }).first().tap()
const reaches = (page: Page, state: string) => page.locator(`[data-motion-state="${state}"]`).waitFor()
const draws = (page: Page) => page.evaluate(() => counted.draws)
/**
 * Counts the frames asked for within 300 ms. Zero means that no animation loop was running in that
 * time.
 */
const framesInAWhile = (page: Page) =>
  page.evaluate(async () => {
    const before = counted.frames
    await new Promise((resolve) => setTimeout(resolve, 300))
    return counted.frames - before
  })

test('all six scenes draw, rest when nothing moves, and leave no canvas behind', async () => {
  const { page } = await openWorkshop(countDrawing)
  for (const name of SCENES) {
    await press(page, name)
    await reaches(page, 'ready')
    await page.locator('canvas[data-drawn]').waitFor()
  }

  await press(page, '表盘')
  await reaches(page, 'ready')
  await press(page, '走时')
  const before = await draws(page)
  await expect.poll(() => draws(page), { timeout: 10_000 }).toBeGreaterThan(before + 50)
  // The second press on the same button stops what the first one started, so the frame count has
  // to fall to zero.
  await press(page, '走时')
  await expect.poll(() => framesInAWhile(page), { timeout: 10_000 }).toBe(0)

  await page.evaluate(() =>
    document.querySelector('canvas')?.getContext('webgl2')?.getExtension('WEBGL_lose_context')?.loseContext(),
  )
  await reaches(page, 'unavailable')

  // Two of three are disposed while they load: drawing in software is slow.
  const outcomes = await page.evaluate(async () => {
    const place = document.body.appendChild(document.createElement('div'))
    place.style.inlineSize = '20px'
    const ready: boolean[] = []
    for (let round = 0; round < 30; round++) {
      const scene = PE_MOTION.mount(place, { kind: 'star' })
      // Rounds 0, 3, 6 and so on wait until the scene is ready before it is disposed; the other
      // rounds dispose of it at once.
      if (round % 3 === 0) await scene.ready
      scene.dispose()
      // `ready` also settles for a scene that was disposed of early, with false, so the loop
      // cannot hang on one.
      ready.push(await scene.ready)
    }
    return ready
  })
  // Of the 30 rounds, the ten divisible by three give true and the other twenty give false.
  expect(outcomes).toEqual(Array.from({ length: 30 }, (_, round) => round % 3 === 0))
  await reaches(page, 'disposed')
  expect(await page.locator('canvas').count()).toBe(0)
})

test('out of reach the bubble shows and scenes do not; back in reach the stopwatch keeps one dial', async () => {
  const phone = await openWorkshop(countDrawing)
  const { page } = phone
  phone.expectError(/ERR_INTERNET_DISCONNECTED/)
  // The page is already open here, so what still works from now on cannot have come over the
  // network.
  await page.context().setOffline(true)
  const bubbles = await page.evaluate(async () => {
    const tile = document.querySelector('li')
    for (const delta of [2, 0, -2]) PE_MOTION.feedback(tile, delta)
    PE_MOTION.feedback(tile, 2, true)
    const shown = [...document.querySelectorAll('.pe-motion-feedback')]
    // `decode` rejects for an image that could not be loaded, so the star has to be there without
    // a connection.
    await Promise.all([...document.images].map((image) => image.decode()))
    return shown.map((bubble) => `${bubble.querySelector('img') ? '★' : ''}${bubble.textContent}`)
  })
  expect(bubbles).toEqual(['★+2', '0', '-2', '已撤销'])
  await page.waitForFunction(() => !document.querySelector('.pe-motion-feedback'))
  await press(page, '星星')
  await reaches(page, 'unavailable')

  await page.context().setOffline(false)
  await press(page, '秒表')
  await reaches(page, 'ready')
  // The handle stays tied to this one element. Were the canvas replaced later, `isConnected` would
  // be false at the end, even with a new dial in its place.
  const dial = await page.locator('canvas').elementHandle()
  await press(page, '开始')
  await page.locator('.m-sw-main', { hasNotText: '00:00' }).waitFor()
  await page.locator('[data-side="right"]').tap()
  await page.getByText('已暂停，点左半区继续').waitFor()
  await expect.poll(() => framesInAWhile(page), { timeout: 10_000 }).toBe(0)
  expect(await dial?.evaluate((canvas) => canvas.isConnected)).toBe(true)
})

test('without WebGL every scene is unavailable, and the stopwatch works over a flat ring', async () => {
  const { page } = await openWorkshop(() => {
    HTMLCanvasElement.prototype.getContext = () => null
  })
  for (const name of [...SCENES, '秒表']) {
    await press(page, name)
    await reaches(page, 'unavailable')
  }
  expect(await page.locator('canvas').count()).toBe(0)
  // A pseudo-element cannot be located by a selector, so its width is read from the computed style
  // of its owner.
  const ring = await page.locator('.m-sw-motion').evaluate((dial) => getComputedStyle(dial, '::before').width)
  expect(ring).toBe('230px')
  await press(page, '开始')
  await page.locator('.m-sw-main', { hasNotText: '00:00' }).waitFor()
})
