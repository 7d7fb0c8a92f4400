import { computed, type ReadonlySignal, signal } from '@preact/signals'
import { attempt } from '../../../../../kit/attempt.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../../kit/plain-data.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Say } from '../../../recording/messages.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { Verdict } from '../../../recording/sending/receipts.ts'
import { sameBinding } from '../../../recording/sending/same-binding.ts'
import type { LeaveLedger } from '../leave/ledger.ts'
import type { FollowCalls, GiveCall } from '../records/give.ts'
import { identityFault, numbered, type SentRollCall } from '../records/message.ts'
import { type LeftCall, readLeft, readUnsent, type UnsentWorld } from './unsent.ts'

export interface LeftCalls {
  /**
   * The newest of those that were marked and never handed in, or that the computer refused. One at a time: the class
   * itself must stay in sight.
   */
  next: ReadonlySignal<LeftCall | undefined>
  /** Hands it in for its own day. */
  submit(left: LeftCall): Promise<void>
  /** The teacher does not want it. */
  drop(left: LeftCall): void
}

interface Deps extends UnsentWorld {
  env: Pick<Env, 'local' | 'clock'>
  hub: UnsentWorld['hub'] & Pick<MHub, 'queuedText' | 'snack'>
  life: PageLife
  handOver: HandOver
  give: GiveCall
  followCalls: FollowCalls
  ledger: LeaveLedger
  news: ReadonlySignal<number>
  verdict(call: SentRollCall): Verdict
  say: Say
}

const REST_MS = 1000
const SAID_MS = 4000

export function followLeftCalls(deps: Deps): LeftCalls {
  const { env, hub, drafts, life, work, handOver, ledger, news, verdict, say } = deps
  const { kind, scope } = work.draft
  const found = signal<readonly LeftCall[]>([])
  /** Number of the one that could not be handed over just now. */
  let failed = ''
  let decidedAt = Number.NEGATIVE_INFINITY

  const look = () => {
    found.value = readUnsent(deps)
  }

  const fits = ({ binding }: SentRollCall) => sameBinding(binding, life.binding)
  /** One with a number that fits this computer is handed over by itself, unless that has just failed. */
  const isLeft = ({ submission }: LeftCall) => {
    if (!submission) return true
    if (handOver.has(submission)) return verdict(submission) === 'failed'
    return submission.qid === failed || !fits(submission)
  }

  /** Where one has gone the next takes its place, and must not get the second of two quick taps. */
  const mayDecide = () => {
    const now = env.clock.monotonic()
    if (!life.holds() || now - decidedAt < REST_MS) return false
    decidedAt = now
    return true
  }

  const handIn = async ({ id, call, submission, refused }: LeftCall) => {
    const sent = submission && !refused && fits(submission) ? submission : numbered(handOver.number(), call)
    drafts.write(kind, id, { ...fieldsOf(drafts.read(kind, id, scope)), submission: sent }, scope)
    if (submission) ledger.forget(submission)
    const reply = await deps.give(sent, id).catch((error) => {
      failed = sent.qid
      throw error
    })
    attempt(() => ledger.record(sent))
    const subject = `${call.date} 的点名`
    say('ok', reply.queued ? hub.queuedText(subject, reply) : `${subject}已发到电脑`, { ms: SAID_MS })
  }

  deps.followCalls(look)
  return {
    next: computed(() => {
      news.value
      return found.value.find(isLeft)
    }),
    async submit({ id }) {
      if (!mayDecide()) return
      // Another page may have dealt with it since.
      const left = readLeft(deps, id)
      if (left && isLeft(left)) {
        const fault = identityFault(left.call.pupils)
        if (fault) return say('warn', fault)
        try {
          await handIn(left)
        } catch (error) {
          if (error instanceof PageEnded) return
          say('warn', `还没交上去，手机里的点名还在：${errorText(error)}`)
        }
      }
      look()
    },
    drop({ id, call: { date }, submission }) {
      if (!mayDecide()) return
      const stored = drafts.read<object>(kind, id, scope)
      drafts.clear(kind, id, scope)
      if (submission) ledger.forget(submission)
      look()
      const bringBack = () => {
        // The class's own draft may hold the next roll call by now.
        const isFree = drafts.read(kind, id, scope) === null
        if (life.holds() && stored && isFree) drafts.write(kind, id, stored, scope)
        look()
      }
      hub.snack(`${date} 没提交的点名已删除`, { onClick: bringBack })
    },
  }
}
