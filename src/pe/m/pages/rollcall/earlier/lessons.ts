import { computed, type ReadonlySignal, signal } from '@preact/signals'
import { attempt } from '../../../../../kit/attempt.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf, listOf } from '../../../../../kit/plain-data.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import { standingCall } from '../../../recording/lesson-call.ts'
import type { Say } from '../../../recording/messages.ts'
import { onReturn } from '../../../recording/on-return.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { Verdict } from '../../../recording/sending/receipts.ts'
import { sameBinding } from '../../../recording/sending/same-binding.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { lessonOfIdentity, lessonSlot } from '../../../shell/lessons/resolution.ts'
import type { LeaveLedger } from '../leave/ledger.ts'
import type { Pupil } from '../marking/marks.ts'
import { draftIdOf, lessonOfDraft, restore } from '../records/draft.ts'
import {
  type CalledClass,
  identityFault,
  logEntry,
  numbered,
  type RollCallOf,
  type SentRollCall,
} from '../records/message.ts'
import type { Work } from '../records/work.ts'

/** The roll call of a lesson on an earlier day, whose page never opens again. */
export interface LeftCall {
  /** Of its draft. */
  id: string
  call: RollCallOf
  label: string
  submission: SentRollCall | null
  /** It was handed in, and the computer did not keep it. */
  refused: boolean
}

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

interface Deps {
  env: Pick<Env, 'local' | 'clock' | 'page'>
  hub: Pick<MHub, 'localDate' | 'ownedKey' | 'receipt' | 'queuedText' | 'snack'>
  drafts: FormDrafts
  life: PageLife
  place: CalledClass
  pupils: readonly Pupil[]
  rosterKey: string
  work: Pick<Work, 'draft'>
  handOver: HandOver
  ledger: LeaveLedger
  news: ReadonlySignal<number>
  verdict(call: SentRollCall): Verdict
  say: Say
}

const REST_MS = 1000
const SAID_MS = 4000

export function followLeftCalls(deps: Deps): LeftCalls {
  const { env, hub, drafts, life, place, pupils, work, handOver, ledger, news, verdict, say } = deps
  const { kind, scope, id: onScreen } = work.draft
  const ofClass = `${draftIdOf(deps.rosterKey)}:lesson:`
  const found = signal<readonly LeftCall[]>([])
  /** Number of the one that could not be handed over just now. */
  let failed = ''
  let decidedAt = Number.NEGATIVE_INFINITY

  const read = (id: string): LeftCall[] => {
    const lesson = id.startsWith(ofClass) && id !== onScreen ? lessonOfDraft(id) : undefined
    if (!lesson || lesson.date >= hub.localDate()) return []
    const stored = drafts.read(kind, id, scope)
    const restored = restore(stored, pupils)
    // Without the member `submission` it may have been sent; with a sign-in the lesson has its roll call.
    if (!restored || restored.legacy || standingCall({ env, hub, handOver }, lesson)) return []
    const listed = listOf(fieldsOf(stored)['ids'])
    const { marks, submission } = restored.call
    const those = pupils.filter(({ key }) => listed.includes(key))
    const call = { date: lesson.date, ...place, pupils: those, marks }
    const gone = restored.dropped > 0 ? `，${restored.dropped} 人已不在名单` : ''
    const label = `${lessonSlot(lessonOfIdentity(lesson.lessonIdentity))}，${logEntry(call).label}${gone}`
    const refused = submission !== null && handOver.has(submission)
    return those.length > 0 ? [{ id, call, label, submission, refused }] : []
  }
  const look = () => {
    const calls = draftIds(env, drafts, { kind, scope }).flatMap(read)
    found.value = calls.sort((one, other) => (one.id < other.id ? 1 : -1))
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
    const reply = await handOver.give('rollcall', sent, { meta: sent.meta }).catch((error) => {
      failed = sent.qid
      throw error
    })
    attempt(() => ledger.record(sent))
    const subject = `${call.date} 的点名`
    say('ok', reply.queued ? hub.queuedText(subject, reply) : `${subject}已发到电脑`, { ms: SAID_MS })
  }

  env.clock.after(0, () => life.holds() && look())
  onReturn(env.page, life, look)
  return {
    next: computed(() => {
      news.value
      return found.value.find(isLeft)
    }),
    async submit({ id }) {
      if (!mayDecide()) return
      // Another page may have dealt with it since.
      const [left] = read(id).filter(isLeft)
      const fault = left && identityFault(left.call.pupils)
      if (fault) return say('warn', fault)
      try {
        if (left) await handIn(left)
      } catch (error) {
        if (error instanceof PageEnded) return
        say('warn', `还没交上去，手机里的点名还在：${errorText(error)}`)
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
        if (life.holds() && stored) drafts.write(kind, id, stored, scope)
        look()
      }
      hub.snack(`${date} 没提交的点名已删除`, { onClick: bringBack })
    },
  }
}
