import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { randomText } from '../../../../kit/text/random-text.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { LocalRosterEntry } from '../../hub/records.ts'
import type { PageLife } from '../../recording/page-life.ts'
import { PE_M_ROSTER_IMPORT } from './rules/roster-import.ts'
import { countClasses, type RosterImportRow } from './rules/rows.ts'

/** The phone's own roster as this page reads and writes it. Other tabs write it too: every look is a fresh one. */
export interface RosterStore {
  /** The saved classes with their sizes. */
  readonly classes: ReadonlySignal<[name: string, count: number][]>
  all(): LocalRosterEntry[]
  rowsOf(className: string): LocalRosterEntry[]
  /** The form scope; empty while it cannot be read. */
  scope(): string
  /** Waits while the teacher is away, in the file chooser for instance, and has the account confirmed. */
  confirmTeacher(): Promise<void>
  /** Replaces the classes of these rows, in one write. Throws with the words for the teacher. */
  save(rows: readonly RosterImportRow[]): void
  recount(): void
}

interface Deps {
  hub: Pick<MHub, 'localRoster' | 'saveLocalRoster' | 'formScope' | 'verifyNativeAccount'>
  life: Pick<PageLife, 'wait'>
}

export function createRosterStore(env: Pick<Env, 'clock' | 'random'>, { hub, life }: Deps): RosterStore {
  const count = () => Object.entries(countClasses(hub.localRoster().map(classOf)))
  const classes = signal(count())
  const newUid = () => `L-${env.clock.now().toString(36)}-${randomText(env, 10)}`

  const store: RosterStore = {
    classes,
    all: hub.localRoster,
    rowsOf: (className) => hub.localRoster().filter((row) => classOf(row) === className),
    scope() {
      try {
        return hub.formScope()
      } catch {
        return ''
      }
    },
    async confirmTeacher() {
      await life.wait(Promise.resolve())
      await life.wait(hub.verifyNativeAccount())
    },
    save(rows) {
      hub.saveLocalRoster(PE_M_ROSTER_IMPORT.merge(hub.localRoster(), rows, newUid))
      store.recount()
    },
    recount() {
      classes.value = count()
    },
  }
  return store
}

const classOf = ({ className }: LocalRosterEntry) => className || '未分班'

/** What is said when a save has thrown. */
export function saveFailure(error: unknown): string {
  return `保存失败：${errorText(error, '请检查本机存储空间')}`
}
