import type { ComponentChildren } from 'preact'
import { useState } from 'preact/hooks'
import { Icon } from '../../../../../kit/ui/icon.tsx'

interface FoldProps {
  title: string
  open?: boolean
  /** Called only while it is open: a school's rows are not drawn for nothing. */
  children: () => ComponentChildren
}

export function Fold({ title, open: atFirst = false, children }: FoldProps) {
  const [open, setOpen] = useState(atFirst)
  return (
    <details class="m-fold an-fold" open={open} onToggle={(event) => setOpen(event.currentTarget.open)}>
      <summary>
        {title}
        <Icon name="expand_more" />
      </summary>
      {open && <div class="m-block">{children()}</div>}
    </details>
  )
}
