import { type ComponentChildren, createPortal } from 'preact'
import { useLayer } from './use-layer.ts'

export interface DialogProps {
  title: string
  /** What there is to say, and the buttons. */
  children: ComponentChildren
  /** Escape or the way back. A tap beside it does nothing: the dialog may hold what somebody typed. */
  onClose: () => void
}

/** A question in the middle of the screen. Open as long as it is drawn: the caller takes it away. */
export function Dialog({ title, children, onClose }: DialogProps) {
  const dialog = useLayer(onClose)
  return createPortal(
    <div class="m-dialog-ov">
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
