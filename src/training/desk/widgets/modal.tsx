import { type ComponentChildren, createPortal } from 'preact'
import { Icon } from '../../../kit/ui/icon.tsx'
import { useLayer } from '../../../kit/ui/layers/use-layer.ts'

export interface ModalProps {
  title: string
  subtitle?: string
  /** The close button or Escape; the caller decides whether it may close. A press beside it does nothing. */
  onClose: () => void
  /** Much is typed in it: Escape, too, does nothing. */
  holdsWork?: boolean
  children: ComponentChildren
  footer?: ComponentChildren
  width?: string
}

export function Modal({
  title,
  subtitle,
  onClose,
  children,
  footer,
  holdsWork,
  width = '760px',
}: ModalProps) {
  const layer = useLayer(() => holdsWork || onClose())
  return createPortal(
    <div class="m-dialog-ov">
      <div
        class="desk-modal"
        style={{ inlineSize: width }}
        role="dialog"
        aria-modal="true"
        aria-label={title}
        tabIndex={-1}
        ref={layer}
      >
        <header>
          <div class="m-grow">
            <h2>{title}</h2>
            {subtitle && <small>{subtitle}</small>}
          </div>
          <button type="button" aria-label="关闭" onClick={onClose}>
            <Icon name="close" />
          </button>
        </header>
        {children}
        {footer && <footer>{footer}</footer>}
      </div>
    </div>,
    document.body,
  )
}
