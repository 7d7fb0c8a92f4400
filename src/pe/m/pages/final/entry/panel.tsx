/*
 * Draws the working part of the page: the student whose turn it is, the field with its keys or
 * grades, the save button and the progress of the class. Input goes to `session.entry`, and the
 * signals it changes bring the new text and student back into view. The list of students and the
 * field share one place: while the list is open, both the field and the save button are out of the
 * document. Saving turns to the next student by itself, so the panel adds no more than the
 * animation of the name.
 */
import { useComputed, useSignal } from '@preact/signals'
import { useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Chip } from '../../../../../kit/ui/controls/chip.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import type { Key } from '../../../../../kit/ui/scores/keypad.tsx'
import { Progress } from '../../../../../kit/ui/status/progress.tsx'
import { ScoreKeypad, typeKey } from '../../../score-entry/input/keypad.tsx'
import { gradeOptions } from '../../../score-entry/input/text.ts'
import { PEPageFeedback } from '../../../shell/feedback/page-feedback.ts'
import type { FinalSession, SessionProps } from '../session.ts'
import { isGraded } from '../work/exams.ts'
import { finalComputerHint } from './records.ts'
import { keysFor, scorePreviewText } from './results.ts'
import { StudentList } from './student-list.tsx'

/** Whose turn it is, their result, and the way on. */
export function EntryPanel({ session }: SessionProps) {
  const { entry, book } = session
  const listOpen = useSignal(false)
  const name = useRef<HTMLElement>(null)
  const pupil = entry.current.value
  const open = listOpen.value
  // A stopwatch, start cue or notice above the keys takes the line that names the day out of sight.
  const otherDay = session.otherDay.value
  const hasPupils = session.pupils.value.length > 0
  // Text without a student can come from an old draft whose owner is not settled, so it gets a
  // wording of its own instead of the call to choose somebody.
  const nobody = !hasPupils ? '这个班还没有学生' : entry.text.value ? '旧草稿归属待核对' : '选择学生'
  // `saveNext` answers false when nothing has changed, and then the name must not move as if the
  // next student had come.
  const save = async () => {
    // The name alone moves: the keys stay under the finger.
    if (await entry.saveNext()) PEPageFeedback.switchCard(name.current)
  }
  // The save button is drawn again only once the list is shut, so the signal is set first and the
  // scroll asked for afterwards.
  const close = () => {
    listOpen.value = false
    revealSaveButton()
  }
  return (
    <>
      <div class="m-entry">
        <button
          type="button"
          class="m-who"
          id="change-student"
          aria-expanded={open}
          onClick={() => {
            listOpen.value = !open
          }}
        >
          <b id="current-student" ref={name}>
            {pupil ? `${pupil.number} ${pupil.name}`.trim() : nobody}
          </b>
          <span>
            {open ? '收起' : '换人'}
            <Icon name="expand_more" />
          </span>
          <Counts session={session} />
        </button>
        {!open &&
          (isGraded(book.item.value) ? <GradeField session={session} /> : <NumberField session={session} />)}
      </div>
      {open ? (
        <StudentList session={session} onChosen={close} />
      ) : (
        <Button id="useraw" disabled={!pupil || session.stopped.value} onPress={() => void save()}>
          <span>
            保存并下一位<small>（{otherDay ? `日期 ${otherDay}` : '自动发电脑'}）</small>
          </span>
        </Button>
      )}
      <Backing session={session} />
    </>
  )
}

/** After the next drawing, with the smallest scroll that does it. */
export function revealSaveButton(): void {
  // Where no such button is drawn by then, nothing happens.
  requestAnimationFrame(() => document.getElementById('useraw')?.scrollIntoView({ block: 'nearest' }))
}

