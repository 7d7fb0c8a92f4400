/*
 * Keeps a typed result and the turn of the student it is meant for, both read as signals from the
 * item's work record, so that a change of that record is what moves the page on. Typing writes the
 * text there, saving turns it into a row and passes the turn on in the same change, and picking
 * moves the turn, after a question if typed text would be left behind. While that question is
 * open, typing, saving and a further pick have no effect.
 */
import { computed, type ReadonlySignal } from '@preact/signals'
import { createStudentSwitch } from '../../../score-page/student-switch.ts'
import { type Turn, turnAfter, turnTo } from '../../../score-page/turn.ts'
import type { Desk } from '../desk.ts'
import type { Pupil } from '../opening/pupils.ts'
import type { ItemWork } from '../work/item.ts'
import { givenTo, typedRow, withUnit } from '../work/rows.ts'
import { NO_INPUT, type Work } from '../work/work.ts'
import { manualRawValue } from './values.ts'

/** The score field, and recording one student after the other. */
export interface Entry {
  readonly text: ReadonlySignal<string>
  /** The typed time that was taken and is no row yet, with its unit; else empty. */
  readonly held: ReadonlySignal<string>
  /** Whose turn it is. */
  readonly selected: ReadonlySignal<Pupil | undefined>
  readonly isRetest: ReadonlySignal<boolean>
  type(text: string): void
  /** Saves the typed value, and the next key counts for the next student. Only a retest asks first. */
  save(): Promise<boolean>
  /** Turns to another student; over a typed value, after asking. True when it is that student's turn. */
  pick(pupil: Pupil, forRetest?: boolean): Promise<boolean>
}

const turnIn = ({ manualStudentKey, interruptedKey }: Work): Turn => ({
  current: manualStudentKey,
  interrupted: interruptedKey,
})

type Chosen = Pick<Work, 'manualStudentKey' | 'retestKey' | 'interruptedKey'>

/**
 * The retest key repeats the student's key for a retest and is emptied otherwise, so an ordinary
 * turn also ends a retest.
 */
const withTurn = ({ current, interrupted }: Turn, forRetest = false): Chosen => ({
  manualStudentKey: current,
  retestKey: forRetest ? current : '',
  interruptedKey: interrupted,
})

export function createEntry(desk: Desk, { sheet, standing, commits }: ItemWork): Entry {
  const { hub, life, timingMode, say, refuse } = desk
  const { project, eligible, work } = sheet
  const text = computed(() => work.value.manualText)
  const chosenKey = computed(() => work.value.manualStudentKey)
  // In timing mode, or once the chosen student is no longer free, nobody is selected although the
  // key stays in the work. The save below uses that leftover key to choose between its two
  // refusals.
  const selected = computed(() => {
    const pupil = sheet.pupil(chosenKey.value)
    return !timingMode.value && pupil && standing.isFree(pupil) ? pupil : undefined
  })
  // With nobody selected this compares the retest key with undefined, and the empty string of an
  // ordinary turn does not equal that.
  const isRetest = computed(() => work.value.retestKey === selected.value?.key)
  // What a waiting step depends on: student, text and mode. It is read with peek, so taking this
  // picture subscribes to nothing.
  const situation = () => [selected.peek()?.key, text.peek(), timingMode.peek()]
  const switching = createStudentSwitch({ hub, life, situation, mayRecord: life.holds, say })

  // The saved student's row is not in the work yet when this runs, so he is marked as not free by
  // hand; otherwise the turn could come back to him.
  function following(saved: Pupil): Chosen {
    const line = eligible.map((pupil) => ({
      key: pupil.key,
      free: pupil !== saved && standing.isFree(pupil),
    }))
    return withTurn(turnAfter(turnIn(work.peek()), line))
  }

  // Without a given turn the next one is worked out from the line of students; a pick hands in the
  // turn it has already prepared.
  async function save(next?: Chosen): Promise<boolean> {
    const [pupil, typed] = [selected.peek(), text.peek().trim()]
    if (sheet.closed()) return refuse(sheet.closed())
    if (!pupil) return refuse(chosenKey.peek() ? '请先选择尚未登记的学生' : '请先选择学生')
    const raw = manualRawValue(typed, project)
    if (raw === undefined) return refuse('请先按本项目单位输入有效成绩')

    const before = JSON.stringify(situation())
    const typedIn = givenTo(typedRow(project, typed, raw), [pupil])
    const row = isRetest.peek() ? await commits.confirmRetest(pupil, typedIn) : typedIn
    // Confirming a retest can wait for an answer. If student, text or mode changed meanwhile, the
    // row no longer matches what is on the page and is dropped.
    if (!row || JSON.stringify(situation()) !== before) return false
    // The rows are read after the wait, so rows added during it are kept.
    const laps = [...sheet.rows.peek(), row]
    const turn = next ?? following(pupil)
    return commits.withChange({ laps, ...NO_INPUT, ...turn }, '成绩没存到手机，原输入保留')
  }

  return {
    text,
    held: computed(() => (work.value.manualRaw === null ? '' : withUnit(work.value.manualRaw, project))),
    selected,
    isRetest,
    // Each new text sets the taken time back to null, which also empties the held text.
    type(typed) {
      if (!switching.asking())
        sheet.add({ manualText: typed, manualRaw: null }, '成绩没存到手机，请留在本页重试')
    },
    save: async () => !switching.asking() && save(),
    async pick(pupil, forRetest = false) {
      // Asked before and again after the question, since a student's standing can change while it
      // is open. A retest needs an eligible student without a roster issue; an ordinary turn needs
      // a free one.
      const mayBePicked = () =>
        forRetest ? !pupil.issue && eligible.includes(pupil) : standing.isFree(pupil)
      if (timingMode.peek() || switching.asking() || !mayBePicked()) return false
      if (standing.rowOf(pupil.key)) return refuse('该学生本项目已有成绩，请从成绩清单进入更正')
      if (pupil === selected.peek() && !forRetest) return true
      const turn = withTurn(turnTo(turnIn(work.peek()), { key: pupil.key, free: !forRetest }), forRetest)
      const notKept = '换人位置未能保存，原输入已保留'
      // Blank text leaves nothing to lose, and a retest of the selected student keeps the text
      // with the same person, so neither needs a question.
      if (pupil === selected.peek() || text.peek().trim() === '') return sheet.change(turn, notKept)

      const answer = await switching.ask({ owned: selected.peek() !== undefined })
      if (!answer || !mayBePicked()) return false
      // Saving books the text for the present student and then moves to the prepared turn; if that
      // save is refused, the pick is false too. The other answer clears the input together with
      // the change of turn.
      return answer === 'save' ? save(turn) : sheet.change({ ...turn, ...NO_INPUT }, notKept)
    },
  }
}
