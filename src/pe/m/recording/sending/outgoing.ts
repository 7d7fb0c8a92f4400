import type { Env } from '../../../../kit/env/env.ts'
import { type Fields, fieldsOf, isMap, isSet, listOf, textOf } from '../../../../kit/plain-data.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { MessageType, SubmitMeta } from '../../hub/records.ts'
import { createFormDrafts } from '../../shell/drafts/store.ts'
import { draftIds } from '../draft-ids.ts'
import { createHandOver, type HandOver, type NumberedRecord } from './hand-over.ts'

/** A record on its way to the outbox, kept whole as its draft's `outgoing`, so that any page can hand it over. */
export interface Outgoing extends NumberedRecord<object> {
  type: MessageType
  meta: SubmitMeta
}

interface Draft {
  read(): Fields
  write(draft: object): void
}

/** The kinds of draft that keep an `outgoing`. */
const KINDS = ['team', 'meet']

/** The kinds of draft that list records of their own type as `unsent`, oldest first. */
const LISTING_KINDS = ['final', 'entrance'] as const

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
    const draftsOf = (kind: string): Draft[] =>
      draftIds(env, drafts, { kind, scope }).map((id) => ({
        read: () => fieldsOf(drafts.read(kind, id, scope)),
        write: (draft) => drafts.write(kind, id, draft, scope),
      }))

    for (const draft of KINDS.flatMap(draftsOf)) await giveOutgoing(handOver, draft).catch(() => undefined)
    for (const kind of LISTING_KINDS) {
      // A void would strike the results that had overtaken it.
      if (kind === 'final' && draftsOf('final-void').some(holdsUnsentVoid)) continue
      for (const draft of draftsOf(kind)) await giveUnsent(handOver, draft, kind).catch(() => undefined)
    }
  } catch {
    // Teacher or computer is not known yet, and so neither are their drafts.
  }
}

async function giveOutgoing(handOver: HandOver, { read, write }: Draft): Promise<void> {
  const outgoing = outgoingOf(read())
  if (!outgoing || outgoing.given) return
  await handOver.give(outgoing.type, outgoing, { meta: outgoing.meta, localFirst: true })
  const draft = read()
  if (outgoingOf(draft)?.qid === outgoing.qid) write({ ...draft, outgoing: { ...outgoing, given: true } })
}

async function giveUnsent(handOver: HandOver, { read, write }: Draft, type: MessageType): Promise<void> {
  const found = read()
  // Only its own page can tell whether a test task still has the rules that it was filled under.
  if (isSet(found['taskRevision'])) return
  for (const record of unsentOf(found).filter(({ given }) => !given)) {
    const { className, rows, itemName, project_name } = record.payload
    const meta = {
      cls: textOf(className),
      n: listOf(rows).length || 1,
      label: textOf(itemName ?? project_name),
    }
    await handOver.give(type, record, { meta, localFirst: true })
    const draft = read()
    const unsent = unsentOf(draft)
    if (!unsent.some(({ qid }) => qid === record.qid)) return
    write({ ...draft, unsent: unsent.map((one) => (one.qid === record.qid ? { ...one, given: true } : one)) })
  }
}

function holdsUnsentVoid({ read }: Draft): boolean {
  return listOf(read()['voids']).some((request) => !fieldsOf(request)['queued'])
}

function unsentOf(draft: Fields): NumberedRecord[] {
  return listOf(draft['unsent']).filter((one): one is NumberedRecord => {
    const { qid, payload } = fieldsOf(one)
    return typeof qid === 'string' && isMap(payload)
  })
}
