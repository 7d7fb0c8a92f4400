import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { type ClassRoster, studentKey } from '../../../recording/class/roster.ts'
import { CHANGED_ELSEWHERE, type DraftedState, openDraft } from '../../../recording/drafted-state.ts'
import type { Say } from '../../../recording/messages.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import type { LessonContext } from '../../../shell/lessons/resolution.ts'
import { type ClassTest, type Pupil, withTimeAsLap } from './class-test.ts'
import type { TestDays } from './days.ts'
import { draftOf, type Restored, restore } from './draft.ts'
import type { TestItem } from './items.ts'
import { turnedBack } from './pupils.ts'

/** A test and the draft that holds it. Whoever waits goes on with it, even when the page shows another one by now. */
export interface KeptTest extends DraftedState<ClassTest> {
  item: TestItem
  /** Of its draft. */
  id: string
}

/** The tests of a class, one for each item; one of them is open. */
export interface TestBook {
  readonly kept: ReadonlySignal<KeptTest>
  readonly item: ReadonlySignal<TestItem>
  readonly test: ReadonlySignal<ClassTest>
  /** What came of an earlier visit to the open test. */
  readonly found: ReadonlySignal<Restored | undefined>
  /** Opens the test of another item. */
  open(item: TestItem): void
  /** Keeps the change and shows it. False: it could not be kept, nothing has changed, and the page says so. */
  change(next: ClassTest): boolean
  /** For what nobody can repeat: it is shown in any case, and kept with the next change. */
  add(next: ClassTest): boolean
}

export interface BookPlace {
  /** Of the drafts; an item's name stands between the two. */
  id: { class: string; lesson: string }
  scope: string
  /** The sorted keys of the students. */
  ids: readonly string[]
  /** Their names, by key. */
  names: ReadonlyMap<string, string>
}

/** Where the tests of a class are kept. Those of a lesson stand apart from all others. */
export function bookPlace(
  { key, students }: ClassRoster,
  lesson: LessonContext | undefined,
  scope: string,
): BookPlace {
  const identity = lesson && [lesson.rosterClassId, lesson.peClassId, lesson.date, lesson.lessonIdentity]
  return {
    id: {
      class: `class:${key}`,
      lesson: identity ? `:lesson:${encodeURIComponent(JSON.stringify(identity))}` : '',
    },
    scope,
    ids: students.map(studentKey).sort(),
    names: new Map(students.map((student) => [studentKey(student), String(student.name ?? '')])),
  }
}

/** The draft of an item's test, without opening it. */
export const storedAt = (drafts: FormDrafts, place: BookPlace, name: string): unknown =>
  drafts.read('class', draftId(drafts, place, name), place.scope)

/** The open test cannot begin before a student is chosen; a run can. */
export const needsStudent = ({ test, item }: TestBook): boolean =>
  !test.peek().current && !item.peek().preset.timing

interface Deps {
  env: Pick<Env, 'local' | 'clock'>
  drafts: FormDrafts
  say: Say
  reload(): void
  days: Pick<TestDays, 'fresh' | 'isOver'>
  pupils: readonly Pupil[]
  /** Nobody can be chosen for a result any more. */
  isClosed(): boolean
}

export function openBook(
  { env, drafts, say, reload, days: { fresh, isOver }, pupils, isClosed }: Deps,
  place: BookPlace,
  first: TestItem,
): TestBook {
  const { scope, ids, names } = place
  const kind = 'class'
  const found = signal<Restored | undefined>(undefined)

  const openKept = (item: TestItem) => {
    let restored: Restored | undefined
    const id = draftId(drafts, place, item.name)
    const form = { project: item.name, preset: item.preset, ids, names }
    const state = openDraft<ClassTest>(env, drafts, {
      kind,
      id,
      scope,
      fresh: fresh(),
      read(stored) {
        restored = restore(stored, ids, fresh())
        if (!restored) return undefined
        if (isOver(restored.test)) return fresh()
        return isClosed() ? withTimeAsLap(restored.test) : turnedBack(restored.test, pupils)
      },
      write: (test, before) => draftOf(test, form, before),
    })
    found.value = restored
    return { ...state, item, id }
  }
  const kept = signal(openKept(first))

  const tell = () => {
    const trouble = kept.peek().trouble.peek()
    const elsewhere = trouble === CHANGED_ELSEWHERE
    const text = `课堂成绩草稿保存失败，请勿关闭页面：${elsewhere ? '课堂成绩' : ''}${trouble}`
    say('bad', text, elsewhere ? { action: { label: '刷新', press: reload } } : {})
  }

  return {
    kept,
    item: computed(() => kept.value.item),
    test: computed(() => kept.value.now.value),
    found,
    open(item) {
      kept.value = openKept(item)
    },
    change(next) {
      const done = kept.peek().change(next)
      if (!done) tell()
      return done
    },
    add(next) {
      const before = kept.peek().trouble.peek()
      const done = kept.peek().add(next)
      // Said once: it is tried again at every key.
      if (!done && !before) tell()
      return done
    },
  }
}

/** After a change of the roster, an earlier version went on in a draft of its own; it goes on there. */
function draftId(drafts: FormDrafts, { id, scope, ids }: BookPlace, name: string): string {
  const plain = `${id.class}:${name}${id.lesson}`
  const split = `${plain}:roster:${encodeURIComponent(JSON.stringify(ids))}`
  return drafts.read('class', split, scope) ? split : plain
}
