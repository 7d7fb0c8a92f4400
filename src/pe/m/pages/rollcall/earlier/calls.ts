import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { openDraft } from '../../../recording/drafted-state.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { isWaiting, type Verdict } from '../../../recording/sending/receipts.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import type { LeaveLedger } from '../leave/ledger.ts'
import { sent as readSent } from '../records/draft.ts'
import type { GiveCall } from '../records/give.ts'
import type { SentRollCall } from '../records/message.ts'

/** More than a class has roll calls in a week; the outbox keeps all of them in any case. */
const MOST_CALLS = 20

export interface EarlierCalls {
  /** Those that the computer refused, or booked as something else: they need the teacher. */
  troubled: ReadonlySignal<{ call: SentRollCall; verdict: Verdict }[]>
  /** Follows the roll call from now on. False: it could not be noted, and stays where it is. */
  take(call: SentRollCall): boolean
  /** Sends a refused one again, as a new record with the same marks. */
  repeat(call: SentRollCall): void
  /** The teacher has dealt with it on the computer. */
  drop(call: SentRollCall): void
  settle(): void
  /** Numbers of those that the computer has not decided on. */
  open(): string[]
}

interface Deps {
  env: Pick<Env, 'local' | 'clock'>
  drafts: FormDrafts
  life: PageLife
  handOver: HandOver
  give: GiveCall
  ledger: LeaveLedger
  id: string
  verdict(call: SentRollCall): Verdict
}

/**
 * Roll calls of the class that are on their way while the next one is taken. Whatever becomes of them touches
 * no mark on the screen.
 */
export function followEarlierCalls(deps: Deps): EarlierCalls {
  const { env, drafts, life, handOver, ledger, id, verdict } = deps
  const troubled = signal<{ call: SentRollCall; verdict: Verdict }[]>([])
  const calls = openDraft<readonly SentRollCall[]>(env, drafts, {
    kind: 'rollcall-sent',
    id,
    scope: life.binding.formScope,
    fresh: [],
    read: (stored) => {
      const { sent } = Object(stored) as { sent?: unknown }
      return Array.isArray(sent) ? sent.flatMap((call) => readSent(call) ?? []) : undefined
    },
    write: (sent) => ({ version: 1, sent }),
  })
  const without = ({ qid }: SentRollCall) => calls.now.peek().filter((call) => call.qid !== qid)
  const keep = (next: readonly SentRollCall[]) =>
    next.length > 0 ? calls.change(next.slice(-MOST_CALLS)) : calls.finish([])

  const give = (call: SentRollCall) => {
    deps
      .give(call, id)
      .then(() => {
        settle()
        ledger.record(call)
      })
      // It stays in the list, and is handed over when the page opens the next time.
      .catch(() => undefined)
  }

  const settle = () => {
    if (!life.holds()) return
    const now = calls.now.peek().map((call) => ({ call, verdict: verdict(call) }))
    const open = now.filter((each) => each.verdict !== 'committed')
    if (open.length < now.length) keep(open.map(({ call }) => call))
    const next = open.filter((each) => each.verdict === 'failed' || each.verdict === 'unknown')
    if (next.length > 0 || troubled.peek().length > 0) troubled.value = next
  }

  for (const call of calls.now.peek()) if (!handOver.has(call)) give(call)
  settle()
  return {
    troubled,
    settle,
    take(call) {
      if (!keep([...without(call), call])) return false
      if (!handOver.has(call)) give(call)
      return true
    },
    repeat(call) {
      const number = handOver.number()
      const payload = { ...call.payload, submission_id: number.qid }
      const again = { ...call, ...number, payload, notEnqueued: false }
      if (!keep([...without(call), again])) return
      ledger.forget(call)
      give(again)
      settle()
    },
    drop(call) {
      keep(without(call))
      settle()
    },
    open: () =>
      calls.now
        .peek()
        .filter((call) => isWaiting(verdict(call)))
        .map(({ qid }) => qid),
  }
}
