/*
 * Renders the empty state of a list to a markup string, with an icon looked up by kind.
 */
import type { IconName } from '../../../../kit/ui/icon-names.ts'
import { markup } from '../../../../kit/ui/markup.ts'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'

const PICTURES: Readonly<Record<string, IconName>> = {
  inbox: 'inventory_2',
  clipboard: 'assignment',
  whistle: 'sports',
  timer: 'timer',
  team: 'groups',
  people: 'groups',
  photo: 'image',
  search: 'search',
  project: 'fitness_center',
}

/** Markup for a list with nothing in it yet. */
export function emptyList(kind: string, title: string, hint?: string): string {
  // The own-property check keeps a kind such as `constructor` from finding what objects inherit;
  // like other unknown kinds it gets the default icon.
  const icon = (Object.hasOwn(PICTURES, kind) && PICTURES[kind]) || 'inventory_2'
  return markup(<EmptyState icon={icon} title={title} hint={hint} />)
}
