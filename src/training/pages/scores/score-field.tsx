import '../../../kit/ui/controls/field.css'
import { describeSecondsInput } from '../../catalogue/scores.ts'
import type { InputType } from '../../catalogue/sub-events.ts'
import './scores.css'

export interface ScoreFieldProps {
  /** Whose or which score it is, for screen readers. */
  label: string
  inputType: InputType
  placeholder: string
  text: string
  onType: (text: string) => void
}

/** A score, typed with the system's keyboard. While it has the focus it stays clear of header and save button. */
export function ScoreField({ label, inputType, placeholder, text, onType }: ScoreFieldProps) {
  return (
    <input
      class="m-input m-num scores-field"
      type="text"
      inputMode={inputType === 'count' ? 'numeric' : 'decimal'}
      enterkeyhint="next"
      autocomplete="off"
      aria-label={label}
      placeholder={placeholder}
      value={text}
      onInput={({ currentTarget }) => onType(currentTarget.value)}
      onFocus={({ currentTarget }) => keepInView(currentTarget)}
    />
  )
}

/** How typed seconds read, such as "= 1分15秒"; empty for other items. */
export function secondsReading(text: string, inputType: InputType): string {
  const reading = inputType === 'time' && describeSecondsInput(text)
  return reading ? `= ${reading}` : ''
}

/** The keyboard rises only after the focus, and makes the window shorter. */
function keepInView(field: HTMLElement): void {
  const reveal = () => field.scrollIntoView({ block: 'nearest' })
  reveal()
  addEventListener('resize', reveal)
  field.addEventListener('blur', () => removeEventListener('resize', reveal), { once: true })
}
