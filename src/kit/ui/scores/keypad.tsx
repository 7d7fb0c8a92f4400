import type { TargetedPointerEvent } from 'preact'
import { useRef } from 'preact/hooks'
import { Icon } from '../icon.tsx'
import './keypad.css'

const digits = ['1', '2', '3', '4', '5', '6', '7', '8', '9'] as const
const signs = ['.', '0', '⌫', '±', ':'] as const
const spoken: Partial<Record<Key, string>> = {
  '.': '小数点',
  '⌫': '删除',
  '±': '± 切换正负',
  ':': '分秒分隔符',
}

export type Key = (typeof digits)[number] | (typeof signs)[number]

export interface KeypadProps {
  label: string
  id?: string | undefined
  disabled?: boolean | undefined
  /** Keys beside the digits and `⌫`. */
  extra?: readonly ('.' | '±' | ':')[] | undefined
  /** Called the moment a finger touches the key; two thumbs may take turns faster than either lifts. */
  onKey: (key: Key) => void
}

/** Large keys for a result. They never move, and the field that they fill keeps the focus. */
export function Keypad({ label, id, disabled, extra = [], onKey }: KeypadProps) {
  const touched = useRef(new Set<Key>())
  const lift = ({ currentTarget }: TargetedPointerEvent<HTMLElement>) =>
    currentTarget.classList.remove('down')
  const button = (key: Key) => (
    <button
      key={key}
      type="button"
      data-key={key}
      aria-label={spoken[key]}
      disabled={disabled}
      hidden={(key === '.' || key === '±' || key === ':') && !extra.includes(key)}
      onPointerDown={(event) => {
        // A disabled button gets no clicks, but it does hear of contacts.
        if (disabled || event.button !== 0) return
        event.preventDefault()
        event.currentTarget.classList.add('down')
        touched.current.add(key)
        onKey(key)
      }}
      onPointerUp={lift}
      onPointerCancel={lift}
      onPointerLeave={lift}
      onClick={(event) => {
        // The click that follows a touch has been dealt with; keyboards and screen readers send only clicks.
        if (!touched.current.delete(key) || event.detail === 0) onKey(key)
      }}
    >
      {key === '⌫' ? <Icon name="backspace" /> : key}
      {key === '±' && <small>切换正负</small>}
    </button>
  )
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and widths of its own
    <div class="score-keypad" id={id} role="group" aria-label={label}>
      {[...digits, ...signs].map(button)}
    </div>
  )
}
