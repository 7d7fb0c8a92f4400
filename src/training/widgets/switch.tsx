/*
 * Draws a row of buttons of which the one matching `chosen` is marked. It holds no state, so the
 * mark moves only when the caller passes a new `chosen`; pressing the marked button calls
 * `onChoose` again.
 */
import '../../kit/ui/controls/chip.css'

interface SwitchProps<Key> {
  options: readonly { key: Key; label: string }[]
  chosen: Key
  disabled?: boolean | undefined
  onChoose: (key: Key) => void
}

/** Two or three choices side by side, of which one holds. */
export function Switch<Key extends string | number>({
  options,
  chosen,
  disabled,
  onChoose,
}: SwitchProps<Key>) {
  return (
    <div class="m-switch">
      {options.map(({ key, label }) => (
        <button
          key={key}
          type="button"
          class={key === chosen ? 'on' : undefined}
          aria-pressed={key === chosen}
          disabled={disabled}
          onClick={() => onChoose(key)}
        >
          {label}
        </button>
      ))}
    </div>
  )
}
