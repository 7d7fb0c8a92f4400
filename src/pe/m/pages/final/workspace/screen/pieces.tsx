import '../../../../../../kit/ui/controls/field.css'
import type { ComponentChildren } from 'preact'
import { useRef, useState } from 'preact/hooks'
import { Button } from '../../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../../kit/ui/icon.tsx'
import type { FinalImportIssue } from '../../../../../final/score-file/preview.ts'
import { FOLD_IDS, type FoldName, type Folds } from '../folds.ts'
import type { Filled } from '../forms.ts'

interface FoldProps {
  title: string
  id?: string | undefined
  /** Unless given, the fold keeps its own state. */
  open?: boolean | undefined
  onToggle?: ((open: boolean) => void) | undefined
  children: ComponentChildren
}

/** What it holds is drawn when it is first opened, and then stays with whatever was typed into it. */
export function Fold({ title, id, open, onToggle, children }: FoldProps) {
  const [own, setOwn] = useState(false)
  const isOpen = open ?? own
  const wasOpen = useRef(false)
  wasOpen.current ||= isOpen
  const toggle = (event: Event) => {
    event.preventDefault()
    setOwn(!isOpen)
    onToggle?.(!isOpen)
  }
  return (
    <details class="m-fold final-fold" id={id} open={isOpen}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a summary is pressed like a button */}
      <summary onClick={toggle}>
        {title}
        <Icon name="expand_more" />
      </summary>
      {wasOpen.current && <div class="m-block">{children}</div>}
    </details>
  )
}

/** A fold that other parts of the page lead into. */
export const NamedFold = ({ folds, name, ...fold }: FoldProps & { folds: Folds; name: FoldName }) => (
  <Fold
    {...fold}
    id={FOLD_IDS[name]}
    open={folds.open.value.has(name)}
    onToggle={(open) => folds.set(name, open)}
  />
)

interface FormProps {
  action: string
  onFilled(form: Filled): void
  children: ComponentChildren
}

/** Its fields keep their own texts, whatever is drawn anew around them. */
export function Form({ action, onFilled, children }: FormProps) {
  const form = useRef<HTMLFormElement>(null)
  return (
    <form class="m-block final-form" ref={form} noValidate onSubmit={(event) => event.preventDefault()}>
      {children}
      <Button onPress={() => form.current && onFilled(filledOf(form.current))}>{action}</Button>
    </form>
  )
}

function filledOf(form: HTMLFormElement): Filled {
  const data = new FormData(form)
  const unfinished = [...form.querySelectorAll('input')].filter((field) => field.validity.badInput)
  return {
    text: (name) => String(data.get(name) ?? ''),
    ticked: (name) => data.getAll(name).map(String),
    isUnfinished: (name) => unfinished.some((field) => field.name === name),
  }
}

interface FieldProps {
  label: string
  /** For screen readers, where the label says too little. */
  spoken?: string
  name?: string
  date?: boolean
  /** The field takes a number of at least this. */
  min?: number
  max?: number
  maxLength?: number
  placeholder?: string
  hidden?: boolean
  /** With `onType` the caller keeps the text; without, `text` is only the first one. */
  text: string
  onType?: ((text: string) => void) | undefined
}

export function Field({ label, spoken, date, hidden, text, onType, ...limits }: FieldProps) {
  const number = { type: 'number', step: 'any', inputMode: 'decimal' } as const
  const kind = date ? ({ type: 'date' } as const) : limits.min !== undefined && number
  return (
    <label hidden={hidden}>
      {label}
      <input
        class="m-input"
        autocomplete="off"
        aria-label={spoken}
        {...limits}
        {...kind}
        {...(onType ? { value: text } : { defaultValue: text })}
        onInput={(event) => onType?.(event.currentTarget.value)}
      />
    </label>
  )
}

interface ChooseProps {
  label: string
  name?: string
  options: readonly (readonly [value: string, text: string])[]
  value: string
  onChoose?: ((value: string) => void) | undefined
}

/** With `onChoose` the caller keeps the choice; without, `value` is only the first one. */
export function Choose({ label, name, options, value, onChoose }: ChooseProps) {
  const [own, setOwn] = useState(value)
  return (
    <label>
      {label}
      <select
        class="m-input"
        name={name}
        aria-label={label}
        value={onChoose ? value : own}
        onChange={(event) => (onChoose ?? setOwn)(event.currentTarget.value)}
      >
        {options.map(([key, text]) => (
          <option key={key} value={key}>
            {text}
          </option>
        ))}
      </select>
    </label>
  )
}

export const FilePicker = ({
  id,
  label,
  onFile,
}: {
  id: string
  label: string
  onFile(file: File): void
}) => (
  <label class="m-btn ghost final-file">
    <Icon name="description" />
    {label}
    <input
      id={id}
      type="file"
      accept=".xlsx,.xls,.csv,.docx"
      aria-label={label}
      onChange={({ currentTarget: picker }) => {
        const [file] = picker.files ?? []
        // The same file can then be chosen again.
        picker.value = ''
        if (file) onFile(file)
      }}
    />
  </label>
)

/** Short lines of text, one under the other. */
export const Lines = ({ lines }: { lines: readonly { text: ComponentChildren; bad?: boolean }[] }) => (
  <ul class="m-lanes final-lines" hidden={lines.length === 0}>
    {lines.map(({ text, bad }, at) => (
      <li key={at} class={bad ? 'bad' : undefined}>
        {text}
      </li>
    ))}
  </ul>
)

export const isError = ({ severity }: FinalImportIssue): boolean => severity === 'error'

export function issueLine(issue: FinalImportIssue): { text: string; bad: boolean } {
  const { table, row, message } = issue
  const place = `${table && `${table} `}${row ? `第 ${row} 行：` : ''}`
  return { text: `${isError(issue) ? '错误：' : '提醒：'}${place}${message}`, bad: isError(issue) }
}
