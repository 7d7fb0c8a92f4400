import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import {
  CHANGED_ELSEWHERE,
  type DraftedState,
  openDraft,
  putAside,
} from '../../../recording/drafted-state.ts'
import type { Say } from '../../../recording/messages.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { TestTask } from '../../../score-entry/test-task/rules.ts'
import type { Timed } from '../../../score-page/heat/timing-key.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { type CarriedOver, carryOver, type OutdatedWork } from './carry-over.ts'
import { draftOf, EMPTY_SHEET, DRAFT_KIND as kind, placeOf, sheetOf } from './draft.ts'
import type { Exam, ExamItem } from './exams.ts'
import type { Pupil } from './pupils.ts'
import { followsDay, type Sheet } from './sheet.ts'

export interface Chosen {
  exam: Exam
  item: ExamItem
}

/** Who is tested, and for which task. */
export type TestPlace = Pick<Timed, 'roster' | 'task'>

/** The sheet on the screen, and the draft that holds it. */
export interface OpenSheet extends Chosen, DraftedState<Sheet> {
  id: string
  rosterChanged: boolean
  /** Until it is set aside, nothing can be added to the sheet. */
  outdated: OutdatedWork | undefined
  /** Does that, and keeps the rest of the sheet. False: everything is still where it was. */
  setAside(): boolean
}

/** The sheets of a class, one for each item of each exam; one of them is open. */
export interface Book {
  readonly opened: ReadonlySignal<OpenSheet>
  readonly exam: ReadonlySignal<Exam>
  readonly item: ReadonlySignal<ExamItem>
  readonly sheet: ReadonlySignal<Sheet>
  /** What the teacher has set on this visit: an item without a draft begins with it. Empty: with today. */
  readonly chosenDate: ReadonlySignal<string>
  open(chosen: Chosen): void
  /** As `change`. */
  chooseDate(date: string, notKept: string): boolean
  /** The open sheet holds nothing, and stands on an earlier day that nobody has set. */
  readonly isOfEarlierDay: ReadonlySignal<boolean>
  /** Makes such a sheet today's. */
  turnToToday(): void
  /** Goes on with the open sheet without its outdated work, which no page reads any more. As `change`. */
  setOutdatedAside(notKept: string): boolean
  /** Keeps the change and shows it. False: nothing has changed, and `notKept` is said. */
  change(next: Sheet, notKept: string): boolean
  /** For what nobody can repeat: it is shown in any case, and kept with the next change. */
  add(next: Sheet, notKept: string): void
  /** The ids of all sheets on the phone, of whichever class. */
  ids(): string[]
  /** Any sheet as it stands now, for work behind the page. Never hold it over a wait: it may be opened meanwhile. */
  at(id: string): DraftedState<Sheet>
  /** All sheets of an exam item, under whichever task and roster they were filled. */
  sheetsOf(chosen: Chosen): Sheet[]
  /** The sheet of an exam item as it would open. */
  glanceAt(chosen: Chosen): Sheet
  /** The exam item that the sheet of this id stands for, where it is one of this class and task. */
  chosenAt(id: string): Chosen | undefined
}

interface Deps {
  env: Pick<Env, 'local' | 'clock' | 'page'>
  drafts: FormDrafts
  handOver: Pick<HandOver, 'has'>
  scope: string
  classKey: string
  exams: readonly Exam[]
  task: TestTask | undefined
  /** In the order of the screen. */
  pupils: ReadonlySignal<readonly Pupil[]>
  today: ReadonlySignal<string>
  say: Say
}

export const TASK_CHANGED = '电脑任务版本或规则已变化，原草稿保留；请回电脑核对'

export const chosenIn = (exams: readonly Exam[]): Chosen[] =>
  exams.flatMap((exam) => exam.items.map((item) => ({ exam, item })))

const runPid = ({ exam, item }: Chosen): string => `${exam.id}:${item.name}`

/** What a timing of the exam item is for. */
export const timedOf = ({ roster, task }: TestPlace, chosen: Chosen): Timed => ({
  domain: 'final',
  roster,
  task,
  pid: runPid(chosen),
})

/** What the ids of a class's sheets begin with. */
export const classPrefix = (classKey: string): string => `final:${classKey}:`

/** What the ids of an exam's sheets begin with, under a task or not. */
export const examPrefix = (classKey: string, examId: string): string => `${classPrefix(classKey)}${examId}:`

