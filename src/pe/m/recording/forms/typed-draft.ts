import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env, Stop } from '../../../../kit/env/env.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import { type DraftForm, openDraft } from '../drafted-state.ts'

/** A draft that is typed into. What the teacher has entered stays on the screen, also on a full phone. */
export interface TypedDraft<State> {
  readonly now: ReadonlySignal<State>
  /** Why the phone could not keep the last change; empty while everything is kept. */
  readonly trouble: ReadonlySignal<string>
  /** Shows a key's work at once, and keeps it when the keys rest or the page is hidden. */
  type(next: State): void
  /** Shows it in any case, and keeps it now. */
  keep(next: State): void
  /** Shows it, and leaves the draft as it is: for what that draft stands for by now. */
  show(next: State): void
  /** False: it could not be kept, and nothing has changed. */
  change(next: State): boolean
  /** Removes the draft, unless another page has gone on with it, and shows `next`. */
  finish(next: State): void
}

/** `restMs` is for drafts with photos, which are too large to be written at every key. */
export function openTypedDraft<State>(
  env: Pick<Env, 'local' | 'clock' | 'page'>,
  drafts: FormDrafts,
  form: DraftForm<State>,
  restMs = 0,
): TypedDraft<State> {
  const stored = openDraft(env, drafts, form)
  const now = signal(stored.now.peek())
  let resting: Stop | undefined

  const keepTyped = () => {
    if (!resting) return
    resting()
    resting = undefined
    stored.add(now.peek())
  }
  const keep = (next: State) => {
    // First by itself: the text may fit where a photo does not.
    keepTyped()
    now.value = next
    stored.add(next)
  }

  env.page.on('pagehide', keepTyped)
  env.page.on('visibilitychange', keepTyped)
  return {
    now,
    trouble: stored.trouble,
    keep,
    type(next) {
      if (!restMs) return keep(next)
      now.value = next
      resting?.()
      resting = env.clock.after(restMs, keepTyped)
    },
    show(next) {
      now.value = next
    },
    change(next) {
      keepTyped()
      if (!stored.change(next)) return false
      now.value = next
      return true
    },
    finish(next) {
      stored.finish(next)
      now.value = next
    },
  }
}