function Counts({ session }: SessionProps) {
  // These figures are not parts of a sum: each filters the same standings by its own test. With 40
  // students, 12 standings, 10 of them confirmed and 1 refused, the line reads 已录 12 / 40 人 ·
  // 电脑未保存 1 人 · 电脑已确认 10 人.
  const standings = [...session.standings.value.values()]
  const confirmed = standings.filter(({ there }) => there.length > 0).length
  const refused = standings.filter(({ state }) => state === 'failed').length
  // On its way each result is pending for a moment: that is not worth a word.
  const pending = session.submissions.stuck.value ? standings.filter((one) => one.pending).length : 0
  return (
    <small id="progress">
      已录 {standings.length} / {session.pupils.value.length} 人
      {refused > 0 && <b> · 电脑未保存 {refused} 人</b>}
      {pending > 0 && <b> · 待传 {pending} 人</b>}
      {confirmed > 0 && ` · 电脑已确认 ${confirmed} 人`}
    </small>
  )
}

/** Under the keys, where its height moves none of them. */
function Backing({ session }: SessionProps) {
  const { standings, submissions, computer, book } = session
  const hint = finalComputerHint(computer.rows.value)
  // Sending by hand is offered only while sending is stuck and something is pending; an ordinary
  // short wait shows no button. The computed passes on just a change of this answer, not each new
  // sheet.
  const isBehind = useComputed(
    () => submissions.stuck.value !== '' && book.sheet.value.pending.length > 0,
  ).value
  // In a class without students the bar's maximum falls back to 1, so that it is never zero.
  return (
    <>
      <div class="m-row">
        <Progress label="已录人数" value={standings.value.size} max={session.pupils.value.length || 1} />
      </div>
      {hint && <p class="m-muted">{hint}</p>}
      {isBehind && (
        <Button id="review-submit" look="ghost" onPress={() => void submissions.send()}>
          提交已保存成绩
        </Button>
      )}
    </>
  )
}

/** On nobody's turn the keys keep their place, and do nothing. Text that is nobody's can still be taken out. */
const isOff = ({ entry, stopped }: FinalSession) =>
  stopped.value || (!entry.current.value && entry.text.value === '')

function NumberField({ session }: SessionProps) {
  const { entry } = session
  const item = session.book.item.value
  const spec = keysFor(item)
  // With a saved 85 in the field, the key 9 starts from an empty text and gives 9, while ⌫ and ±
  // work on the 85 itself. `entry.type` then clears the mark of a saved result, so the next digit
  // is added to the 9.
  const type = (text: string, key: Key) =>
    typeKey(entry.showsSaved() && key !== '⌫' && key !== '±' ? '' : text, key)
  // Without a student the item's key layout stays and just the placeholder differs, so choosing
  // somebody does not rearrange the keys.
  return (
    <ScoreKeypad
      id="raw"
      keypadId="final-keypad"
      label={spec.placeholder ?? '录入成绩'}
      value={entry.text.value}
      spec={entry.current.value ? spec : { ...spec, placeholder: '先选学生' }}
      disabled={isOff(session)}
      parse={(text) => scorePreviewText(item, text)}
      type={type}
      revealSave="#useraw"
      onInput={entry.type}
    />
  )
}

function GradeField({ session }: SessionProps) {
  const { entry, book } = session
  const text = entry.text.value
  const isDisabled = isOff(session)
  const pupil = entry.current.value
  // Which grades are offered depends on the student's sex, so on nobody's turn there are none, and
  // the empty group is hidden.
  const grades = pupil ? gradeOptions(book.item.value.given, pupil.sex) : []
  // Typing and the chips write to the same text. A tap on the grade that already stands there
  // empties the field; the text is read at the tap, not taken from the last drawing.
  return (
    <>
      <div class="m-field final-grade">
        <input
          id="raw"
          aria-label="录入成绩"
          placeholder="输入成绩"
          autocomplete="off"
          value={text}
          disabled={isDisabled}
          onInput={(event) => entry.type(event.currentTarget.value)}
        />
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and widths of its own */}
      <div id="final-grade-options" role="group" aria-label="等第快捷选择" hidden={grades.length === 0}>
        {grades.map((grade) => (
          <Chip
            key={grade}
            chosen={text.trim() === grade}
            disabled={isDisabled}
            onPress={() => entry.type(entry.text.peek() === grade ? '' : grade)}
          >
            {grade}
          </Chip>
        ))}
      </div>
    </>
  )
}
