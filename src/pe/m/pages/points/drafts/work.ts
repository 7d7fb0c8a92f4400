import { batch, computed, type ReadonlySignal, signal } from '@preact/signals'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { SubmissionBinding } from '../../../hub/records.ts'
import { sameBinding } from '../../../recording/sending/same-binding.ts'
import { NO_DRAFT, type PointsDraft } from './format.ts'
import { NOT_SAVED, type Shelf } from './shelf.ts'

/**
 * The draft on the screen: the stored one, and on top of it what this page has not saved yet. A save makes the
 * same changes to whatever is stored by then, so two pages of one class never overwrite each other.
 */
export interface Work {
  readonly id: string
  readonly draft: ReadonlySignal<PointsDraft>
  /** Something is on the screen only. */
  readonly unsaved: ReadonlySignal<boolean>
  /** Why the last save failed; empty after one that did not. */
  readonly failure: ReadonlySignal<string>
  /** Shows the change at once and saves it. `saved` is called after its read-back, however many tries that takes. */
  keep(change: (draft: PointsDraft) => PointsDraft, saved?: () => void): void
  /** Saves what is not saved yet. Never fails. */
  save(): Promise<void>
}

interface Change {
  apply(draft: PointsDraft): PointsDraft
  saved: (() => void) | undefined
}

interface Deps {
  shelf: Shelf
  id: string
  binding: SubmissionBinding
  /** What every save notes of the page. */
  setting(): Pick<PointsDraft, 'date' | 'dateSelectedOn' | 'ruleId' | 'ids'>
}

export function openWork({ shelf, id, binding, setting }: Deps): Work {
  const changes = signal<readonly Change[]>([])
  const failure = signal('')
  const stored = computed(() => shelf.drafts.value.get(id) ?? NO_DRAFT)
  const applied = (list: readonly Change[], draft: PointsDraft) =>
    list.reduce((so, { apply }) => apply(so), draft)

  const save = async () => {
    try {
      const kept = await shelf.locked(({ write }) => {
        const list = changes.peek()
        if (list.length === 0) return list
        const draft = shelf.read(id)
        if (draft.journal && !sameBinding(draft.journal.binding, binding)) {
          throw new Error('原电脑绑定已变化，请回原电脑核对')
        }
        batch(() => {
          write(id, { ...applied(list, draft), ...setting() })
          changes.value = []
          failure.value = ''
        })
        return list
      })
      for (const { saved } of kept) saved?.()
    } catch (error) {
      // An earlier save may have taken this one's changes along.
      if (changes.peek().length > 0) failure.value = errorText(error, NOT_SAVED)
    }
  }

  return {
    id,
    draft: computed(() => applied(changes.value, stored.value)),
    unsaved: computed(() => changes.value.length > 0),
    failure,
    save,
    keep(apply, saved) {
      changes.value = [...changes.peek(), { apply, saved }]
      void save()
    },
  }
}