export function openBook(deps: Deps, first: Chosen, chosenBefore: string): Book {
  const { env, drafts, scope, today, say } = deps
  const chosenDate = signal(chosenBefore)
  const opened = signal(openSheet(deps, first, chosenBefore))
  const sheet = computed(() => opened.value.now.value)

  const tell = (notKept: string) => {
    if (opened.peek().trouble.peek() !== CHANGED_ELSEWHERE) return say('bad', notKept)
    say('bad', `${notKept}（${CHANGED_ELSEWHERE}）`, {
      action: { label: '刷新', press: () => env.page.reload() },
    })
  }

  const ids = () => draftIds(env, drafts, { kind, scope })

  function at(id: string): DraftedState<Sheet> {
    if (id === opened.peek().id) return opened.peek()
    const write = (next: Sheet, before: unknown) => draftOf(next, placeOf(before))
    return openDraft(env, drafts, { kind, id, scope, fresh: EMPTY_SHEET, read: sheetOf, write })
  }

  function open(chosen: Chosen): void {
    opened.value = openSheet(deps, chosen, chosenDate.peek())
  }

  function change(next: Sheet, notKept: string): boolean {
    const kept = opened.peek().change(next)
    if (!kept) tell(notKept)
    return kept
  }

  return {
    opened,
    sheet,
    exam: computed(() => opened.value.exam),
    item: computed(() => opened.value.item),
    chosenDate,
    open,
    change,
    chooseDate(date, notKept) {
      const dateChosen = date !== today.peek()
      const kept = change({ ...sheet.peek(), date, dateChosen }, notKept)
      if (kept) chosenDate.value = dateChosen ? date : ''
      return kept
    },
    // Outdated work stands in the draft alone.
    isOfEarlierDay: computed(
      () => sheet.value.date !== today.value && !opened.value.outdated && followsDay(sheet.value),
    ),
    turnToToday() {
      const { exam, item, finish } = opened.peek()
      // Where another page has gone on with the draft, there is nothing here to keep from it.
      if (!finish({ ...sheet.peek(), date: today.peek() })) open({ exam, item })
    },
    setOutdatedAside(notKept) {
      const { exam, item, setAside } = opened.peek()
      const isDone = setAside()
      if (isDone) open({ exam, item })
      else tell(notKept)
      return isDone
    },
    add(next, notKept) {
      if (!opened.peek().add(next)) tell(notKept)
    },
    ids,
    at,
    sheetsOf({ exam, item }) {
      const start = `${examPrefix(deps.classKey, exam.id)}${item.name}:`
      return ids().flatMap((id) => (`${id}:`.startsWith(start) ? [at(id).now.peek()] : []))
    },
    glanceAt: (chosen) => openSheet(deps, chosen, '').now.peek(),
    chosenAt: (id) =>
      chosenIn(deps.exams).find((chosen) => `${id}:roster:`.startsWith(`${plainId(deps, chosen)}:roster:`)),
  }
}

function openSheet(deps: Deps, chosen: Chosen, chosenDate: string): OpenSheet {
  const { env, drafts, handOver, scope, task, pupils, today } = deps
  const keys = pupils.peek().map(({ key }) => key)
  const fresh: Sheet = {
    ...EMPTY_SHEET,
    taskRevision: task?.revision ?? null,
    taskRuleFingerprint: task?.ruleFingerprint ?? null,
    ids: [...keys].sort(),
    date: chosenDate || today.peek(),
    dateChosen: chosenDate !== '',
    current: keys[0] ?? '',
  }
  const id = draftId(deps, chosen, fresh.ids)
  let found: Omit<CarriedOver, 'sheet'> = { rosterChanged: false }
  const kept = openDraft<Sheet>(env, drafts, {
    kind,
    id,
    scope,
    fresh,
    read(draft) {
      const stored = sheetOf(draft)
      if (!stored) return undefined
      const { sheet, ...rest } = carryOver(stored, fresh, pupils.peek(), handOver.has)
      found = rest
      return sheet
    },
    write(sheet) {
      if (found.outdated) throw new Error(TASK_CHANGED)
      const current = pupils.peek().findIndex(({ key }) => key === sheet.current)
      return draftOf(sheet, { pid: runPid(chosen), current })
    },
  })
  const { rosterChanged, outdated } = found
  return {
    ...kept,
    exam: chosen.exam,
    item: chosen.item,
    id,
    rosterChanged,
    outdated,
    setAside() {
      if (!outdated) return true
      try {
        putAside(drafts, { kind, id, scope }, drafts.read(kind, id, scope), env.clock.now())
      } catch {
        return false
      }
      found = { rosterChanged }
      // Laps that were taken since stand on the screen alone.
      const isKept = kept.change({ ...outdated.rest, laps: kept.now.peek().laps })
      if (!isKept) found = { rosterChanged, outdated }
      return isKept
    },
  }
}

function plainId({ classKey, task }: Deps, { exam, item }: Chosen): string {
  return `${examPrefix(classKey, exam.id)}${item.name}${task ? `:t:${task.task_id}` : ''}`
}

/** After a change of the roster, an earlier version went on in a draft of its own; it goes on there. */
function draftId(deps: Deps, chosen: Chosen, ids: readonly string[]): string {
  const plain = plainId(deps, chosen)
  const split = `${plain}:roster:${encodeURIComponent(JSON.stringify(ids))}`
  return deps.drafts.read(kind, split, deps.scope) ? split : plain
}
