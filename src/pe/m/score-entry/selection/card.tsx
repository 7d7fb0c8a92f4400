/*
 * Draws an empty-state spec as a card whose actions become links or buttons. The card settles
 * which step is the main one before each step picks its element, so an action that leaves
 * `primary` unset is main only in first place.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { BlockedState } from '../../../../kit/ui/status/empty-state.tsx'
import type { EmptyStateAction, EmptyStateSpec } from './blocked.ts'

/** Stands where the page cannot go on: what is missing, and the next steps. */
export const EmptyStateCard = ({ kind, title, message, icon = 'groups', alert, actions }: EmptyStateSpec) => (
  <BlockedState title={title} message={message} icon={icon} kind={kind} calm={alert === false}>
    {actions.map((action, at) => (
      <NextStep key={action.label} {...action} primary={action.primary ?? at === 0} />
    ))}
  </BlockedState>
)

function NextStep({ label, href, action, target, primary, id, onPress }: EmptyStateAction) {
  // An empty address still makes a link; only undefined falls through to the button.
  if (href !== undefined) {
    return (
      <Button id={id} href={href} look={primary ? 'main' : 'ghost'}>
        {label}
      </Button>
    )
  }
  return (
    <button
      type="button"
      id={id}
      class={primary ? 'm-btn' : 'm-btn ghost'}
      data-se-action={action}
      data-se-target={target}
      onClick={onPress}
    >
      {label}
    </button>
  )
}
