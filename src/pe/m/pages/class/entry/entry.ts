import { computed, type ReadonlySignal } from '@preact/signals'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Say } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { SwitchAnswer } from '../../../score-entry/controls/entry-picker.ts'
import { createStudentSwitch } from '../../../score-page/student-switch.ts'
import type { RowStanding } from '../records/standing.ts'
import type { TestBook } from '../test/book.ts'
import { type ClassTest, type Pupil, typedText, withMeasured, withTyped } from '../test/class-test.ts'
import { turnedOn, turnedTo } from '../test/pupils.ts'
import { isHopeless, readResult, resultFault } from './results.ts'
import type { Scoring } from './scoring.ts'

/** One student after the other: who is next, what is typed for them, and that it becomes their score. */
export interface Entry {
  readonly selected: ReadonlySignal<Pupil | undefined>
  /** What stands in the field. */
  readonly text: ReadonlySignal<string>
  /** The typed result can be saved. */
  readonly ready: ReadonlySignal<boolean>
  /** Makes it this student's turn. True once it is. */
  choose(pupil: Pupil): Promise<boolean>
  type(text: string): void
  /** Saves the typed result and makes it the next student's turn. False: nothing has changed, and the page says why. */
  save(next?: Pupil): boolean
  /** Saves a result that was not typed into the field. */
  saveFor(pupil: Pupil, text: string): boolean
  /** Some of what was typed or measured is nobody's score yet. */
  hasUnsaved(): boolean
  /** What was typed for the student and differs from the score. */
  unsavedOf(test: ClassTest, uid: string): boolean
}

interface Deps {
  hub: Pick<MHub, 'sheet'>
  life: PageLife
  book: TestBook
  scoring: Scoring
  pupils: readonly Pupil[]
  standing(uid: string): RowStanding | undefined
  mayRecord(): boolean
  /** Hands over what was saved. */
  send(): void
  say: Say
  hush(): void
}

export function createEntry(deps: Deps): Entry {
  const { hub, life, book, scoring, pupils, standing, mayRecord, send, say, hush } = deps
  const byUid = new Map(pupils.map((pupil) => [pupil.uid, pupil]))
  const selected = computed(() => byUid.get(book.test.value.current))
  const text = computed(() => typedText(book.test.value))
  const switching = createStudentSwitch({
    hub,
    life,
    situation() {
      const test = book.test.peek()
      return [test.current, test.sessionId, test.date, typedText(test)]
    },
    mayRecord,
    say,
  })

  const isSaved = (uid: string, typed: string) => {
    const { shown } = standing(uid) ?? {}
    return shown !== undefined && readResult(typed, book.item.peek().preset) === shown
  }
  const unsavedOf = ({ inputs }: ClassTest, uid: string) => {
    const typed = inputs[uid]
    return !!typed && !isSaved(uid, typed)
  }

  /** What becomes of the text in the field; nothing when the teacher stays. */
  const askFirst = async (pupil: Pupil): Promise<SwitchAnswer | undefined> => {
    const test = book.test.peek()
    const typed = typedText(test)
    // Nobody can type without a student: this was measured, and waits for its runner.
    const measured = !test.current && book.item.peek().preset.timing && !test.inputs[pupil.uid]
    if (!typed || measured || (test.current && isSaved(test.current, typed))) return 'keep'
    return switching.ask({
      owned: test.current !== '',
      keepOnly: standing(test.current)?.refused !== undefined,
    })
  }

  const keep = (pupil: Pupil, typed: string, goOn: (recorded: ClassTest) => ClassTest): boolean => {
    const item = book.item.peek()
    const raw = readResult(typed, item.preset)
    const recorded =
      raw === undefined ? resultFault(item.preset) : scoring.record(book.test.peek(), item, pupil, raw)
    if (typeof recorded === 'string') {
      say('warn', recorded)
      return false
    }
    if (!book.change(goOn(recorded))) return false
    send()
    return true
  }

  const entry: Entry = {
    selected,
    text,
    ready: computed(
      () => selected.value !== undefined && readResult(text.value, book.item.value.preset) !== undefined,
    ),
    unsavedOf,
    hasUnsaved() {
      const test = book.test.peek()
      return test.unassigned !== '' || Object.keys(test.inputs).some((uid) => unsavedOf(test, uid))
    },

    async choose(pupil) {
      if (switching.asking() || !mayRecord()) return false
      if (!pupil.certain) {
        say('warn', '无法确认学生身份，请先在名册核对编号')
        return false
      }
      if (book.test.peek().current === pupil.uid) return true
      const answer = await askFirst(pupil)
      if (!answer) return false
      if (answer === 'save') return entry.save(pupil)
      const test = book.test.peek()
      const left = answer === 'discard' ? withTyped(test, test.current, '') : test
      const measured = answer === 'keep' ? test.unassigned : ''
      const next = measured ? withMeasured(left, pupil.uid, measured) : left
      return book.change({ ...turnedTo(next, pupil), unassigned: '' })
    },

    type(typed) {
      const test = book.test.peek()
      if (!test.current || switching.asking() || !mayRecord()) return
      const { preset } = book.item.peek()
      if (isHopeless(typed, preset)) say('warn', resultFault(preset))
      else if (isHopeless(typedText(test), preset)) hush()
      book.add(withTyped(test, test.current, typed))
    },

    save(preferred) {
      const pupil = selected.peek()
      if (!pupil || !mayRecord()) return false
      const corrects = standing(pupil.uid)?.shown !== undefined
      const typed = text.peek()
      const saved = keep(pupil, typed, (recorded) => {
        const test = withTyped(recorded, pupil.uid, '')
        return preferred ? turnedTo(test, preferred) : turnedOn(test, pupils)
      })
      if (!saved) return false
      // No count tells of a correction.
      if (corrects)
        say('ok', `${pupil.name}的成绩已改为 ${typed} ${book.item.peek().preset.unit}`, { ms: 4000 })
      else if (selected.peek()) hush()
      else say('ok', '全班都有成绩了；要改谁的，点“选择学生”', { ms: 4000 })
      return true
    },
    saveFor: (pupil, typed) =>
      mayRecord() &&
      keep(pupil, typed, (test) => (test.current === pupil.uid ? turnedOn(test, pupils) : test)),
  }
  return entry
}
