import '../../../../../kit/ui/controls/field.css'

export interface ChoiceProps {
  id?: string | undefined
  label: string
  value: string | number
  options: readonly { value: string | number; label: string; disabled?: boolean }[]
  disabled?: boolean | undefined
  onChoose(value: string): unknown
}

/** A list to choose from that always shows what holds, also after a choice that was refused. */
export const Choice = ({ id, label, value, options, disabled, onChoose }: ChoiceProps) => (
  <select
    id={id}
    class="m-input"
    aria-label={label}
    value={String(value)}
    disabled={disabled}
    onChange={({ currentTarget: list }) => {
      const chosen = list.value
      list.value = String(value)
      onChoose(chosen)
    }}
  >
    {options.map((option) => (
      <option key={option.value} value={option.value} disabled={option.disabled}>
        {option.label}
      </option>
    ))}
  </select>
)
