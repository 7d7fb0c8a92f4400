import type { IconName } from './icon-names.ts'

/** An outlined icon, silent for screen readers; what it means stands in words beside it or in a label. */
export const Icon = ({ name, mark }: { name: IconName; mark?: string | undefined }) => (
  <i class={mark ? `m-icon ${mark}` : 'm-icon'} aria-hidden="true">
    {name}
  </i>
)
