import type { Env } from '../../../kit/env/env.ts'
import type { FormDrafts } from '../shell/form-drafts-store.ts'

/**
 * Removes the drafts of a kind whose work is all in the computer's books: most pages are left before the computer
 * has answered, and what nobody clears away fills the phone within a school year. Call it when the page is drawn.
 */
export function clearSettledDrafts(
  { local }: Pick<Env, 'local'>,
  drafts: FormDrafts,
  { kind, scope, except }: { kind: string; scope: string; except: string },
  isSettled: (draft: unknown) => boolean,
): void {
  for (const id of draftIds({ local }, drafts, { kind, scope })) {
    if (id !== except && isSettled(drafts.read(kind, id, scope))) drafts.clear(kind, id, scope)
  }
}

/** The ids of all drafts of a kind that the phone keeps for this teacher and computer. */
export function draftIds(
  { local }: Pick<Env, 'local'>,
  drafts: Pick<FormDrafts, 'key'>,
  { kind, scope }: { kind: string; scope: string },
): string[] {
  // No id holds a line break: before it ends what all keys of the kind begin with.
  const [prefix = ''] = drafts.key(kind, '\n', scope).split('\n')
  return local.keys().flatMap((key) => (key.startsWith(prefix) ? [key.slice(prefix.length)] : []))
}
