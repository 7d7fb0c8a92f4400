/*
 * Runs the selection bar inside a scope element with one click listener, one key listener and a
 * watcher on the project rail. Whether the class list is open, which step is current and whether
 * the rail is expanded is kept in the DOM and read back from there; the closure holds only the
 * stops of mounted scopes and of fading notes. A chosen class goes from `pick` past the guard to
 * `switchTo`, which keeps it and then opens its address. Mounting a scope again first undoes its
 * earlier mount, so that no click is handled twice.
 */
import type { Env, Stop } from '../../../../kit/env/env.ts'
import { mayMove } from '../../../../kit/env/reduced-motion.ts'
import { markMore } from '../../../../kit/ui/controls/rail.ts'
import { keepSelectedClass } from '../../shell/selected-class.ts'
import { classUrl, type TokenForLinks } from '../class-scope/links.ts'
import { type ClassEntry, type CurrentClass, findClass, sameClass } from '../class-scope/score-classes.ts'
import { STEPS, type Step, stateOf } from './bar.tsx'
import { expandRail, fitRail, isExpanded, railAt, sayStepsAside } from './rail.ts'

export interface SelectionBarMountOptions {
  entries: readonly ClassEntry[]
  current: CurrentClass
  /** Why the page cannot leave its class now; empty when it can. */
  guard?: ((entry: ClassEntry) => string | null | undefined) | undefined
  /** Opens the address of the new class instead of the bar. */
  navigate?: ((url: string, entry: ClassEntry) => void) | undefined
  /** The address that is rewritten for the new class; the page's own unless given. */
  href?: string | undefined
}

export interface SelectionBarHandle {
  openPicker(force?: boolean): boolean
  setStep(step: string): void
  note(message: string): void
}

export interface SelectionBars {
  /** Brings the bar and the blocked states inside the element to life. A page that redraws mounts again. */
  mount(scope: HTMLElement, options: SelectionBarMountOptions): SelectionBarHandle
  setStep(scope: Element, step: string): void
  /** Says something in the bar's note line, for a while. */
  note(scope: Element, message: string): void
  /** Opens, closes or turns over the class list, and tells whether it is open now. */
  openPicker(scope: Element, force?: boolean): boolean
}

const NOTE_MS = 4200
const CONTROLS = 'input, button, select, textarea, a'

export function createBars(
  env: Pick<Env, 'page' | 'session' | 'clock'>,
  tokenFor: TokenForLinks,
): SelectionBars {
  const mounted = new WeakMap<Element, Stop>()
  const fading = new WeakMap<Element, Stop>()

  function note(scope: Element, message: string): void {
    const line = scope.querySelector('.se-note')
    if (!line) return
    // Calls off the earlier fade first: with notes at 0 and 3000 ms, the first timer would
    // otherwise wipe the second note at 4200, after only 1200 ms. An empty message clears the line
    // and starts no timer.
    fading.get(line)?.()
    if (line.textContent !== message) line.textContent = message
    const fade = () => line.replaceChildren()
    if (message) fading.set(line, env.clock.after(NOTE_MS, fade))
  }

  function switchTo(entry: ClassEntry, { navigate, href }: SelectionBarMountOptions): void {
    // Comes before the address opens, since leaving the page could cut off whatever follows.
    keepSelectedClass(env, entry)
    const here = env.page.address().href
    const url = classUrl(href ?? here, entry, tokenFor, here)
    if (navigate) navigate(url, entry)
    else env.page.open(url, 'replace')
  }

  function pick(scope: HTMLElement, option: HTMLElement, options: SelectionBarMountOptions): void {
    const { entries, current, guard } = options
    const entry = findClass(entries, decodeURIComponent(option.dataset['c'] ?? ''), option.dataset['cid'])
    const stay = sameClass(entry, current, entries)
    // An option that matches no entry gets the fixed message, and a class other than the current
    // one asks the guard. The current class gives false, so choosing it merely closes the list. A
    // refusal leaves the list as it is, for another choice.
    const refusal = entry ? !stay && guard?.(entry) : '这个班级的身份无法唯一核对，请回课堂重新选择。'
    if (refusal) note(scope, refusal)
    else openPicker(scope, false)
    if (entry && !refusal && !stay) switchTo(entry, options)
  }

  return {
    note,
    setStep,
    openPicker,
    mount(scope, options) {
      mounted.get(scope)?.()
      const until = new AbortController()

      const onClick = (event: MouseEvent) => {
        const target = event.target as Element
        const rail = railAt(target)
        const action = target.closest<HTMLElement>('[data-se-action]')
        const option = target.closest<HTMLElement>('.se-class-opt')
        // The first match wins, so the order matters: a click on the toggle, a next step, the
        // class button or a class option never reaches the step change in the last branch.
        if (rail?.toggle.contains(target)) expandRail(rail, !isExpanded(rail))
        else if (action) act(scope, action, event)
        else if (target.closest('#se-class-btn')) openPicker(scope)
        else if (option) pick(scope, option, options)
        else {
          const chip = target.closest('.se-chip')
          if (chip && rail && isExpanded(rail)) expandRail(rail, false)
          // A click in `main` outside the bar and the back control means that the teacher has
          // moved on to entry. A chip or `[data-step-advance]` means so wherever it sits.
          const elsewhere = target.closest('main') && !target.closest('.se-bar, .m-back')
          if (chip || elsewhere || target.closest('[data-step-advance]')) setStep(scope, 'entry')
        }
      }
      // Escape closes one layer at a time, the expanded rail before the class list. Focus returns
      // to the control that opens the layer, as it may have been on something that is now hidden.
      const onKey = (event: KeyboardEvent) => {
        if (event.key !== 'Escape') return
        const rail = railAt(scope.querySelector('.se-projects'))
        if (rail && isExpanded(rail)) {
          expandRail(rail, false)
          rail.toggle.focus({ preventScroll: true })
        } else if (isOpen(scope)) {
          openPicker(scope, false)
          classButton(scope)?.focus({ preventScroll: true })
        }
      }
      // The controller itself serves as the options object: the listener reads its `signal`
      // property, so one `abort()` removes both listeners.
      scope.addEventListener('click', onClick, until)
      scope.addEventListener('keydown', onKey, until)
      const stopFitting = watchRail(scope)
      mounted.set(scope, () => {
        until.abort()
        stopFitting()
      })
      return {
        openPicker: (force) => openPicker(scope, force),
        setStep: (step) => setStep(scope, step),
        note: (message) => note(scope, message),
      }
    },
  }
}

