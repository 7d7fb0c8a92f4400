import { type ReadonlySignal, type Signal, signal } from '@preact/signals'
import { fieldsOf, textOf } from '../../../../kit/plain-data.ts'
import type { SchoolClass } from '../../../api/endpoints/classes.ts'
import { EVENT_LABELS } from '../../../catalogue/sports.ts'
import { type AppStorage, ifStorageAllows } from '../../../identity/app-storage.ts'
import type { Current } from '../../../identity/people.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { createWriteSlot, type WriteSlot } from '../../../page-kit/slots.ts'
import { createNotices, type Notices } from './notices.ts'

export type Mode = 'list' | 'batch' | 'manual' | 'edit' | 'faceWizard'

/** One showing of one of the page's screens. A reply that comes after it has ended changes no later one. */
export interface View {
  mode: Mode
  current: Current
  write: WriteSlot
}

/** What all screens of the roster share, for one coach at one school. */
export interface Sitting {
  current: Current
  view: ReadonlySignal<View>
  show(mode: Mode): void
  /** Why the last write failed; it stays until the coach has seen it. */
  error: Signal<string>
  notices: Notices
  classes: Signal<readonly SchoolClass[]>
  reload(): Promise<void>
}

export interface BatchPrefs {
  event: string
  className: string
}

const PREFS_KEY = 'rosterBatchPrefs'

export function createSitting(services: PageServices, current: Current): Sitting {
  const { store, device, env } = services
  const view: Signal<View> = signal(viewOf('list'))
  const error = signal('')
  let listTop = 0

  function viewOf(mode: Mode): View {
    const holds = () => current() && view.peek() === own
    const own: View = { mode, current: holds, write: createWriteSlot(holds) }
    return own
  }

  function show(mode: Mode): void {
    if (view.peek().mode === 'list') listTop = device.scrollTop()
    view.value = viewOf(mode)
    error.value = ''
    env.clock.frame(() => device.scrollTo(mode === 'list' ? listTop : 0))
  }

  return {
    current,
    view,
    show,
    error,
    notices: createNotices(services, current),
    classes: signal([]),
    reload: () => store.fetchAthletes(true),
  }
}

/** The event and class of the athletes that were added last. */
export function readBatchPrefs(storage: AppStorage): BatchPrefs {
  const { event, className } = fieldsOf(storage.get(PREFS_KEY))
  return { event: textOf(event) in EVENT_LABELS ? textOf(event) : 'sprint', className: textOf(className) }
}

export function keepBatchPrefs(storage: AppStorage, { event, className }: BatchPrefs): void {
  ifStorageAllows(() => storage.set(PREFS_KEY, { event, className: className.trim() }))
}
