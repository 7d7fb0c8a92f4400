import { signal } from '@preact/signals'
import type { Env } from '../../../kit/env/env.ts'
import type { HubConfig } from '../hub/records.ts'
import { findHomeClass, homeClasses, initialClass } from './home-classes.ts'
import type { HomeClassEntry, HomeContext } from './home-context.ts'

const NAME_KEY = 'pe-m-selected-class'
const ID_KEY = 'pe-m-selected-class-id'

export type ClassSelection = Pick<
  HomeContext,
  'classes' | 'selected' | 'findClass' | 'selectClass' | 'unresolvedClass'
>

/** The class that all entries work for. Every page of the tab remembers the one that was last chosen. */
export function createClassSelection(
  { page, session }: Pick<Env, 'page' | 'session'>,
  config: HubConfig,
): ClassSelection {
  const classes = homeClasses(config)
  const { entry, unresolved } = initialClass(config, classes, page.address().searchParams, {
    name: session.get(NAME_KEY) ?? '',
    id: session.get(ID_KEY) ?? '',
  })
  const selected = signal<HomeClassEntry | undefined>(entry)
  return {
    classes,
    selected,
    unresolvedClass: unresolved,
    findClass: (name, id) => findHomeClass(config, classes, { name, id }),
    selectClass(next) {
      selected.value = next
      try {
        session.set(NAME_KEY, next.name)
        session.set(ID_KEY, next.id)
      } catch {
        // The next page then begins with another class, and shows which.
      }
    },
  }
}
