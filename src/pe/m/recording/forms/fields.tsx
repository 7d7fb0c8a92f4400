import '../../../../kit/ui/controls/field.css'
import './forms.css'
import type { ComponentChildren } from 'preact'

interface FieldProps {
  id?: string | undefined
  label: string
  /** What a screen reader says, where the label alone says too little. */
  spoken?: string | undefined
  value: string
  disabled?: boolean | undefined
  onChange(value: string): void
}

interface TextFieldProps extends FieldProps {
  type?: 'date' | 'time' | 'number' | 'search' | undefined
  /** More than one line. */
  rows?: number | undefined
  placeholder?: string | undefined
  /** The most characters. */
  limit?: number | undefined
  /** Shows how many of them are used. */
  counted?: boolean | undefined
  bounds?: { min: number; max: number } | undefined
  onEnter?: (() => void) | undefined
}

/** A line or a box to write in, under its label. */
export function TextField(props: TextFieldProps) {
  const { id, label, spoken, value, disabled, type, rows, placeholder, limit, counted, bounds } = props
  const shared = {
    id,
    class: 'm-input',
    'aria-label': spoken ?? label,
    value,
    disabled,
    placeholder,
    maxLength: limit,
    onInput: ({ currentTarget }: { currentTarget: { value: string } }) => props.onChange(currentTarget.value),
  }
  const onKeyDown = ({ key, isComposing, keyCode }: KeyboardEvent) => {
    // Safari ends the composition before it tells of the key that ended it.
    if (key === 'Enter' && !isComposing && keyCode !== 229) props.onEnter?.()
  }
  return (
    <Labelled label={label} aside={counted && `${value.length}/${limit}`}>
      {rows ? (
        <textarea {...shared} rows={rows} />
      ) : (
        <input
          {...shared}
          {...bounds}
          type={type as 'text'}
          inputMode={type === 'number' ? 'numeric' : undefined}
          onKeyDown={onKeyDown}
        />
      )}
    </Labelled>
  )
}

export type Option = readonly [value: string, text: string]

/** One of a list, under its label. */
export function ChoiceField(props: FieldProps & { options: readonly Option[] }) {
  const { id, label, value, disabled, options, onChange } = props
  return (
    <Labelled label={label}>
      <select
        id={id}
        class="m-input"
        aria-label={label}
        value={value}
        disabled={disabled}
        onChange={({ currentTarget }) => onChange(currentTarget.value)}
      >
        {options.map(([key, text]) => (
          <option key={key} value={key}>
            {text}
          </option>
        ))}
      </select>
    </Labelled>
  )
}

interface LabelledProps {
  label: string
  aside?: string | false | undefined
  children: ComponentChildren
}

const Labelled = ({ label, aside, children }: LabelledProps) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child
  <label class="form-field">
    <span>
      {label}
      {aside && <small>{aside}</small>}
    </span>
    {children}
  </label>
)