function setStep(scope: Element, step: string): void {
  // The scope may be the bar itself, which its own `querySelector` would not find.
  const bar = scope.matches('.se-bar') ? scope : scope.querySelector('.se-bar')
  if (!bar || !Object.hasOwn(STEPS, step) || bar.getAttribute('data-se-step') === step) return
  bar.setAttribute('data-se-step', step)
  const names = Object.keys(STEPS) as Step[]
  // Elements and step names are matched by position, so the markup must hold the steps in the key
  // order of `STEPS`.
  bar.querySelectorAll('.se-step').forEach((element, at) => {
    const state = stateOf(names[at] ?? 'class', step)
    if (element.getAttribute('data-step') !== state) element.setAttribute('data-step', state)
    if (state === 'cur') element.setAttribute('aria-current', 'step')
    else element.removeAttribute('aria-current')
  })
}

function openPicker(scope: Element, force?: boolean): boolean {
  const button = classButton(scope)
  const list = scope.querySelector<HTMLElement>('#se-class-list')
  // A disabled button keeps the list as it is, even when `force` is given.
  if (!button || !list || button.disabled) return false
  const open = force ?? !isOpen(scope)
  list.hidden = !open
  button.setAttribute('aria-expanded', String(open))
  // Looked up for the chosen class first, then the first option. Scrolling to it works only
  // because the list has been unhidden above.
  const shown = list.querySelector('.on') ?? list.querySelector('.se-class-opt')
  if (open) shown?.scrollIntoView({ block: 'nearest' })
  return open
}

const classButton = (scope: Element) => scope.querySelector<HTMLButtonElement>('#se-class-btn')
const isOpen = (scope: Element) => scope.querySelector<HTMLElement>('#se-class-list')?.hidden === false

/** The next steps of a blocked state that lead to somewhere on the same page. */
function act(scope: HTMLElement, button: HTMLElement, event: Event): void {
  const { seAction, seTarget = '' } = button.dataset
  if (seAction === 'pick-class') {
    event.preventDefault()
    classButton(scope)?.scrollIntoView({ block: 'center' })
    // Forced open, so that pressing the step again does not close the list.
    openPicker(scope, true)
    classButton(scope)?.focus({ preventScroll: true })
  }
  if (seAction === 'scroll-to') {
    event.preventDefault()
    const place = firstOf(seTarget.split('|'))
    place?.scrollIntoView({ block: 'start', behavior: mayMove() ? 'smooth' : 'auto' })
    // The place itself takes the focus if it is a control, else the first control inside it.
    // `preventScroll` keeps the focus from jumping ahead of the smooth scroll.
    const control = place?.matches(CONTROLS) ? place : place?.querySelector<HTMLElement>(CONTROLS)
    control?.focus({ preventScroll: true })
  }
}

/**
 * Searches the whole document rather than the scope, so a step can lead outside the mounted
 * element.
 */
function firstOf(selectors: readonly string[]): HTMLElement | undefined {
  for (const selector of selectors) {
    try {
      const element = document.querySelector<HTMLElement>(selector)
      if (element) return element
    } catch {
      // Not a selector: as if nothing had been found.
    }
  }
  return undefined
}

function watchRail(scope: HTMLElement): Stop {
  const parts = railAt(scope.querySelector('.se-projects'))
  if (!parts) return () => {}
  // It also tells the first size, once all of the page is drawn: measured now, the page would be laid out twice.
  const sizes = new ResizeObserver(() => fitRail(parts))
  sizes.observe(parts.block)
  // `expandRail` takes the marks off an expanded rail, so scrolling there must not work them out
  // again.
  const mark = () => isExpanded(parts) || markMore(parts.rail)
  parts.rail.addEventListener('scroll', mark, { passive: true })
  // Can run at once, as it reads only classes and attributes and needs no layout.
  sayStepsAside(parts.block)
  return () => {
    sizes.disconnect()
    parts.rail.removeEventListener('scroll', mark)
  }
}
