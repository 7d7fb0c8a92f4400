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
  const [prefix = ''] = drafts.key(kind, '\n', scope).split('\n')
  for (const key of local.keys()) {
    if (!key.startsWith(prefix)) continue
    const id = key.slice(prefix.length)
    if (id !== except && isSettled(drafts.read(kind, id, scope))) drafts.clear(kind, id, scope)
  }
}
