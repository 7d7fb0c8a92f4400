/*
 * Gives the blocks of the page a common look: an icon and a title, followed by the children as
 * they are.
 */
import type { ComponentChildren } from 'preact'
import { Icon } from '../../../../kit/ui/icon.tsx'
import type { IconName } from '../../../../kit/ui/icon-names.ts'

interface SectionProps {
  icon: IconName
  title: string
  id?: string
  /**
   * The children stay mounted while hidden, so their state survives.
   */
  hidden?: boolean
  children: ComponentChildren
}

/** One matter of the page, under a heading with its sign. */
export const Section = ({ icon, title, id, hidden, children }: SectionProps) => (
  <section class="m-block" id={id} hidden={hidden}>
    <div class="m-head quick-head">
      <Icon name={icon} />
      <h2>{title}</h2>
    </div>
    {children}
  </section>
)
