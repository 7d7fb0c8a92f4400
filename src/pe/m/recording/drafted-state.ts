import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../kit/env/env.ts'
import { errorText } from '../../../kit/text/error-text.ts'
import type { FormDrafts } from '../shell/drafts/store.ts'

/** A page's work, which is always in its draft as well: what the screen shows survives whatever happens. */
export interface DraftedState<State> {
  readonly now: ReadonlySignal<State>
  /** Why the phone could not keep the last change; empty while everything is kept. */
  readonly trouble: ReadonlySignal<string>
  /** What was stored here is no draft of this page, and was moved aside when it opened. */
  readonly movedAside: boolean
  /** Keeps the change and shows it. False: it could not be kept, and nothing has changed. */
  change(next: State): boolean
  /** For what nobody can repeat, such as a finish time: it is shown in any case, and kept with the next change. */
  add(next: State): boolean
  /** Removes the draft, whose work is safe elsewhere, and goes on with `next`. False: the draft is still there. */
  finish(next: State): boolean
}

export interface DraftForm<State> {
  kind: string
  id: string
  /** `formScope` of the page's binding: the page must not wander off with its draft to another computer. */
  scope: string
  /** What a stored draft stands for. Nothing: it is no draft of this page; it is moved aside, not lost. */
  read(draft: unknown): State | undefined
  /** The draft of a state. `before` is the one that it replaces: drafts with a revision count on from it. */
  write(state: State, before: unknown): object
  /** The state where there is no draft. */
  fresh: State
}

export const CHANGED_ELSEWHERE = '已在另一页面更新，请刷新后继续'

/** Opens the draft. A draft that another page has changed since is never overwritten. */
export function openDraft<State>(
  { local, clock }: Pick<Env, 'local' | 'clock'>,
  drafts: FormDrafts,
  form: DraftForm<State>,
): DraftedState<State> {
  const { kind, id, scope } = form
  const key = drafts.key(kind, id, scope)
  const found = drafts.read(kind, id, scope)
  const restored = found === null ? undefined : form.read(found)
  const movedAside = restored === undefined && local.get(key) !== null
  if (movedAside) {
    if (found !== null) putAside(drafts, form, found, clock.now())
    // A text that nobody can read is kept by the clearing itself.
    drafts.clear(kind, id, scope)
  }

  let known = local.get(key)
  let before: unknown = movedAside ? null : found
  const now = signal(restored ?? form.fresh)
  const trouble = signal('')

  const attempt = (work: () => void): boolean => {
    try {
      if (local.get(key) !== known) throw new Error(CHANGED_ELSEWHERE)
      work()
      known = local.get(key)
      trouble.value = ''
      return true
    } catch (error) {
      trouble.value = errorText(error, '手机存储不可用')
      return false
    }
  }
  const save = (next: State) =>
    attempt(() => {
      const draft = form.write(next, before)
      drafts.write(kind, id, draft, scope)
      before = draft
    })

  return {
    now,
    trouble,
    movedAside,
    change(next) {
      if (!save(next)) return false
      now.value = next
      return true
    },
    add(next) {
      const saved = save(next)
      now.value = next
      return saved
    },
    finish(next) {
      const gone = attempt(() => {
        drafts.clear(kind, id, scope)
        if (local.get(key) !== null) throw new Error('草稿未能清除')
        before = null
      })
      if (gone) now.value = next
      return gone
    },
  }
}

/** Keeps a draft that its page cannot go on with where nobody writes over it. */
export function putAside(
  drafts: FormDrafts,
  { kind, id, scope }: Pick<DraftForm<unknown>, 'kind' | 'id' | 'scope'>,
  draft: unknown,
  at: number,
): void {
  drafts.write(`${kind}-aside`, `${id}:${at.toString(36)}`, Object(draft), scope)
}
