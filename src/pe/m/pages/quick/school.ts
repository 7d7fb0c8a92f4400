/*
 * Derives pupils, classes and the current class from one configuration. Only config and wanted are
 * ever written: the roster follows config, the classes follow the roster, and active looks up the
 * wanted class among them.
 */
import { computed, type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { HubConfig } from '../../hub/records.ts'
import { keepSelectedClass, selectedClass } from '../../shell/selected-class.ts'
import { type ClassEntry, classesOf, findClass, type Pupil, rosterOf } from './classes.ts'

/** Whom the page knows, and for which class it works. */
export interface School {
  /**
   * Replace the whole object to update the page; a change inside it goes unnoticed, as signals
   * compare by identity.
   */
  readonly config: Signal<HubConfig>
  readonly roster: ReadonlySignal<Pupil[]>
  readonly classes: ReadonlySignal<ClassEntry[]>
  /**
   * Undefined while the wanted class is not found. The wish is kept, so a later configuration can
   * still fill it.
   */
  readonly active: ReadonlySignal<ClassEntry | undefined>
  /** Makes it the class of this page, and of those that follow in this tab. */
  choose(cls: ClassEntry): void
}

export function createSchool(env: Pick<Env, 'page' | 'session'>, first: HubConfig): School {
  const config = signal(first)
  const wanted = signal(wantedClass(env))
  const roster = computed(() => rosterOf(config.value))
  const classes = computed(() => classesOf(roster.value))
  return {
    config,
    roster,
    classes,
    active: computed(() => findClass(classes.value, wanted.value)),
    choose(cls) {
      wanted.value = cls
      keepSelectedClass(env, cls)
    },
  }
}

function wantedClass(env: Pick<Env, 'page' | 'session'>): ClassEntry {
  const { searchParams } = env.page.address()
  const linked = { name: searchParams.get('c') ?? '', id: searchParams.get('cid') ?? '' }
  // One part of the link is enough to outrank the class kept for the tab: with c alone, the id
  // stays empty.
  return linked.name || linked.id ? linked : selectedClass(env)
}
