import type { Env } from '../../../kit/env/env.ts'
import type { FormDrafts } from '../shell/drafts/store.ts'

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
