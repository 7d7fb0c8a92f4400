import { type ComponentChildren, createPortal } from 'preact'
import { useLayer } from '../../../../../kit/ui/layers/use-layer.ts'
import './tools.css'

export interface ToolScreenProps {
  title: string
  subtitle: string
  /** At the end of the subtitle's line; the title's is the vault's, which says there whether all is saved. */
  wayOut: ComponentChildren
  foot: ComponentChildren
  children: ComponentChildren
  /** Escape or the way back. */
  onClose: () => void
}

/** A field tool over the whole page. */
export function ToolScreen({ title, subtitle, wayOut, foot, children, onClose }: ToolScreenProps) {
  const layer = useLayer(onClose)
  return createPortal(
    <div class="entry-tool" role="dialog" aria-modal="true" aria-label={title} tabIndex={-1} ref={layer}>
      <header>
        <h2>{title}</h2>
        <div class="m-row">
          <span class="m-grow m-muted">{subtitle}</span>
          {wayOut}
        </div>
      </header>
      <div class="m-block entry-tool-body">{children}</div>
      <footer>{foot}</footer>
    </div>,
    document.body,
  )
}
