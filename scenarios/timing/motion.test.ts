/*
 * Mounts the animated scenes in a real page and judges them by what they leave there: the state on
 * the host element, the number of draw calls, the canvases in the document. The counters are
 * patched in before the page's own scripts run, and later steps read them back through
 * `page.evaluate`. One cycle of mount, wait and dispose is tried with WebGL, without it and
 * offline. The stopwatch of the team page shows the same states on a dial that people use.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Motion } from '../../src/pe/m/timing/motion/motion.ts'
import type { MotionOptions } from '../../src/pe/m/timing/motion/shown.ts'
import { openPhone } from '../support/phone.ts'
import { press } from '../support/team-page.ts'

/**
 * Both exist only in the page, so they may be named only inside functions that `page.evaluate`
 * runs there.
 */
declare const PE_MOTION: Motion
declare const counted: { draws: number; frames: number }

const TEAM = 'team.html?mode=local'

/** The team page shows the dial. The others are there for whoever mounts them. */
const SCENES: MotionOptions[] = [
  { kind: 'timer' },
  { kind: 'groups', groups: [{ count: 4 }, { count: 3 }] },
  { kind: 'medal' },
  { kind: 'star' },
  {
    kind: 'court',
    players: [
      { id: 'a', x: 0.5, y: 0.25, team: 1, label: '7' },
      { id: 'b', x: 0.42, y: 0.5, team: 2, label: '安子墨' },
      { id: 'ball', kind: 'ball', x: 0.58, y: 0.3 },
    ],
  },
  { kind: 'drill' },
]

/**
 * `prepare` must be registered before `open`: it then runs ahead of the page's scripts, which
 * could otherwise have taken hold of the unpatched functions. It is sent as source text, so it can
 * use nothing from this module.
 */
async function openPage(address: string, prepare: () => void) {
  const phone = await openPhone({ as: 'browser', size: 'cheap' })
  await phone.page.addInitScript(prepare)
  await phone.open(address)
  return phone
}

function countDrawing() {
  const counted = { draws: 0, frames: 0 }
  // The originals are taken first; looked up later, they would be the replacements, which would
  // call themselves for ever.
  const { drawElements } = WebGL2RenderingContext.prototype
  const askForFrame = requestAnimationFrame
  // An arrow function would lose `this`, the context that is being drawn on. Calls of
  // `drawElements` alone are counted, so a scene drawn by other calls would pass for undrawn.
  WebGL2RenderingContext.prototype.drawElements = function (...call) {
    counted.draws++
    drawElements.apply(this, call)
  }
  window.requestAnimationFrame = (run) => {
    // Counts requests, not frames that ran: a loop at rest asks for none.
    counted.frames++
    return askForFrame(run)
  }
  // The same object that the closures raise goes on `window`, so later reads see the current
  // numbers.
  Object.assign(window, { counted })
}

/** Mounts the scene for a moment: what became of it, and whether anything was drawn. */
const tryScene = (page: Page, options: MotionOptions) =>
  page.evaluate(async (given) => {
    // On a page opened without the counters the bare name would throw; here it gives 0, and
    // `drawn` is simply false.
    const drawn = () => ('counted' in window ? counted.draws : 0)
    const before = drawn()
    const place = document.createElement('div')
    place.style.blockSize = '200px'
    document.body.prepend(place)
    const scene = PE_MOTION.mount(place, given)
    // Awaited for scenes that cannot be shown as well, so `ready` has to settle without rejecting.
    await scene.ready
    // The state is read before `dispose`, which sets it to `disposed`.
    const outcome = { state: place.dataset['motionState'], drawn: drawn() > before }
    scene.dispose()
    place.remove()
    return outcome
  }, options)

async function openStopwatch(page: Page): Promise<void> {
  await press(page, '成绩速记')
  await press(page, '改用秒表计时')
}

/**
 * Returns only when the clock has left 00:00, so a tap that starts nothing fails here.
 */
async function start(page: Page): Promise<void> {
  await page.locator('[data-side="left"]').tap()
  await page.locator('.m-sw-main', { hasNotText: '00:00' }).waitFor()
}

const dialIs = (page: Page, state: string) =>
  page.locator(`.m-sw-motion[data-motion-state="${state}"]`).waitFor()
const draws = (page: Page) => page.evaluate(() => counted.draws)
const framesInAWhile = (page: Page) =>
  page.evaluate(async () => {
    const before = counted.frames
    await new Promise((resolve) => setTimeout(resolve, 300))
    return counted.frames - before
  })

test('the team’s stopwatch keeps one dial, which draws while it runs, rests when paused, and may be lost', async () => {
  const { page } = await openPage(TEAM, countDrawing)
  await openStopwatch(page)
  await dialIs(page, 'ready')
  // A handle stays with this one element, while a locator would also find a canvas put in its
  // place. That is how the check after the pause can tell that the dial was kept.
  const dial = await page.locator('canvas').elementHandle()
  await start(page)
  const before = await draws(page)
  // More than fifty further draws cannot come from a single late repaint.
  await expect.poll(() => draws(page)).toBeGreaterThan(before + 50)
  await page.locator('[data-side="right"]').tap()
  await page.getByText('已暂停，点左半区继续').waitFor()
  // A few frames may still be asked for around the pause, so it is polled until a whole window of
  // 300 ms has none.
  await expect.poll(() => framesInAWhile(page)).toBe(0)
  expect(await dial?.evaluate((canvas) => canvas.isConnected)).toBe(true)

  // Asking a canvas for the kind of context it already has returns that same one, so it is the
  // dial's own context that gets lost.
  await page.evaluate(() =>
    document.querySelector('canvas')?.getContext('webgl2')?.getExtension('WEBGL_lose_context')?.loseContext(),
  )
  await dialIs(page, 'unavailable')
})

