import { signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import { inGroups } from '../../../../kit/group-by.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { isForgotten } from '../../hub/outbox/receipts/forgotten.ts'
import type { BusinessReceipt, SubmitResult } from '../../hub/records.ts'
import { draftIds } from '../../recording/draft-ids.ts'
import { PageEnded, type PageLife } from '../../recording/page-life.ts'
import { createHandOver } from '../../recording/sending/hand-over.ts'
import type { Outgoing } from '../../recording/sending/outgoing.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import type { MeetMessage } from './form.ts'
import { type MeetMarker, readMarker, type StoredMarker } from './standing.ts'
import type { MeetObject } from './tasks.ts'

const KIND = 'meet'
/** The hub asks for no more. */
const RECEIPTS_AT_ONCE = 100

export interface MarkerDeps {
  env: Env
  hub: Pick<MHub, 'submit' | 'receipt' | 'refreshReceipts'>
  drafts: FormDrafts
  life: PageLife
}

/** The submissions of this teacher for this computer, one an object. */
export function openMarkers(deps: MarkerDeps) {
  const { env, hub, drafts } = deps
  const scope = deps.life.binding.formScope
  const handOver = createHandOver(env, deps)
  const changes = signal(0)
  env.page.listen('pe-m-hub', () => {
    changes.value++
  })
  const textOf = (id: string) => env.local.get(drafts.key(KIND, id, scope))
  const all = () =>
    draftIds(env, drafts, { kind: KIND, scope }).flatMap((id) => {
      const marker = readMarker(textOf(id))
      return typeof marker === 'object' ? [{ id, ...marker }] : []
    })
  const write = (id: string, marker: object) => {
    drafts.write(KIND, id, marker, scope)
    changes.value++
  }
  const remove = (id: string) => {
    drafts.clear(KIND, id, scope)
    changes.value++
  }

  async function give(id: string, revision: unknown, outgoing: Outgoing): Promise<SubmitResult> {
    const reply = await handOver.give(outgoing.type, outgoing, { meta: outgoing.meta })
    try {
      write(id, { revision, qid: outgoing.qid })
    } catch {
      // The marker holds the number already, and giving its record again does no harm.
    }
    return reply
  }

  return {
    textOf,
    remove,
    /** Both follow this page's changes, and the computer's news, when they are read while drawing. */
    of(id: string): StoredMarker {
      changes.value
      return readMarker(textOf(id))
    },
    receiptOf(marker: StoredMarker): BusinessReceipt | null {
      changes.value
      return typeof marker === 'object' && marker.qid ? hub.receipt(marker.qid) : null
    },
    /** The outbox has had the result, and a full phone has given up the receipt of its booking. */
    isForgotten: ({ qid, outgoing }: MeetMarker) => qid !== '' && !outgoing && isForgotten(env, qid),

    /** Locks the object, then hands its result over. When that fails, the object is free again. */
    async submit({ markerId, revision, label }: MeetObject, message: MeetMessage): Promise<SubmitResult> {
      if (textOf(markerId) !== null) throw new Error('提交状态已变化，请先核对待传记录')
      const outgoing = { ...handOver.number(), ...message, meta: { n: 1, label } }
      write(markerId, { revision, qid: outgoing.qid, outgoing })
      const written = textOf(markerId)
      try {
        return await give(markerId, revision, outgoing)
      } catch (error) {
        if (!(error instanceof PageEnded) && textOf(markerId) === written) remove(markerId)
        throw error
      }
    },

    /** Hands over what was on its way to the outbox when the app ended. What fails waits for the next call. */
    async finishInterrupted(): Promise<void> {
      for (const { id, revision, outgoing } of all()) {
        if (outgoing) await give(id, revision, outgoing).catch(() => undefined)
      }
    },

    /**
     * Asks the computer what became of the submissions that it is not known to have booked. Its tasks tell of a booking
     * too, and without the receipt that reads as somebody else's change.
     */
    async askReceipts(): Promise<void> {
      const open = all().filter(({ qid }) => qid && hub.receipt(qid)?.state !== 'committed')
      for (const some of inGroups(open, RECEIPTS_AT_ONCE)) {
        await hub.refreshReceipts(some.map(({ qid }) => qid))
      }
    },
  }
}
