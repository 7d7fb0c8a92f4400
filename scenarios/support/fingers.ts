import type { Page } from 'playwright-core'

export interface Point {
  x: number
  y: number
}

/** Fingers on a phone's glass. Each call gives the wall time of the touch, as the glass reports it. */
export interface Fingers {
  down(finger: number, where: Point): Promise<number>
  move(finger: number, where: Point): Promise<number>
  up(finger: number): Promise<number>
}

export async function fingersOn(page: Page): Promise<Fingers> {
  const session = await page.context().newCDPSession(page)
  const touching = new Map<number, Point>()

  async function tell(type: 'touchStart' | 'touchMove' | 'touchEnd'): Promise<number> {
    const now = Date.now()
    const touchPoints = [...touching].map(([id, where]) => ({ id, ...where }))
    await session.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp: now / 1000 })
    return now
  }

  return {
    down(finger, where) {
      touching.set(finger, where)
      return tell('touchStart')
    },
    move(finger, where) {
      touching.set(finger, where)
      return tell('touchMove')
    },
    up(finger) {
      touching.delete(finger)
      return tell(touching.size > 0 ? 'touchMove' : 'touchEnd')
    },
  }
}

/** The middle of what a person sees of it. */
export async function middleOf(page: Page, selector: string): Promise<Point> {
  const box = await page.locator(selector).boundingBox()
  if (!box) throw new Error(`${selector} is not on the screen`)
  return { x: Math.round(box.x + box.width / 2), y: Math.round(box.y + box.height / 2) }
}
