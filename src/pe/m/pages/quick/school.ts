import { computed, type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { HubConfig } from '../../hub/records.ts'
import { type ClassEntry, classesOf, findClass, type Pupil, rosterOf } from './classes.ts'

const NAME_KEY = 'pe-m-selected-class'
const ID_KEY = 'pe-m-selected-class-id'

/** Whom the page knows, and for which class it works. */
export interface School {
  readonly config: Signal<HubConfig>
  readonly roster: ReadonlySignal<Pupil[]>
  readonly classes: ReadonlySignal<ClassEntry[]>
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
      try {
        env.session.set(NAME_KEY, cls.name)
        env.session.set(ID_KEY, cls.id)
      } catch {
        // The next page gets the class in its address.
      }
    },
  }
}

function wantedClass({ page, session }: Pick<Env, 'page' | 'session'>): ClassEntry {
  const { searchParams } = page.address()
  const linked = { name: searchParams.get('c') ?? '', id: searchParams.get('cid') ?? '' }
  if (linked.name || linked.id) return linked
  return { name: session.get(NAME_KEY) ?? '', id: session.get(ID_KEY) ?? '' }
}
