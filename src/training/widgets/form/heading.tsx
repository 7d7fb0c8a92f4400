import type { ComponentChildren } from 'preact'
import { Icon } from '../../../kit/ui/icon.tsx'
import type { IconName } from '../../../kit/ui/icon-names.ts'
import './form.css'

export interface HeadingProps {
  /** Small type above the title. */
  caption?: ComponentChildren
  title: string
  /** Small type below it. */
  note?: string | undefined
  onBack?: () => void
  /** Actions at the end. */
  children?: ComponentChildren
}

/** What a page, or one of its screens, is about. */
export const Heading = ({ caption, title, note, onBack, children }: HeadingProps) => (
  <div class="training-heading">
    {onBack && <IconButton icon="arrow_back" label="返回" onPress={onBack} />}
    <div class="m-grow">
      {caption && <small>{caption}</small>}
      <h2>{title}</h2>
      {note && <small>{note}</small>}
    </div>
    {children}
  </div>
)

export const IconButton = (props: { icon: IconName; label: string; onPress: () => void }) => (
  <button type="button" class="training-icon-button" aria-label={props.label} onClick={() => props.onPress()}>
    <Icon name={props.icon} />
  </button>
)
