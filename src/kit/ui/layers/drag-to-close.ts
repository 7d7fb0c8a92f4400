/*
 * Turns touches on the title into a pull on the sheet: touchstart begins a drag, touchmove shifts
 * the sheet, and `end` either calls `close` or lets the sheet glide back. The handlers share
 * `drag`, which is undefined while no pull is under way.
 */
import { mayMove } from '../../env/reduced-motion.ts'
import { clamp } from '../../numbers.ts'

interface Drag {
  x: number
  y: number
  /** How far down the sheet was pulled, in pixels. */
  down: number
}

/** Lets a finger pull a sheet down by its title and away. Only the title is held, so lists inside scroll as ever. */
export function dragToClose(title: HTMLElement, sheet: HTMLElement, close: () => void): void {
  let drag: Drag | undefined
  let settling: Animation | undefined

  const end = (mayClose: boolean) => {
    if (!drag) return
    const { down } = drag
    drag = undefined
    sheet.style.transform = ''
    if (mayClose && down >= closingDistance(sheet.offsetHeight)) close()
    else if (down > 0 && mayMove()) {
      settling = sheet.animate([{ transform: `translateY(${down}px)` }, { transform: 'none' }], {
        duration: 155,
        easing: 'cubic-bezier(.2, .75, .3, 1)',
      })
    }
  }

  title.addEventListener(
    'touchstart',
    ({ touches }) => {
      // A glide still running would override the inline transform that the new pull sets.
      settling?.cancel()
      const finger = touches[0]
      if (!finger || touches.length > 1 || sheet.scrollTop > 0) end(false)
      else drag = { x: finger.clientX, y: finger.clientY, down: 0 }
    },
    { passive: true },
  )
  title.addEventListener(
    'touchmove',
    (event) => {
      const finger = event.touches[0]
      if (!drag || !finger) return
      const down = finger.clientY - drag.y
      const aside = Math.abs(finger.clientX - drag.x)
      // A pull given up here stays dead until the next touchstart, as `end` clears `drag`.
      if (event.touches.length > 1 || !event.cancelable || down < 0 || aside > down) return end(false)
      event.preventDefault()
      drag.down = down
      if (mayMove()) sheet.style.transform = `translateY(${down}px)`
    },
    { passive: false },
  )
  title.addEventListener(
    'touchend',
    (event) => {
      // After a pull beyond 6 pixels, this keeps the browser from sending a click as well.
      if (drag && drag.down > 6 && event.cancelable) event.preventDefault()
      end(event.touches.length === 0)
    },
    { passive: false },
  )
  title.addEventListener('touchcancel', () => end(false))
}

/**
 * A sheet 400 pixels high closes from 72; one of 200 needs 54, one of 600 needs 90.
 */
const closingDistance = (height: number) => clamp(height * 0.18, 54, 90)
