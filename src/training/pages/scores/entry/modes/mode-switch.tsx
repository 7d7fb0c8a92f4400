/*
 * Draws a row of tabs for a set of modes and keeps no state: the caller passes the chosen mode and
 * must change it in `onChange`, or the old tab stays marked.
 */
import '../../../../../kit/ui/controls/chip.css'

export interface ModeSwitchProps<Mode extends string> {
  label: string
  modes: readonly { key: Mode; label: string }[]
  mode: Mode
  onChange: (mode: Mode) => void
}

export function ModeSwitch<Mode extends string>({ label, modes, mode, onChange }: ModeSwitchProps<Mode>) {
  return (
    <div class="m-switch" role="tablist" aria-label={label}>
      {modes.map(({ key, label: word }) => (
        <button
          key={key}
          type="button"
          role="tab"
          class={key === mode ? 'on' : undefined}
          aria-selected={key === mode}
          onClick={() => onChange(key)}
        >
          {word}
        </button>
      ))}
    </div>
  )
}
