import { type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { type DraftedState, openDraft, putAside } from '../../../recording/drafted-state.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import type { LessonContext } from '../../../shell/lessons/resolution.ts'
import { type ConfirmedCall, readConfirmed } from '../lesson/record.ts'
import { NO_MARKS, type Pupil } from '../marking/marks.ts'
import { draftIdOf, draftOf, noticeOf, type Restored, type RollCall, restore } from './draft.ts'

/** The roll call on the screen, as the phone has it. */
export interface Work extends DraftedState<RollCall> {
  readonly draft: { kind: string; id: string; scope: string }
  /** What came of an earlier visit. */
  readonly notice: Signal<string>
  /** An earlier version of the page left it behind, and the computer may have it already. */
  readonly legacy: ReadonlySignal<boolean>
  /** The lesson's roll call, once the computer has it in its books. */
  readonly confirmed: ReadonlySignal<ConfirmedCall | undefined>
  /** Whether the phone has a draft of it. Without one nothing was begun. */
  isKept(): boolean
  /** Begins the next roll call. False: this one could not be cleared, and stays. */
  startAnew(): boolean
  /** Looks whether the lesson's roll call is confirmed by now. */
  readConfirmation(): void
  /** Puts aside what an earlier version left behind. */
  dropLegacy(): void
}

interface Deps {
  env: Pick<Env, 'local' | 'clock'>
  hub: Pick<MHub, 'localDate' | 'ownedKey' | 'receipt'>
  drafts: FormDrafts
  life: PageLife
  rosterKey: string
  pupils: readonly Pupil[]
  lesson: LessonContext | undefined
}

export function openWork({ env, hub, drafts, life, rosterKey, pupils, lesson }: Deps): Work {
  const draft = { kind: 'rollcall', id: draftIdOf(rosterKey, lesson), scope: life.binding.formScope }
  const fresh = (): RollCall => ({ date: lesson?.date ?? hub.localDate(), marks: NO_MARKS, submission: null })
  const confirmation = () => lesson && readConfirmed(env, hub, lesson)

  let found: Restored | undefined
  const state = openDraft<RollCall>(env, drafts, {
    ...draft,
    fresh: fresh(),
    read(stored) {
      found = restore(stored, pupils)
      return found?.call
    },
    write: (call) => draftOf(call, pupils),
  })
  const notice = signal(noticeOf(found, state.movedAside, hub.localDate()))
  const legacy = signal(found?.legacy === true)
  const confirmed = signal(confirmation())

  const startAnew = () => {
    if (!state.finish(fresh())) return false
    legacy.value = false
    notice.value = ''
    return true
  }

  return {
    ...state,
    draft,
    notice,
    legacy,
    confirmed,
    isKept: () => drafts.read(draft.kind, draft.id, draft.scope) !== null,
    startAnew,
    readConfirmation() {
      confirmed.value = confirmation()
    },
    dropLegacy() {
      if (!life.holds() || !legacy.peek()) return
      putAside(drafts, draft, drafts.read(draft.kind, draft.id, draft.scope), env.clock.now())
      startAnew()
    },
  }
}
