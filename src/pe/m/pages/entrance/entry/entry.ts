import { computed, type ReadonlySignal, type Signal, signal } from '@preact/signals'
import { groupBy } from '../../../../../kit/group-by.ts'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Say } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { PE_ENTRY_PICKER, type StudentSort } from '../../../score-entry/controls/entry-picker.ts'
import { createStudentSwitch } from '../../../score-page/student-switch.ts'
import type { Exam } from '../opening/exam.ts'
import type { ReceiptWatch } from '../records/receipt-watch.ts'
import type { Recorder } from '../records/recorder.ts'
import type { Standing } from '../records/standing.ts'
import { NOT_KEPT, type WorkBook } from '../work/book.ts'
import { type TypedPlace, typedFor } from '../work/fit.ts'
import { mayTake, type Pupil } from '../work/pupils.ts'
import { madeAt } from '../work/record.ts'
import { typedKey, typedText, withPupil, withTyped } from '../work/state.ts'
import { checkResult } from './results.ts'
import { turnAfter } from './turn.ts'

/** One student after the other: whose turn it is, what is typed for them, and that it becomes a record. */
export interface Entry {
  readonly selected: ReadonlySignal<Pupil | undefined>
  readonly text: ReadonlySignal<string>
  /** The order of the list, which the next student follows. */
  readonly sort: Signal<StudentSort>
  /** Rises whenever the teacher has picked a student: the keys come into view then. */
  readonly picks: ReadonlySignal<number>
  /** A typed result that was left behind another project or student. */
  readonly left: ReadonlySignal<TypedPlace | undefined>
  /** The question about a typed result is open. */
  asking(): boolean
  /** Makes it this student's turn, or says why not. */
  pick(pupil: Pupil): Promise<void>
  /** Brings a result that was left behind back into the field. What stands there is left behind in its place. */
  goTo(left: TypedPlace): void
  type(text: string): void
  /** Saves the typed result and turns to the next student. False: nothing has changed, and the page says why. */
  save(next?: Pupil): boolean
}

interface Deps {
  hub: Pick<MHub, 'sheet' | 'localDate'>
  life: PageLife
  exam: Exam
  book: WorkBook
  standing: Standing
  recorder: Recorder
  watch: ReceiptWatch
  mayRecord(): boolean
  /** The project is timed, or laps wait for their runners. */
  isTiming(): boolean
  say: Say
}

const TIMING = '请先结束计时并处理本轮计次，再换学生'

export function createEntry(deps: Deps): Entry {
  const { hub, life, exam, book, standing, recorder, watch, mayRecord, isTiming, say } = deps
  const { pupils, projects } = exam
  const selected = computed(() => pupils.byKey(book.now.value.selected))
  const text = computed(() => typedText(book.now.value))
  const sort = signal<StudentSort>('number')
  const picks = signal(0)
  const leftKey = computed(() => {
    const work = book.now.value
    const isLeft = ([key, typed]: [string, string]) => key !== typedKey(work) && typed.trim() !== ''
    return Object.entries(work.typed).find(isLeft)?.[0] ?? ''
  })
  const situation = () => [typedKey(book.now.peek()), text.peek(), isTiming()]
  const switching = createStudentSwitch({ hub, life, situation, mayRecord, say })
  const refuse = (reason: string) => {
    say('bad', reason)
    return false
  }

  const pupilAfter = (saved: Pupil, project: EntranceProject): Pupil | undefined => {
    const listed = PE_ENTRY_PICKER.filterCandidates(pupils.all, [], '', { sort: sort.peek() })
    const day = hub.localDate()
    const tested = groupBy(standing.listed.peek(), ({ record }) => hub.localDate(madeAt(record)) === day)
    const testedOn = (isToday: boolean) =>
      (tested.get(isToday) ?? []).flatMap(({ record }) => pupils.ownerOf(record) ?? [])
    const able = listed.filter((pupil) => pupil.certain && mayTake(pupil, project))
    return turnAfter(saved, able, testedOn(false), testedOn(true))
  }

  const save: Entry['save'] = (preferred) => {
    const [pupil, project] = [selected.peek(), book.project.peek()]
    if (!pupil || !project || switching.asking() || !mayRecord()) return false
    if (isTiming()) return refuse('请先处理本轮计次，再手动登记')
    const checked = checkResult(text.peek(), project)
    if ('fault' in checked) return refuse(checked.fault)
    const next = preferred ?? pupilAfter(pupil, project) ?? pupil
    const result = { pupil, raw: checked.raw, rawText: text.peek().trim() }
    const [saved] = recorder.record([result], (work) => withPupil(withTyped(work, ''), next, projects)) ?? []
    if (saved) watch.follow(saved)
    return saved !== undefined
  }

  const turnTo = async (pupil: Pupil): Promise<boolean> => {
    if (switching.asking() || !mayRecord()) return false
    if (!pupil.certain) return refuse('名册里有无法区分的同名学生，请先补上编号再登记')
    if (pupil === selected.peek()) return true
    if (isTiming()) return refuse(TIMING)
    if (!text.peek().trim()) {
      if (!book.add(withPupil(book.now.peek(), pupil, projects))) say('bad', NOT_KEPT)
      return true
    }
    const answer = await switching.ask({ owned: true })
    if (answer !== 'discard') return answer === 'save' && save(pupil)
    const discarded = withPupil(withTyped(book.now.peek(), ''), pupil, projects)
    return book.change(discarded) || refuse('草稿未能保存，当前输入已保留')
  }

  return {
    picks,
    selected,
    text,
    sort,
    left: computed(() => typedFor(leftKey.value, exam)),
    save,
    asking: switching.asking,
    type(typed) {
      if (!selected.peek() || switching.asking() || !mayRecord()) return
      if (!book.add(withTyped(book.now.peek(), typed))) say('bad', NOT_KEPT)
    },
    async pick(pupil) {
      if (await turnTo(pupil)) picks.value++
    },
    goTo({ sex, project, pupil }) {
      if (switching.asking() || !mayRecord()) return
      if (isTiming()) return say('bad', TIMING)
      const turn = { sex, projectId: project.project_id, selected: pupil.refKey }
      if (!book.add({ ...book.now.peek(), ...turn })) say('bad', NOT_KEPT)
      picks.value++
    },
  }
}
