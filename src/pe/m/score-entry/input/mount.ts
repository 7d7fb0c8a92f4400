import type { Clock } from '../../../../kit/env/env.ts'
import { keepStill } from '../../../../kit/ui/layout/keep-still.ts'
import { revealSave } from './reveal.ts'

/** How the unit of a project shapes the keypad. */
export interface ScoreInputSpec {
  /** Decimals; 0: whole numbers only. */
  precision?: number | undefined
  /** Results in minutes and seconds. */
  minuteSeconds?: boolean | undefined
  negative?: boolean | undefined
  /** Unless given, the field keeps its own. */
  placeholder?: string | undefined
  /** False lets the system's keyboard open on touch devices: for results that are words. */
  readOnlyOnTouch?: boolean | undefined
}

export interface ScoreInputOptions extends ScoreInputSpec {
  /** How the page reads the field's text, in words; empty when it can't. */
  parse?: ((text: string) => string | null | undefined) | undefined
  /** The page's own preview line; without it one appears above the keypad. */
  preview?: HTMLElement | null | undefined
  /** Selector of the button that saves the result; it comes into view when the field is tapped. */
  revealSave?: string | undefined
}

export interface ScoreInputHandle {
  /** For another project: keys, keyboard, hint, and the preview of what stands in the field. */
  update(spec: ScoreInputSpec): void
  /** After the page itself changed the field. */
  refresh(): void
  destroy(): void
}

export type SignKey = '.' | ':' | '±'

/** The keys that a result of this kind needs beside the digits. */
export function signKeys({ precision, minuteSeconds, negative }: ScoreInputSpec): SignKey[] {
  const keys: [SignKey, boolean][] = [
    ['.', precision !== 0 || minuteSeconds === true],
    [':', minuteSeconds === true],
    ['±', negative === true],
  ]
  return keys.flatMap(([key, shown]) => (shown ? [key] : []))
}

export function mountInput(
  clock: Pick<Clock, 'after' | 'frame'>,
  field: HTMLInputElement,
  keypad: HTMLElement | null | undefined,
  options: ScoreInputOptions = {},
): ScoreInputHandle {
  const { parse, preview } = options
  const own = preview || !keypad ? undefined : previewAbove(keypad)
  const line = preview ?? own
  if (line && !line.id) line.id = 'score-input-preview'
  const partner = ['.m-foot', options.revealSave].filter(Boolean).join(', ')
  const still = keypad && keepStill(keypad, { partner, always: true })
  let keyboardKeptAway = false
  const stopRevealing =
    options.revealSave && revealSave(clock, field, options.revealSave, () => still?.follow())

  function read(): string {
    if (!field.value.trim()) return ''
    try {
      return String(parse?.(field.value) ?? '')
    } catch {
      return ''
    }
  }

  function refresh(): void {
    const text = read()
    if (!line || (line.textContent === text && line.hidden === !text)) return
    const write = () => {
      if (line.textContent !== text) line.textContent = text
      line.hidden = !text
    }
    if (still) still.during(write)
    else write()
  }

  function update(spec: ScoreInputSpec): void {
    const shown: readonly string[] = signKeys(spec)
    for (const key of ['.', ':', '±']) {
      const button = keypad?.querySelector<HTMLElement>(`[data-key="${key}"]`)
      if (button) button.hidden = !shown.includes(key)
    }
    field.inputMode = spec.precision === 0 ? 'numeric' : 'decimal'
    if (spec.placeholder !== undefined) field.placeholder = spec.placeholder
    if (spec.readOnlyOnTouch !== false) field.readOnly = isTouched()
    else if (keyboardKeptAway) field.readOnly = false
    keyboardKeptAway = spec.readOnlyOnTouch !== false && field.readOnly
    refresh()
  }

  field.addEventListener('input', refresh)
  update(options)
  return {
    update,
    refresh,
    destroy() {
      field.removeEventListener('input', refresh)
      if (stopRevealing) stopRevealing()
      still?.stop()
      own?.remove()
    },
  }
}

function previewAbove(keypad: HTMLElement): HTMLElement {
  const line = document.createElement('p')
  line.setAttribute('role', 'status')
  line.hidden = true
  keypad.before(line)
  return line
}

/** The device has fingers for a pointer: its own keyboard would cover the keypad. */
function isTouched(): boolean {
  return navigator.maxTouchPoints > 0 || matchMedia('(pointer: coarse)').matches
}
