/*
 * Copies the `.m-chip` buttons of a source element into a rail as chips and watches the source to
 * keep them in step. Presses run the other way: a chip clicks its source button, and the outcome
 * comes back through a new look at the source. Between looks only the last chosen values are kept,
 * to tell whether the choice moved.
 */
import { render } from 'preact'
import type { Clock } from '../../../../kit/env/env.ts'
import { ProjectChipButton } from './bar.tsx'
import { fitRail, railAt } from './rail.ts'

interface MirrorOptions {
  /** The attribute by which the page knows its buttons. */
  valueAttr?: string | undefined
  /** Told how many buttons there are after each look. */
  onSync?: ((count: number) => void) | undefined
}

interface MirrorHandle {
  sync(): void
}

/** Shows project buttons that a page keeps hidden as chips of the bar. The page's buttons decide; a chip presses one. */
export function createMirror(clock: Pick<Clock, 'after'>) {
  return (
    source: Element | null | undefined,
    target: Element | null | undefined,
    { valueAttr = 'data-i', onSync }: MirrorOptions = {},
  ): MirrorHandle | null => {
    const found = railAt(target)
    if (!source || !found) return null
    const parts = found
    const buttons = () => [...source.querySelectorAll<HTMLButtonElement>('.m-chip')]
    const valueIn = (button: Element) => button.getAttribute(valueAttr) ?? ''
    let chosen = ''
    let waiting = false

    // Looks the button up anew by its value, as the page may have replaced it since the chip was
    // drawn. Where values repeat, the first button gets the click.
    function press(value: string): void {
      buttons()
        .find((button) => valueIn(button) === value)
        ?.click()
      syncSoon()
    }

    function sync(): void {
      const shown = buttons()
      render(
        shown.map((button) => (
          <ProjectChipButton
            key={valueIn(button)}
            label={button.textContent.trim()}
            on={isOn(button)}
            hidden={button.hasAttribute('hidden')}
            disabled={button.disabled}
            title={button.title || undefined}
            attrs={{ 'data-se-value': valueIn(button) }}
            onPress={() => press(valueIn(button))}
          />
        )),
        parts.rail,
      )
      parts.block.hidden = shown.length === 0
      // Two chosen buttons with the values 1 and 3 give `1,3`; the rail may glide only when this
      // differs from the last look.
      const now = shown.filter(isOn).map(valueIn).join()
      fitRail(parts, now !== chosen)
      chosen = now
      onSync?.(shown.length)
    }

    function syncSoon(): void {
      // A burst of changes ends in one look. The flag drops before `sync`, so changes made from
      // then on can ask for another.
      if (waiting) return
      waiting = true
      clock.after(0, () => {
        waiting = false
        sync()
      })
    }

    new MutationObserver(syncSoon).observe(source, {
      subtree: true,
      childList: true,
      characterData: true,
      attributeFilter: ['class', 'hidden', 'aria-pressed', 'disabled'],
    })
    sync()
    return { sync }
  }
}

function isOn(button: Element): boolean {
  return button.classList.contains('on') || button.getAttribute('aria-pressed') === 'true'
}
