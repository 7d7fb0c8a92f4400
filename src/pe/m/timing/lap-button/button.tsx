/*
 * Draws the lap button, a gear and the settings panel that the gear opens. It keeps no state of
 * its own: size, opacity and the open flag arrive as props, and each gesture goes back out through
 * a callback. Pointer and click handlers sit together on the large button, so telling a tap from a
 * drag is left to the owner. The closed panel stays in the tree and is merely hidden.
 */
import type { TargetedEvent, TargetedPointerEvent } from 'preact'
import { Icon } from '../../../../kit/ui/icon.tsx'
import './floating.css'

export interface LapButtonProps {
  size: number
  opacity: number
  /** In the page's own place for it there is nothing to see through it, and its words keep their contrast. */
  docked: boolean
  limits: { smallest: number; largest: number }
  settingsOpen: boolean
  onDown: (event: TargetedPointerEvent<HTMLElement>) => void
  onMove: (event: TargetedPointerEvent<HTMLElement>) => void
  onUp: (event: TargetedPointerEvent<HTMLElement>) => void
  onCancel: (event: TargetedPointerEvent<HTMLElement>) => void
  /**
   * Browsers send a click after the pointer events of a tap and also for a key press, so the
   * receiver must not count one tap twice.
   */
  onClick: (event: MouseEvent) => void
  /**
   * Must toggle, not just open: Escape inside the panel calls it too.
   */
  onGear: () => void
  onSize: (size: number) => void
  /** The finger has left the slider: things may move again. */
  onSized: () => void
  onOpacity: (opacity: number) => void
  onReset: () => void
}

/** One large square to tap anywhere, with its settings behind a gear. */
export function LapButton(props: LapButtonProps) {
  const { size, docked, settingsOpen } = props
  // While the panel is open the chosen opacity shows even in the dock, so that the slider has a
  // visible effect: at 0.72 a docked button is drawn at 1, and at 0.72 once the panel opens.
  const opacity = docked && !settingsOpen ? 1 : props.opacity
  return (
    <>
      <button
        type="button"
        id="sw-lap"
        class="m-sw-btn lap"
        style={{ opacity, fontSize: Math.max(14, Math.round(size * 0.13)) }}
        onPointerDown={props.onDown}
        onPointerMove={props.onMove}
        onPointerUp={props.onUp}
        onPointerCancel={props.onCancel}
        onClick={props.onClick}
        onContextMenu={(event) => event.preventDefault()}
      >
        <Icon name="outlined_flag" />
        计次
      </button>
      <button
        type="button"
        class="sw-gear"
        aria-label="调整计次按钮"
        aria-controls="sw-fab-settings"
        aria-expanded={settingsOpen}
        onClick={props.onGear}
      >
        ⚙
      </button>
      <Settings {...props} />
    </>
  )
}

function Settings({
  size,
  opacity,
  limits,
  settingsOpen,
  onGear,
  onSize,
  onSized,
  onOpacity,
  onReset,
}: LapButtonProps) {
  // The slider counts in whole percent and the setting is a fraction: 0.72 shows as 72, and a
  // slider at 30 hands back 0.3.
  const percent = Math.round(opacity * 100)
  const value = (event: TargetedEvent<HTMLInputElement>) => event.currentTarget.valueAsNumber
  return (
    <fieldset
      id="sw-fab-settings"
      aria-label="调整计次按钮"
      hidden={!settingsOpen}
      onKeyDown={(event) => event.key === 'Escape' && onGear()}
    >
      <label>
        大小
        <input
          type="range"
          min={limits.smallest}
          max={limits.largest}
          value={size}
          aria-valuetext={`${size} 像素`}
          onInput={(event) => onSize(value(event))}
          onChange={onSized}
        />
      </label>
      <label>
        透明度
        <input
          type="range"
          min={30}
          max={100}
          value={percent}
          aria-valuetext={`不透明度 ${percent}%`}
          onInput={(event) => onOpacity(value(event) / 100)}
        />
      </label>
      <button type="button" class="m-btn small ghost" onClick={onReset}>
        复位
      </button>
    </fieldset>
  )
}
