import { type ReadonlySignal, signal } from '@preact/signals'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { HubError } from '../../../hub/hub-error.ts'
import type { MHub, TransferSource } from '../../../hub/mhub-api.ts'
import type { LocalRosterEntry, OwnerIds } from '../../../hub/records.ts'
import type { LocalTransfer, LocalTransferBatch } from '../../../hub/transfer/envelope.ts'
import type { Message } from '../messages.ts'
import type { Teacher } from '../teacher.ts'

export interface Offer {
  roster: readonly LocalRosterEntry[]
  entries: readonly TransferSource[]
  /** How many of them the computer that they were made for has received: they may end in the books of both. */
  receivedThere?: number
}

/** One way on which records reach the computer without its inbox. */
export interface Road {
  /** What could go at this moment. */
  offer(): Offer
  /** Asks the app anew who the teacher is, and holds on to the answer until all is sent. */
  fixesOwner?: true
  /** The teacher ticks each record that is to go. */
  picks?: true
  /** The types in the order in which they go; without it all go together. */
  order?: readonly string[]
  /** Compares the whole list before each batch, and not only teacher and computer. */
  comparesEach?: true
  stage(batch: LocalTransferBatch, onPart: (done: number, total: number) => void): Promise<unknown>
  progress?(step: Step): string
  texts: {
    nothing: string
    unreadable: string
    confirmFirst: string
    pickFirst?: string
    /** Something has changed since the teacher looked. */
    changed: string
    changedMidway: string
    failed: string
    sent(count: { batches: number; entries: number }): string
  }
}

export interface Step {
  type: string
  batch: number
  batches: number
  /** Parts of this batch that the computer has acknowledged. */
  parts?: { done: number; total: number }
}

/** What the teacher has looked at, and what became of it. */
export interface Review {
  offer?: Offer
  confirmed: boolean
  picked: ReadonlySet<string>
  /** Why there is nothing to look at, or what came of sending. */
  message?: Message
  /** Everything of it lies before the computer. */
  sent?: true
}

/** One list for the teacher to look through, confirm and send. */
export interface Transfer {
  /** Only the app hands records over. In a plain browser the teacher can look, and nothing more. */
  canSend(): boolean
  readonly review: ReadonlySignal<Review | undefined>
  readonly looking: ReadonlySignal<boolean>
  /** Shows what could go now in place of what was shown before. */
  look(): Promise<void>
  /** The teacher looks it through for the present computer, or is about to. */
  isOpen(): boolean
  /** It was sent, and nothing has been ticked since. */
  isDone(): boolean
  /** Whether the list is still what the teacher sees, for the same teacher and computer. */
  isAsSeen(): boolean
  confirm(confirmed: boolean): void
  pick(qid: string, picked: boolean): void
  send(): Promise<void>
  /** Takes the list away; the text stays in its place. */
  close(text?: string): void
}

export interface TransferDesk {
  /** The list that is being sent: one at a time. */
  readonly sending: ReadonlySignal<Transfer | undefined>
  open(road: Road): Transfer
}

export interface DeskDeps {
  insideApp(): boolean
  hub: Pick<MHub, 'verifyNativeAccount' | 'verifiedOwner' | 'formScope'>
  teacher: Teacher
  pack: LocalTransfer['createBatches']
  /** The phone's records stand differently now. */
  repaint(): void
}

/**
 * Nothing goes that the teacher has not seen: before each group the list must still be the reviewed one, for
 * the same teacher, school and computer. The phone keeps every record that it sends.
 */
