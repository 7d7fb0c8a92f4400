import { type ComponentChildren, createPortal } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Button } from '../controls/button.tsx'
import { useLatest } from '../use-latest.ts'
import { dragToClose } from './drag-to-close.ts'
import { useLayer } from './use-layer.ts'

export interface SheetAction {
  key: string
  label: string
  /** Second line in small type. */
  hint?: string | undefined
  /** Takes something away for good. */
  bad?: boolean | undefined
}

export interface SheetProps {
  title: string
  actions?: readonly SheetAction[] | undefined
  /** Stands between the title and the actions. */
  children?: ComponentChildren
  /** The last button's word, where there is nothing to cancel. */
  cancel?: string | undefined
  onPick?: ((key: string) => void) | undefined
  /** Cancelled: by its button, beside the sheet, pulled down, Escape or the way back. */
  onClose: () => void
}

/** Choices that rise from the foot of the screen. Open as long as it is drawn: the caller takes it away. */
export function Sheet({ title, actions = [], children, cancel = '取消', onPick, onClose }: SheetProps) {
  const sheet = useLayer(onClose)
  const handle = useRef<HTMLParagraphElement>(null)
  const close = useLatest(onClose)
  useLayoutEffect(() => {
    if (handle.current && sheet.current) dragToClose(handle.current, sheet.current, close)
  }, [sheet, close])

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: keys have Escape
    <div class="m-sheet-ov" onClick={(event) => event.target === event.currentTarget && onClose()}>
      <div class="m-sheet" role="dialog" aria-modal="true" aria-label={title} tabIndex={-1} ref={sheet}>
        <p class="m-sheet-t" ref={handle}>
          {title}
        </p>
        {children}
        <Actions actions={actions} onPick={onPick} />
        <button type="button" class="m-sheet-btn cancel" onClick={onClose}>
          {cancel}
        </button>
      </div>
    </div>,
    document.body,
  )
}

/** Several actions are a list. A single one would look like a remark beside the way out, so it is the button. */
function Actions({ actions, onPick }: { actions: readonly SheetAction[]; onPick: SheetProps['onPick'] }) {
  const [only] = actions
  if (only && actions.length === 1) {
    return (
      <>
        {only.hint && <p class="m-sheet-hint">{only.hint}</p>}
        <Button bad={only.bad} onPress={() => onPick?.(only.key)}>
          {only.label}
        </Button>
      </>
    )
  }
  return (
    <>
      {actions.map(({ key, label, hint, bad }) => (
        <button
          key={key}
          type="button"
          class={bad ? 'm-sheet-btn bad' : 'm-sheet-btn'}
          onClick={() => onPick?.(key)}
        >
          {label}
          {hint && <small>{hint}</small>}
        </button>
      ))}
    </>
  )
}