test('all six scenes draw, and leave no canvas behind', async () => {
  const { page } = await openPage(TEAM, countDrawing)
  for (const scene of SCENES) {
    expect(await tryScene(page, scene), scene.kind).toEqual({ state: 'ready', drawn: true })
  }

  // Two of three are disposed while they load: drawing in software is slow.
  const outcomes = await page.evaluate(async () => {
    const place = document.body.appendChild(document.createElement('div'))
    place.style.inlineSize = '20px'
    const ready: boolean[] = []
    for (let round = 0; round < 30; round++) {
      const scene = PE_MOTION.mount(place, { kind: 'star' })
      // Rounds 0, 3, 6 and so on up to 27 wait for the scene; the other twenty dispose of it at
      // once. `ready` is read after `dispose` in both cases: it stays true for a scene that had
      // loaded and gives false for one cut short.
      if (round % 3 === 0) await scene.ready
      scene.dispose()
      ready.push(await scene.ready)
    }
    return ready
  })
  expect(outcomes).toEqual(Array.from({ length: 30 }, (_, round) => round % 3 === 0))
  // The thirty rounds share one host, and `tryScene` removed its own, so a single element is left
  // with this state.
  expect(await page.locator('[data-motion-state="disposed"]').count()).toBe(1)
  expect(await page.locator('canvas').count()).toBe(0)
})

/** What the bubbles on the element say, once their pictures are there. */
async function bubblesOn(element: Element): Promise<string[]> {
  const bubbles = [...element.querySelectorAll('.pe-motion-feedback')]
  // `decode` rejects when a picture cannot be loaded, so offline this passes only if the star
  // needs no network by then.
  await Promise.all([...element.querySelectorAll('img')].map((image) => image.decode()))
  return bubbles.map((bubble) => `${bubble.querySelector('img') ? '★' : ''}${bubble.textContent}`)
}

test('points float up from their student for a moment, also out of reach', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page } = phone
  phone.expectError(/ERR_INTERNET_DISCONNECTED/)
  // Installed before the page opens, so that the timers of the page run on this clock.
  await page.clock.install()
  await phone.open('points.html?c=五年级3班&cid=c503')
  const card = page.locator('.m-stu').first()
  await card.waitFor()
  await page.context().setOffline(true)
  // The clock ran on while the page loaded and can only be moved forward, hence the minute ahead.
  // From here time passes only through `runFor`: the bubble is there 50 ms after the tap and gone
  // at 750.
  await page.clock.pauseAt(Date.now() + 60_000)
  await card.tap()
  // They come once the tap itself is drawn.
  await page.clock.runFor(50)
  expect(await card.evaluate(bubblesOn)).toEqual(['★+1'])
  await page.clock.runFor(700)
  expect(await card.evaluate(bubblesOn)).toEqual([])
})

test('out of reach the other bubbles show too, and scenes do not; back in reach they come', async () => {
  const phone = await openPage(TEAM, countDrawing)
  const { page } = phone
  phone.expectError(/ERR_INTERNET_DISCONNECTED/)
  await page.context().setOffline(true)
  const bubbles = await page.evaluate(() => {
    // Neither 0 nor -2 gets a plus sign. With the third argument the text replaces the number, so
    // the 2 appears nowhere.
    for (const delta of [0, -2]) PE_MOTION.feedback(document.body, delta)
    PE_MOTION.feedback(document.body, 2, true)
    return [...document.querySelectorAll('.pe-motion-feedback')].map((bubble) => bubble.innerHTML)
  })
  expect(bubbles).toEqual(['0', '-2', '已撤销'])
  expect(await tryScene(page, { kind: 'star' })).toEqual({ state: 'unavailable', drawn: false })

  await page.context().setOffline(false)
  // Same page, no reload: a failed load must not be remembered, or the scene would stay
  // unavailable.
  expect(await tryScene(page, { kind: 'star' })).toEqual({ state: 'ready', drawn: true })
})

test('without WebGL every scene is unavailable, and the stopwatch works over a flat ring', async () => {
  const { page } = await openPage(TEAM, () => {
    HTMLCanvasElement.prototype.getContext = () => null
  })
  for (const scene of SCENES) expect((await tryScene(page, scene)).state, scene.kind).toBe('unavailable')
  await openStopwatch(page)
  await dialIs(page, 'unavailable')
  expect(await page.locator('canvas').count()).toBe(0)
  // The ring is a pseudo-element, which no locator finds, so its computed width stands for it.
  const ring = await page.locator('.m-sw-motion').evaluate((dial) => getComputedStyle(dial, '::before').width)
  expect(ring).toBe('230px')
  await start(page)
})
