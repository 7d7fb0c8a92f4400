/*
 * Keeps the laps of one stopwatch round in the book until they become records. `lap` appends a
 * time, the roster ties times to students, and `submit` records those that have a student and
 * leaves the rest. The book holds a single round, marked with its project. While that is not the
 * project on the screen, starting, adding and editing laps are refused, so that one project's
 * times never mix with another's.
 */
import { computed, type ReadonlySignal } from '@preact/signals'
import { isTimed, validRaw } from '../../../../entrance/scoring/raw-result.ts'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import type { Say } from '../../../recording/messages.ts'
import type { TimedHeat } from '../../../score-page/heat/card.tsx'
import { type HeatRoster, heatRoster, lapsLeftText } from '../../../score-page/heat/roster.ts'
import type { Timed } from '../../../score-page/heat/timing-key.ts'
import { boundLaps, lapSeconds, type Round, withLap } from '../../../timing/run-roster/round.ts'
import { runText, smartSeconds } from '../entry/results.ts'
import { type Exam, projectOf } from '../opening/exam.ts'
import { batchText, type Recorder } from '../records/recorder.ts'
import { NOT_KEPT, type WorkBook } from '../work/book.ts'
import type { Result } from '../work/record.ts'
import { withLaps } from '../work/state.ts'

/** Times on their way from the stopwatch to the runners. */
export interface Heat extends TimedHeat {
  /** Of the project on the screen. */
  readonly laps: ReadonlySignal<Round>
  /** How many of them have their student. */
  readonly bound: ReadonlySignal<number>
  /** Another project with laps that nobody has handed in. */
  readonly elsewhere: ReadonlySignal<EntranceProject | undefined>
  /** What the run roster does to the laps. */
  roster(project: EntranceProject): HeatRoster
  /** Makes records of the laps that have their student, all or none. True when it did. */
  submit(): boolean
}

interface Deps {
  exam: Exam
  book: WorkBook
  recorder: Recorder
  mayRecord(): boolean
  stopwatchOpen(): boolean
  say: Say
}

/**
 * One shared empty list: as the computed value stays the same object, those who follow `laps` are
 * not woken while there are none to show.
 */
const NO_LAPS: Round = []
const PENDING_ELSEWHERE = '另一个项目还有未处理计次，请返回原项目提交或清除本轮计时'

export const isRun = (project: EntranceProject): boolean => isTimed(project) && !project.manual_only

export const timedOf = ({ roster, task }: Exam, { project_id: pid }: EntranceProject): Timed => ({
  domain: 'entrance',
  roster,
  task,
  pid,
})

export function createHeat({ exam, book, recorder, mayRecord, stopwatchOpen, say }: Deps): Heat {
  const laps = computed(() => {
    const { round, projectId } = book.now.value
    return round?.projectId === projectId ? round.laps : NO_LAPS
  })
  const group = computed(() => book.now.value.group)
  // A round in the book with no laps to show is taken for another project's. This relies on
  // `withLaps` not leaving an empty round behind for the project on the screen.
  const isPendingElsewhere = () => book.now.peek().round !== undefined && laps.peek().length === 0
  const refuse = (reason: string) => {
    say('bad', reason)
    return false
  }
  // Without leave to record it returns false and says nothing; the other two failures tell the
  // teacher why.
  const keep = (next: Round, notKept: string) => {
    if (isPendingElsewhere()) return refuse(PENDING_ELSEWHERE)
    return mayRecord() && (book.change(withLaps(book.now.peek(), next)) || refuse(notKept))
  }

  return {
    laps,
    bound: computed(() => boundLaps(laps.value).length),
    elsewhere: computed(() => {
      const { round, projectId } = book.now.value
      return round && round.projectId !== projectId ? projectOf(exam, round.projectId) : undefined
    }),
    roster: (project) =>
      heatRoster({
        round: () => laps.value,
        // For a frame after a change of project, the runners of the one before still stand on the screen.
        keep: (next, notKept) => book.now.peek().projectId === project.project_id && keep(next, notKept),
        text: (seconds) => runText(seconds, project),
        read: (typed) => smartSeconds(typed, project),
        mayClear: () => !stopwatchOpen() && !book.blocked,
        group: () => group.value,
        // The group is not part of the round, so it may be changed even while another project's
        // laps are pending.
        keepGroup: (choice, notKept) =>
          mayRecord() && (book.change({ ...book.now.peek(), group: choice }) || refuse(notKept)),
      }),

    // An empty text allows the start. Laps left over must be dealt with first, and the book must
    // prove that it can be stored before any time is taken.
    refusesStart() {
      if (isPendingElsewhere()) return PENDING_ELSEWHERE
      const left = laps.peek().length
      if (left > 0) return lapsLeftText(left)
      return mayRecord() && book.keep() ? '' : NOT_KEPT
    },
    // Unlike an edit, a lap does not depend on `mayRecord`, for the moment cannot be timed again.
    // When storing fails, the message says that the lap is still held by the page.
    lap(ms) {
      if (isPendingElsewhere()) return say('bad', '另一个项目还有未处理计次，请返回原项目核对')
      const isKept = book.add(withLaps(book.now.peek(), withLap(laps.peek(), lapSeconds(ms))))
      if (!isKept) say('bad', '本次计次还没存到手机，已留在本页；请勿关闭或刷新页面')
    },

    submit() {
      const project = book.project.peek()
      if (!project || !mayRecord()) return false
      if (stopwatchOpen()) return refuse('请先结束计时，再提交本轮')
      const results: Result[] = []
      // Walks through all laps, also those without a student, so that the number in the message is
      // the place in the round: with laps for A, nobody and B, a fault in B's time names number 3.
      // Every refusal in this loop comes before anything is recorded, so one bad lap holds back
      // the whole batch.
      for (const [at, { key, seconds }] of laps.peek().entries()) {
        if (!key) continue
        const [pupil, rawText] = [exam.pupils.byKey(key), runText(seconds, project)]
        if (!pupil) return refuse('名册里有无法区分的同名学生，请先为学生补上编号再登记')
        if (!validRaw(project, seconds))
          return refuse(`第 ${at + 1} 名成绩 ${rawText} 超出合理范围，请删掉或核对`)
        results.push({ pupil, raw: seconds, rawText })
      }
      // Handed to the recorder along with the results, so that the submitted laps leave the round
      // and are not recorded twice. Of three laps with two students, one stays. If nobody has been
      // assigned, nothing is recorded and false is returned.
      const unbound = laps.peek().filter(({ key }) => !key)
      if (results.length === 0 || !recorder.record(results, (work) => withLaps(work, unbound))) return false
      say('warn', batchText(results.length, project.name))
      return true
    },
  }
}
