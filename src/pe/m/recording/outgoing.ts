import type { Env } from '../../../kit/env/env.ts'
import { fieldsOf } from '../../../kit/plain-data.ts'
import type { MHub } from '../hub/mhub-api.ts'
import type { SubmitMeta } from '../hub/records.ts'
import { createFormDrafts } from '../shell/drafts/store.ts'
import { draftIds } from './draft-ids.ts'
import { createHandOver, type NumberedRecord } from './hand-over.ts'

/** A record on its way to the outbox, kept whole as its draft's `outgoing`, so that any page can hand it over. */
export interface Outgoing extends NumberedRecord<object> {
  type: string
  meta: SubmitMeta
  /** Another page has handed it over. It is not given again: the teacher may have deleted it there since. */
  given?: true
}

/** The kinds of draft that keep an `outgoing`. */
const KINDS = ['team', 'meet']

/** Nothing for a draft that has no record on its way. */
export function outgoingOf(draft: unknown): Outgoing | undefined {
  const { outgoing } = fieldsOf(draft)
  const { qid, type } = fieldsOf(outgoing)
  return typeof qid === 'string' && typeof type === 'string' ? (outgoing as Outgoing) : undefined
}

/**
 * Hands over what was on its way to the outbox when the app ended, for its own page may not open again for weeks.
 * That page clears up its draft when it does. Never fails: what cannot be given now stays where it is.
 */
export async function giveInterrupted(
  env: Pick<Env, 'clock' | 'random' | 'local'>,
  hub: Pick<MHub, 'submit' | 'receipt' | 'formScope' | 'submissionBinding'>,
): Promise<void> {
  try {
    const binding = hub.submissionBinding()
    const scope = binding.formScope
    const drafts = createFormDrafts(env, hub)
    // Nothing is shown, and the hub refuses a record of another teacher or computer.
    const handOver = createHandOver(env, { hub, life: { binding, wait: (work) => work } })

    const give = async (kind: string, id: string) => {
      const outgoing = outgoingOf(drafts.read(kind, id, scope))
      if (!outgoing || outgoing.given) return
      await handOver.give(outgoing.type, outgoing, { meta: outgoing.meta, localFirst: true })
      const draft = fieldsOf(drafts.read(kind, id, scope))
      if (outgoingOf(draft)?.qid !== outgoing.qid) return
      drafts.write(kind, id, { ...draft, outgoing: { ...outgoing, given: true } }, scope)
    }
    for (const kind of KINDS) {
      for (const id of draftIds(env, drafts, { kind, scope })) await give(kind, id).catch(() => undefined)
    }
  } catch {
    // Teacher or computer is not known yet, and so neither are their drafts.
  }
}
