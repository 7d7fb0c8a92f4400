import type { ComponentChildren } from 'preact'

/** The heading of a block, with small actions or a note at its end. */
export const SectionHead = ({ title, children }: { title: string; children?: ComponentChildren }) => (
  <div class="m-head">
    <h2>{title}</h2>
    {children}
  </div>
)
