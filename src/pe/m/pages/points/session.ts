/*
 * Assembles the state of one class page and returns the signals and functions that the screen
 * uses. The stored draft seeds the choice of reason and date, and work then holds the draft that
 * taps and undos change. Delivery sends from that work, and standing combines its fates with the
 * shelf's drafts into scores. The guard's lock is checked before a tap, an undo or a change of
 * reason or date. The parts are built in the order of their dependencies.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { PointsRule } from '../../../points/rules.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { studentKey } from '../../recording/class/roster.ts'
import { createMessages, type Message } from '../../recording/messages.ts'
import type { PageLife } from '../../recording/page-life.ts'
import { createHandOver } from '../../recording/sending/hand-over.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import { type Choice, createChoice } from './choice.ts'
import { startGuard } from './class/guard.ts'
import type { OpenClass } from './class/opening.ts'
import { followRoster, type Roster } from './class/roster.ts'
import { startDelivery } from './drafts/delivery.ts'
import { classDraftId, lessonDraftPrefix, NO_DRAFT, type PointsLastStep } from './drafts/format.ts'
import { createShelf, type Shelf } from './drafts/shelf.ts'
import { openWork } from './drafts/work.ts'
import { followStanding, type Standing } from './standing.ts'
import { createTapping, type Tapping } from './tapping.ts'
import { createWheel, type Wheel } from './wheel.ts'

/** One class getting points. Signals are what the screen shows, functions what a tap does. */
export interface PointsSession
  extends Tapping,
    Pick<Choice, 'scenes' | 'scene' | 'offered' | 'rule' | 'date' | 'showScene'> {
  readonly opened: OpenClass
  readonly roster: Roster
  readonly standing: Standing
  readonly wheel: Wheel
  readonly last: ReadonlySignal<PointsLastStep | null>
  readonly canUndo: ReadonlySignal<boolean>
  /** What the teacher did last. */
  readonly step: ReadonlySignal<Message | undefined>
  /** The gravest of what is wrong, with the way on. */
  readonly problem: ReadonlySignal<Message | undefined>
  /**
   * Has no effect while editing is locked.
   */
  chooseRule(rule: PointsRule): void
  /**
   * Has no effect while editing is locked, or when the page was opened for a lesson, whose date is
   * fixed.
   */
  chooseDate(date: string): void
}

export interface SessionDeps {
  env: Pick<Env, 'local' | 'clock' | 'page' | 'random'>
  hub: MHub
  drafts: FormDrafts
  life: PageLife
  opened: OpenClass
}

const REFUSAL_MS = 6000

export function createSession({ env, hub, drafts, life, opened }: SessionDeps): PointsSession {
  const { page, clock, local } = env
  const { place, lesson, students } = opened
  const context = lesson.ok ? lesson.context : undefined
  const classKey = place.classId || place.className
  // The date and the lesson are part of the id, so two lessons of one class on the same day keep
  // separate drafts. Without a lesson the class has a single draft.
  const id = context
    ? `${lessonDraftPrefix(classKey)}${context.date}:${context.lessonIdentity}`
    : classDraftId(classKey)

  const roster = followRoster(life.config, opened)
  const shelf = createShelf({ env, hub, drafts, life, classKey })
  const draft = readOrEmpty(shelf, id)
  const choice = createChoice({
    local,
    config: life.config,
    draft,
    lessonDate: context?.date,
    today: hub.localDate,
  })
  const { date } = choice
  const { fits, pupils } = roster
  // Sorted, so that the same students give the same list whatever order the roster has them in.
  const ids = students.map(studentKey).sort()
  const work = openWork({ shelf, id, binding: life.binding, setting: () => ({ ...choice.kept(), ids }) })
  const handOver = createHandOver(env, { hub, life })
  const legacyDraftSafe = !opened.ambiguous
  const delivery = startDelivery({
    env,
    hub,
    life,
    place,
    classKey,
    legacyDraftSafe,
    shelf,
    work,
    handOver,
    fits,
    date,
  })

  // True only if a reload or change of class data could lose nothing: no ops, no journal, no step
  // left to undo, nothing unsaved and no sending under way. It peeks, so asking does not subscribe
  // the caller.
  const untouched = () => {
    const { pending, journal, last } = work.draft.peek()
    return !(pending.length > 0 || journal || last || work.unsaved.peek() || delivery.busy.peek())
  }
  const { editingLocked, refusal, stale } = startGuard({
    page,
    hub,
    life,
    opened,
    roster,
    shelf,
    draftId: id,
    untouched,
  })
  const refused = createMessages(clock, REFUSAL_MS)
  const step = signal<Message | undefined>(undefined)
  // With a delay, the message later loses its tone and action but keeps its text. The identity
  // check keeps an old timer from touching a newer message: a warning at 0 ms followed by a tap at
  // 1500 ms leaves the tap's text alone at 2000 ms.
  const tell = (message: Message, plainAfterMs?: number) => {
    refused.hush()
    step.value = message
    if (!plainAfterMs) return
    clock.after(plainAfterMs, () => {
      if (step.peek() === message) step.value = { text: message.text }
    })
  }
  const refuse = refused.say
  const tapping = createTapping({ env, place, roster, choice, work, handOver, editingLocked, tell, refuse })

  const retry = { label: '重试发送', press: () => void delivery.retry() }
  // The order is the ranking. An ended page comes first and offers no retry, then a class that did
  // not open properly, then failures to save or send; refusals, delivery trouble and a stale
  // roster show only when none of those applies.
  const problem = computed((): Message | undefined => {
    const failure = work.failure.value || delivery.failure.value
    if (life.ended.value) return { tone: 'warn', text: delivery.failure.value || life.ended.value }
    if (opened.problem) return { tone: 'bad', text: opened.problem }
    if (failure) return { tone: 'bad', text: failure, action: retry }
    return refusal.value ?? refused.message.value ?? delivery.trouble.value ?? stale.value
  })

  // A draft that cannot be used says so before the first tap.
  editingLocked()
  page.on('visibilitychange', choice.refreshDate)

  return {
    ...choice,
    ...tapping,
    opened,
    roster,
    standing: followStanding({ shelf, work, fates: delivery.fates, fits, date }),
    wheel: createWheel({ env, pupils, tell, refuse }),
    last: computed(() => work.draft.value.last),
    canUndo: computed(() => {
      // Matches the test in undoLast. A step with a pending_id is undone by a further message,
      // which may be noted while a journal is open; an older kind of step is cut out of the draft,
      // which has to wait until the journal is gone.
      const { last, journal } = work.draft.value
      return last !== null && !opened.problem && (last.pending_id !== undefined || !journal)
    }),
    step,
    problem,
    chooseRule(rule) {
      if (editingLocked()) return
      choice.pickRule(rule)
      // The draft passes through unchanged; the call is for the new choice, which work reads
      // through its setting function.
      work.keep((same) => same)
    },
    chooseDate(picked) {
      if (context || editingLocked()) return
      choice.pickDate(picked)
      work.keep((same) => same)
    },
  }
}

/**
 * A draft that cannot be read must not keep the page from opening, so the choice starts from the
 * empty draft instead.
 */
function readOrEmpty(shelf: Shelf, id: string) {
  try {
    return shelf.read(id)
  } catch {
    return NO_DRAFT
  }
}
