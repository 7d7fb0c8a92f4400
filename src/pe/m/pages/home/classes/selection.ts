import { signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { HubConfig } from '../../../hub/records.ts'
import type { HomeClassEntry, HomeContext } from '../context.ts'
import { findHomeClass, homeClasses, initialClass, namesClass } from './classes.ts'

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
  const { searchParams: query } = page.address()
  const { entry, unresolved } = initialClass(config, classes, query, {
    name: session.get(NAME_KEY) ?? '',
    id: session.get(ID_KEY) ?? '',
  })
  const selected = signal<HomeClassEntry | undefined>(entry)

  function remember({ name, id }: HomeClassEntry): void {
    try {
      session.set(NAME_KEY, name)
      session.set(ID_KEY, id)
      forgetLink()
    } catch {
      // The next page then begins with another class, and shows which.
    }
  }

  /** Whoever comes back here wants the class that was chosen last, and not the one that a link once named. */
  function forgetLink(): void {
    const address = page.address()
    if (!namesClass(address.searchParams)) return
    address.searchParams.delete('c')
    address.searchParams.delete('cid')
    page.rewriteAddress(address.href)
  }

  if (entry && namesClass(query)) remember(entry)
  return {
    classes,
    selected,
    unresolvedClass: unresolved,
    findClass: (name, id) => findHomeClass(config, classes, { name, id }),
    selectClass(next) {
      selected.value = next
      remember(next)
    },
  }
}
