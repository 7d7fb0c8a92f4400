import type { ComponentChildren } from 'preact'
import { Avatar } from '../../../kit/ui/avatar.tsx'

interface TableProps {
  heads: readonly string[]
  /** Names the widths of the columns in the style. */
  kind: string
  /** The rows: one element each, with one child a column. */
  children: ComponentChildren
}

/** Lanes under a line of heads, which stays while they scroll. */
export const Table = ({ heads, kind, children }: TableProps) => (
  <div class={`desk-table ${kind}`}>
    <header>
      {heads.map((head) => (
        <span key={head}>{head}</span>
      ))}
    </header>
    <div class="desk-lanes">{children}</div>
  </div>
)

export const Person = ({ name, line, known = true }: { name: string; line?: string; known?: boolean }) => (
  <span class="desk-person">
    <Avatar name={known ? name : '?'} />
    <b>{name}</b>
    {line && <small>{line}</small>}
  </span>
)
