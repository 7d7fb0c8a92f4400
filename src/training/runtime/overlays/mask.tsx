import { createPortal } from 'preact'
import { useLayer } from '../../../kit/ui/layers/use-layer.ts'
import { Wait } from '../../../kit/ui/status/notice.tsx'
import './overlays.css'

/** Blocks the screen while something is under way. `gate` marks the one that waits for the vault. */
export function Mask({ text, gate }: { text: string; gate?: boolean }) {
  const layer = useLayer(() => undefined)
  return createPortal(
    <div
      class="training-mask"
      role="dialog"
      aria-modal="true"
      aria-label={text}
      data-training-gate={gate ? 'pending' : undefined}
      tabIndex={-1}
      ref={layer}
    >
      <Wait>{text}</Wait>
    </div>,
    document.body,
  )
}
