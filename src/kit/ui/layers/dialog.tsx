import { type ComponentChildren, createPortal } from 'preact'
import { useLayer } from './use-layer.ts'

export interface DialogProps {
  title: string
  /** What there is to say, and the buttons. */
  children: ComponentChildren
  /** Escape or the way back. A tap beside it does nothing: the dialog may hold what somebody typed. */
  onClose: () => void
  /** Little would be lost, so a tap beside it closes it too. */
  closesBeside?: boolean | undefined
}

/** A question in the middle of the screen. Open as long as it is drawn: the caller takes it away. */
export function Dialog({ title, children, onClose, closesBeside }: DialogProps) {
  const dialog = useLayer(onClose)
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: keys have Escape
    <div
      class="m-dialog-ov"
      onClick={(event) => closesBeside && event.target === event.currentTarget && onClose()}
    >
      <div
        class="m-dialog m-block"
        role="dialog"
        aria-modal="true"
        aria-label={title}
        tabIndex={-1}
        ref={dialog}
      >
        <h2>{title}</h2>
        {children}
      </div>
    </div>,
    document.body,
  )
}
