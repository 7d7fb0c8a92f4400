import { type ReadonlySignal, type Signal, signal } from '@preact/signals'
import { attempt } from '../../../../../kit/attempt.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import {
  CHANGED_ELSEWHERE,
  type DraftedState,
  openDraft,
  putAside,
} from '../../../recording/drafted-state.ts'
import type { Message, Say } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { draftIdOf, idsOfDay, ROLL_CALL } from '../../../recording/roll-call-drafts.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import type { LessonContext } from '../../../shell/lessons/resolution.ts'
import { type NotedCall, readNoted } from '../lesson/record.ts'
import { NO_MARKS, type Pupil } from '../marking/marks.ts'
import { draftOf, noticeOf, type Restored, type RollCall, restore } from './draft.ts'

/** The roll call on the screen, as the phone has it. */
export interface Work extends DraftedState<RollCall> {
  readonly draft: { kind: string; id: string; scope: string }
  /** What came of an earlier visit. */
  readonly notice: Signal<string>
  /** An earlier version of the page left it behind, and the computer may have it already. */
  readonly legacy: ReadonlySignal<boolean>
  /** The roll call that the lesson has already: sent from here, or signed in as a line-up. */
  readonly noted: ReadonlySignal<NotedCall | undefined>
  /** Whether the phone has a draft of it. Without one nothing was begun. */
  isKept(): boolean
  /** Begins the next roll call. False: this one could not be cleared, and stays. */
  startAnew(): boolean
  /** Lets this one wait under its own day, and begins the next. False: the phone could not keep it there, and it stays. */
  putUnderItsDay(): boolean
  /** Goes on with the one that waits for this day. False: there is none. */
  takeFromItsDay(date: string): boolean
  /** Looks how far that one is by now. */
  readNoted(): void
  /** Puts aside what an earlier version left behind. */
  dropLegacy(): void
}

interface Deps {
  env: Pick<Env, 'local' | 'clock'>
  hub: Pick<MHub, 'localDate' | 'ownedKey' | 'receipt'>
  drafts: FormDrafts
  life: PageLife
  handOver: HandOver
  rosterKey: string
  pupils: readonly Pupil[]
  lesson: LessonContext | undefined
}

export function openWork(deps: Deps): Work {
  const { env, hub, drafts, life, handOver, rosterKey, pupils, lesson } = deps
  const draft = { kind: ROLL_CALL, id: draftIdOf(rosterKey, lesson), scope: life.binding.formScope }
  const { kind, id, scope } = draft
  const fresh = (): RollCall => {
    const date = lesson?.date ?? hub.localDate()
    return { date, marks: NO_MARKS, markedOn: date, submission: null }
  }

  let found: Restored | undefined
  const state = openDraft<RollCall>(env, drafts, {
    ...draft,
    fresh: fresh(),
    read(stored) {
      found = restore(stored, pupils)
      return found?.call
    },
    write: (call) => draftOf(call, pupils),
  })
  const notice = signal(noticeOf(found, state.movedAside, hub.localDate()))
  const legacy = signal(found?.legacy === true)
  const noted = signal(lesson && readNoted({ env, hub, handOver }, lesson))

  const startAnew = () => {
    if (!state.finish(fresh())) return false
    legacy.value = false
    notice.value = ''
    return true
  }

  return {
    ...state,
    draft,
    notice,
    legacy,
    noted,
    isKept: () => drafts.read(kind, id, scope) !== null,
    startAnew,
    putUnderItsDay() {
      const place = idsOfDay(rosterKey, state.now.peek().date) + env.clock.now().toString(36)
      const copy = () => drafts.write(kind, place, drafts.read<object>(kind, id, scope), scope)
      if (!attempt(copy)) return false
      if (startAnew()) return true
      drafts.clear(kind, place, scope)
      return false
    },
    takeFromItsDay(date) {
      const ofDay = idsOfDay(rosterKey, date)
      const waiting = draftIds(env, drafts, draft).filter((one) => one.startsWith(ofDay))
      for (const place of waiting.sort().reverse()) {
        const there = restore(drafts.read(kind, place, scope), pupils)
        if (!there || there.call.submission || !state.change(there.call)) continue
        drafts.clear(kind, place, scope)
        notice.value = noticeOf(there, false, hub.localDate())
        return true
      }
      return false
    },
    readNoted() {
      if (!lesson || !life.holds()) return
      const [before, now] = [noted.peek(), readNoted({ env, hub, handOver }, lesson)]
      if (before?.qid !== now?.qid || before?.verdict !== now?.verdict) noted.value = now
    },
    dropLegacy() {
      if (!life.holds() || !legacy.peek()) return
      putAside(drafts, draft, drafts.read(kind, id, scope), env.clock.now())
      startAnew()
    },
  }
}

/** Tells the teacher why the last change was not kept. */
export function sayNotKept(work: Work, say: Say, reload: Message['action']): void {
  const elsewhere = work.trouble.peek() === CHANGED_ELSEWHERE
  if (elsewhere) say('bad', `点名${CHANGED_ELSEWHERE}`, { action: reload })
  else say('bad', '点名草稿保存失败，请勿关闭页面')
}
