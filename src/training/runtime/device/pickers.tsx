import type { ComponentChildren } from 'preact'
import { Icon } from '../../../kit/ui/icon.tsx'
import '../../../kit/ui/controls/field.css'
import './pickers.css'

interface PickerProps<Value> {
  /** What is chosen, for screen readers. */
  label: string
  value: Value
  disabled?: boolean | undefined
  onPick: (value: Value) => void
  /** The value in words, where it should not stand as it is. */
  children?: ComponentChildren
}

export interface DatePickerProps extends PickerProps<string> {
  /** Values read `2026-09-07`, `2026-09` and `07:20`. */
  kind: 'date' | 'month' | 'time'
  min?: string | undefined
  max?: string | undefined
}

/** The system's own picker behind a value in words. A cleared value, or one out of range, is not passed on. */
export function DatePicker({ kind, label, value, min, max, disabled, onPick, children }: DatePickerProps) {
  function take(field: HTMLInputElement): void {
    if (field.value && field.validity.valid) onPick(field.value)
    else field.value = value
  }
  return (
    <span class="m-date training-picker">
      {children ?? value}
      <Icon name="expand_more" />
      <input
        type={kind as 'date'}
        aria-label={label}
        value={value}
        min={min}
        max={max}
        disabled={disabled}
        onClick={({ currentTarget }) => openPicker(currentTarget)}
        onChange={({ currentTarget }) => take(currentTarget)}
      />
    </span>
  )
}

/** A desktop browser opens its picker only from a small sign, which cannot be seen here. */
function openPicker(field: HTMLInputElement): void {
  try {
    field.showPicker()
  } catch {
    // Phones open it by themselves.
  }
}

/** No browser has a picker for years: a list of them, the newest first. */
export function YearPicker(props: PickerProps<number> & { min: number; max: number }) {
  const { label, value, min, max, disabled, onPick, children } = props
  const years = Array.from({ length: max - min + 1 }, (_, back) => max - back)
  return (
    <span class="m-date training-picker">
      {children ?? value}
      <Icon name="expand_more" />
      <select
        aria-label={label}
        value={value}
        disabled={disabled}
        onChange={({ currentTarget }) => onPick(Number(currentTarget.value))}
      >
        {years.map((year) => (
          <option key={year}>{year}</option>
        ))}
      </select>
    </span>
  )
}
