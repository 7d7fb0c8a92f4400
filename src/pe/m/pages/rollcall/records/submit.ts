import type { ReadonlySignal } from '@preact/signals'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Message, Say } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { sameBinding } from '../../../recording/sending/same-binding.ts'
import type { PageLesson } from '../lesson/lesson.ts'
import type { Pupil } from '../marking/marks.ts'
import type { RollCall } from './draft.ts'
import { type CalledClass, identityFault, numbered } from './message.ts'
import type { Sending } from './sending.ts'
import { OTHER_COMPUTER, type Phase } from './standing.ts'
import { sayNotKept, type Work } from './work.ts'

interface Deps {
  hub: Pick<MHub, 'submissionBinding' | 'localDate'>
  life: PageLife
  place: CalledClass
  pupils: readonly Pupil[]
  lesson: PageLesson
  work: Work
  handOver: HandOver
  sending: Sending
  phase: ReadonlySignal<Phase>
  change(part: Partial<RollCall>): boolean
  say: Say
  callAgain: Message['action']
}

/** What the main button does: it sends the roll call, asks the computer about it, or begins the next one. */
export function createSubmit(deps: Deps): () => void {
  const { hub, life, place, pupils, lesson, work, handOver, sending, phase } = deps

  /** Why the roll call cannot be sent as it stands; empty when it can. */
  const refusal = (): string => {
    const { date } = work.now.peek()
    const { context } = lesson
    const now = lesson.check()
    if (context && !now.ok) return `${now.reason}；点名草稿已保留，请回今日课重新选择`
    if (context && date !== context.date) return '本节课日期或身份未通过核对，请回今日课重新进入'
    if (!sameBinding(hub.submissionBinding(), life.binding)) return OTHER_COMPUTER
    if (date > hub.localDate()) return `未到上课日（${date}）不能点名，请先把日期改回今天或过去`
    return identityFault(pupils)
  }

  const sendMarks = () => {
    const reason = refusal()
    if (reason) return deps.say('warn', reason)
    const { date, marks } = work.now.peek()
    const submission = numbered(handOver.number(), { date, ...place, pupils, marks })
    if (deps.change({ submission })) void sending.send()
  }

  return () => {
    if (!life.holds() || sending.busy.peek() || sending.justTurned()) return
    // The line-up may have been signed in since the page was shown.
    work.readNoted()
    const now = phase.peek()
    if (now === 'marking') sendMarks()
    else if (now === 'unsent') void sending.send()
    else if (now === 'local') deps.callAgain?.press()
    else void sending.ask()
  }
}

interface LateDeps extends Pick<Deps, 'life' | 'place' | 'pupils' | 'work' | 'handOver' | 'sending' | 'say'> {
  reload: Message['action']
}

/** Hands in what was marked in a lesson of an earlier day, for that day. */
export function lateSubmit(deps: LateDeps): Message['action'] {
  const { life, place, pupils, work, handOver, sending, say } = deps
  const press = () => {
    const { date, marks, submission } = work.now.peek()
    if (!life.holds() || submission) return
    const fault = identityFault(pupils)
    if (fault) return say('warn', fault)
    const late = numbered(handOver.number(), { date, ...place, pupils, marks })
    if (work.change({ ...work.now.peek(), submission: late })) void sending.send()
    else sayNotKept(work, say, deps.reload)
  }
  return { label: '补交到那一天', press }
}
