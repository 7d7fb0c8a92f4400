import '../../../kit/ui/controls/field.css'
import './form.css'

export interface TextFieldProps {
  /** Stands above the field, unless `bare` leaves it to screen readers. */
  label: string
  bare?: boolean
  value: string
  placeholder?: string
  maxLength?: number
  /** Brings up the keys for a number. */
  decimal?: boolean
  disabled?: boolean
  onType: (text: string) => void
  /** The keyboard's confirm key; not while it only ends a Chinese word. */
  onConfirm?: () => void
}

export function TextField({ label, bare, decimal, onType, onConfirm, ...field }: TextFieldProps) {
  return (
    <label class="training-field">
      <span class={bare ? 'm-unseen' : undefined}>{label}</span>
      <input
        {...field}
        class="m-input"
        inputMode={decimal ? 'decimal' : 'text'}
        autocomplete="off"
        onInput={({ currentTarget }) => onType(currentTarget.value)}
        onKeyDown={({ key, isComposing }) => key === 'Enter' && !isComposing && onConfirm?.()}
      />
    </label>
  )
}
