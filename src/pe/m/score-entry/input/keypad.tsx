import { useLayoutEffect, useRef } from 'preact/hooks'
import { type Key, Keypad } from '../../../../kit/ui/scores/keypad.tsx'
import { type ScoreInputHandle, type ScoreInputSpec, signKeys } from './mount.ts'
import { PE_SCORE_INPUT } from './score-input.ts'

export interface ScoreKeypadProps {
  /** Of the field; the keypad has an id of its own. */
  id: string
  keypadId: string
  /** What the field is for, for screen readers. */
  label: string
  value: string
  spec: ScoreInputSpec
  disabled?: boolean | undefined
  /** The page's reading of the text, in words. */
  parse: (text: string) => string
  /** What a key makes of the text, where the page has rules beyond the usual ones. */
  type?: ((text: string, key: Key) => string) | undefined
  /** Selector of the button that saves. */
  revealSave?: string | undefined
  onInput: (text: string) => void
}

/** What a key makes of the text in a score field. */
export function typeKey(text: string, key: Key): string {
  if (key === '⌫') return text.slice(0, -1)
  if (key === '±') return text.startsWith('-') ? text.slice(1) : `-${text}`
  if ((key === '.' || key === ':') && text.includes(key)) return text
  return text + key
}

/**
 * The field for one result, what the page reads in it, and the keys. They stand in an `m-entry`, after the
 * student whose result it is.
 */
export function ScoreKeypad(props: ScoreKeypadProps) {
  const { id, keypadId, label, value, spec, disabled, type = typeKey, revealSave, onInput } = props
  const field = useRef<HTMLInputElement>(null)
  const preview = useRef<HTMLParagraphElement>(null)
  const input = useRef<ScoreInputHandle>(undefined)
  const latest = useRef(props)
  latest.current = props

  useLayoutEffect(() => {
    if (!field.current) return undefined
    input.current = PE_SCORE_INPUT.mount(field.current, document.getElementById(keypadId), {
      ...latest.current.spec,
      parse: (text) => latest.current.parse(text),
      preview: preview.current,
      revealSave,
    })
    return input.current.destroy
  }, [keypadId, revealSave])
  const { precision, minuteSeconds, negative, placeholder, readOnlyOnTouch } = spec
  useLayoutEffect(() => {
    input.current?.update({ precision, minuteSeconds, negative, placeholder, readOnlyOnTouch })
  }, [precision, minuteSeconds, negative, placeholder, readOnlyOnTouch])
  useLayoutEffect(() => input.current?.refresh())

  /** Into the field at once: whatever else the page draws for the new text comes after it. */
  const press = (key: Key) => {
    if (!field.current) return
    field.current.value = type(field.current.value, key)
    field.current.dispatchEvent(new Event('input', { bubbles: true }))
  }
  return (
    <>
      <div class="m-field">
        <input
          id={id}
          ref={field}
          value={value}
          disabled={disabled}
          aria-label={label}
          autocomplete="off"
          onInput={(event) => onInput(event.currentTarget.value)}
        />
        <p id="score-input-preview" ref={preview} role="status" hidden />
      </div>
      <Keypad id={keypadId} label="成绩数字键盘" disabled={disabled} extra={signKeys(spec)} onKey={press} />
    </>
  )
}