export function createTransferDesk({ insideApp, hub, teacher, pack, repaint }: DeskDeps): TransferDesk {
  const sending = signal<Transfer>()

  const open = (road: Road): Transfer => {
    const { texts } = road
    const review = signal<Review>()
    const looking = signal(false)
    let seen: { scope: string; list: string; owner: OwnerIds | undefined } | undefined

    const change = (changes: Partial<Review>) => {
      if (review.value) review.value = { ...review.value, ...changes }
    }
    const close = (text?: string, tone?: Message['tone']) => {
      seen = undefined
      const message = text ? { text, ...(tone && { tone }) } : undefined
      review.value = message && { confirmed: false, picked: new Set(), message }
    }
    const isAsSeen = (whole = true) => {
      try {
        return seen?.scope === hub.formScope() && (!whole || seen.list === JSON.stringify(road.offer()))
      } catch {
        return false
      }
    }
    const isDone = () => {
      const { sent, message, confirmed, picked } = review.value ?? {}
      return sent === true || (message?.tone === 'ok' && !confirmed && picked?.size === 0)
    }
    const requireSeen = async (text: string, whole?: boolean) => {
      await teacher.same()
      if (isAsSeen(whole)) return
      seen = undefined
      throw new HubError(text)
    }

    const sendAll = async (roster: Offer['roster'], groups: (readonly TransferSource[])[]) => {
      let batches = 0
      for (const group of groups) {
        await requireSeen(texts.changed)
        const packed = await pack(roster, group, seen?.owner ?? hub.verifiedOwner())
        for (const [at, batch] of packed.entries()) {
          await requireSeen(texts.changedMidway, road.comparesEach === true)
          const tell = (parts?: Step['parts']) => {
            const step = { type: group[0]?.type ?? '', batch: at + 1, batches: packed.length }
            const text = road.progress?.({ ...step, ...(parts && { parts }) })
            if (text) change({ message: { text } })
          }
          tell()
          await road.stage(batch, (done, total) => tell({ done, total }))
          batches += 1
        }
      }
      return batches
    }

    const transfer: Transfer = {
      canSend: insideApp,
      review,
      looking,
      isOpen: () => looking.value || (review.value?.offer !== undefined && !isDone() && isAsSeen(false)),
      isDone,
      isAsSeen: () => isAsSeen(),
      close,
      confirm: (confirmed) => change({ confirmed }),
      pick(qid, picked) {
        const all = new Set(review.value?.picked)
        if (picked) all.add(qid)
        else all.delete(qid)
        change({ picked: all })
      },

      async look() {
        if (sending.value || looking.value) return
        close()
        looking.value = true
        try {
          if (road.fixesOwner) await teacher.unbroken(() => hub.verifyNativeAccount(true))
          const offer = road.offer()
          if (offer.roster.length + offer.entries.length === 0) return close(texts.nothing)
          const owner = road.fixesOwner && hub.verifiedOwner()
          seen = { scope: hub.formScope(), list: JSON.stringify(offer), owner }
          review.value = { offer, confirmed: false, picked: new Set() }
        } catch (error) {
          close(errorText(error, texts.unreadable), 'bad')
        } finally {
          looking.value = false
        }
      },

      async send() {
        const { offer, confirmed, picked, sent } = review.value ?? {}
        if (!offer || sent || sending.value) return
        const refuse = (text = '') => change({ message: { text, tone: 'bad' } })
        if (!confirmed) return refuse(texts.confirmFirst)
        const entries = road.picks ? offer.entries.filter(({ qid }) => picked?.has(qid)) : offer.entries
        if (road.picks && entries.length === 0) return refuse(texts.pickFirst)
        sending.value = transfer
        try {
          const batches = await sendAll(offer.roster, groupsOf(entries, road.order))
          const message = { text: texts.sent({ batches, entries: entries.length }), tone: 'ok' } as const
          // Of a list to pick from, others may follow.
          change({ message, confirmed: false, picked: new Set(), ...(!road.picks && { sent: true }) })
          repaint()
        } catch (error) {
          const text = errorText(error, texts.failed)
          // A list that is no longer true has to be looked at again.
          if (seen) refuse(text)
          else close(text, 'bad')
        } finally {
          sending.value = undefined
        }
      },
    }
    return transfer
  }

  return { sending, open }
}

function groupsOf(entries: Offer['entries'], order: Road['order']): (readonly TransferSource[])[] {
  if (!order) return [entries]
  return order
    .map((type) => entries.filter((entry) => entry.type === type))
    .filter((group) => group.length > 0)
}
