import { signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { HubConfig } from '../../../hub/records.ts'
import type { LessonContext } from '../../../shell/lessons/resolution.ts'
import { keepSelectedClass, selectedClass } from '../../../shell/selected-class.ts'
import type { HomeClassEntry, HomeContext } from '../context.ts'
import { findHomeClass, homeClasses, initialClass, namesClass } from './classes.ts'

export type ClassSelection = Pick<
  HomeContext,
  'classes' | 'selected' | 'findClass' | 'selectClass' | 'unresolvedClass'
>

/**
 * The class that all entries work for. Every page of the tab remembers the one that was last chosen; an app that
 * was ended since then still has its lesson.
 */
export function createClassSelection(
  { page, session }: Pick<Env, 'page' | 'session'>,
  config: HubConfig,
  lesson?: LessonContext,
): ClassSelection {
  const classes = homeClasses(config)
  const { searchParams: query } = page.address()
  const ofLesson = lesson && { name: lesson.className, id: lesson.rosterClassId }
  const { entry, unresolved } = initialClass(config, classes, query, selectedClass({ session }), ofLesson)
  const selected = signal<HomeClassEntry | undefined>(entry)

  function remember(chosen: HomeClassEntry): void {
    if (keepSelectedClass({ session }, chosen)) forgetLink()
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
