/*
 * A select built from buttons, with a trigger and a menu that exists only while open. Opening
 * mounts `Menu`, which takes the focus and handles the keys; choosing or closing goes back through
 * `close`, which returns the focus to the trigger.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks'
import { entryOf } from '../../../kit/plain-data.ts'
import { Icon } from '../../../kit/ui/icon.tsx'

export interface DeskSelectProps<Value extends string> {
  value: Value
  options: readonly { value: Value; label: string }[]
  /** Also for the value that was chosen already. */
  onChange: (value: Value) => void
  /** What is chosen here; it stands in the trigger while no option has the value. */
  label?: string
  disabled?: boolean
}

/**
 * Maps each arrow key to the DOM property that leads to the neighbouring option, so the order of
 * focus is the order drawn.
 */
const ARROWS = { ArrowDown: 'nextElementSibling', ArrowUp: 'previousElementSibling' } as const

export function DeskSelect<Value extends string>(props: DeskSelectProps<Value>) {
  const { value, options, onChange, label = '请选择', disabled = false } = props
  const [open, setOpen] = useState(false)
  const trigger = useRef<HTMLButtonElement>(null)
  // The trigger takes the focus while the menu is still in the page; otherwise the focus would be
  // lost with the removed option.
  const close = () => {
    setOpen(false)
    trigger.current?.focus()
  }
  // Closes first, so that a handler which moves the focus elsewhere has the last word.
  const choose = (chosen: Value) => {
    close()
    onChange(chosen)
  }
  return (
    <div class="desk-select">
      <button
        type="button"
        ref={trigger}
        title={label}
        aria-haspopup="listbox"
        aria-expanded={open}
        disabled={disabled}
        onClick={() => setOpen(!open)}
      >
        <span>{options.find((option) => option.value === value)?.label ?? label}</span>
        <Icon name="expand_more" />
      </button>
      {open && <Menu value={value} options={options} label={label} onChange={choose} onClose={close} />}
    </div>
  )
}

function Menu<Value extends string>(props: DeskSelectProps<Value> & { onClose: () => void }) {
  const { value, options, label, onChange, onClose } = props
  const menu = useRef<HTMLDivElement>(null)
  // Runs once per opening, before the browser paints. The chosen option gets the focus, else the
  // first one, else the menu itself, so that keys work even in an empty list.
  useLayoutEffect(() => {
    const chosen = menu.current?.querySelector<HTMLElement>('[aria-selected="true"]')
    const first = chosen ?? menu.current?.querySelector('button') ?? menu.current
    first?.focus()
  }, [])

  function onKey(event: KeyboardEvent): void {
    const sibling = entryOf(ARROWS, event.key)
    // Other keys keep their usual effect, so Enter and Space still press the focused option.
    if (!sibling && event.key !== 'Escape' && event.key !== 'Tab') return
    // Also keeps a dialog around the menu from closing.
    event.preventDefault()
    // At either end there is no further option and the focus stays; it does not wrap round. The
    // `contains` test matters when the menu itself has the focus, as its previous sibling is the
    // scrim.
    const next = sibling && document.activeElement?.[sibling]
    if (!sibling) onClose()
    else if (next instanceof HTMLElement && menu.current?.contains(next)) next.focus()
  }

  return (
    <>
      <div class="desk-scrim" aria-hidden="true" onClick={onClose} />
      <div class="desk-menu" role="listbox" aria-label={label} tabIndex={-1} ref={menu} onKeyDown={onKey}>
        {options.map((option) => (
          <button
            key={option.value}
            type="button"
            role="option"
            aria-selected={option.value === value}
            onClick={() => onChange(option.value)}
          >
            {option.label}
            {option.value === value && <Icon name="check" />}
          </button>
        ))}
        {options.length === 0 && <p>暂无可选项</p>}
      </div>
    </>
  )
}
