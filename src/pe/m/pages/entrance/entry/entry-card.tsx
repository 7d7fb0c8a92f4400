/*
 * Lets the teacher enter results by hand, switching one card between the class list and the keys.
 * A change of entry.picks closes the list, and the layout effects then bring the entry into view.
 * The typed text is read in ResultField alone, so a key press does not redraw the list, the
 * history or the buttons around it. Saving goes through entry.save, and session.stopped disables
 * both the keypad and the save button.
 */
import { useSignal } from '@preact/signals'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import { ScoreKeypad } from '../../../score-entry/input/keypad.tsx'
import { goToProjects, showEntry } from '../places.ts'
import { isRun } from '../run/heat.ts'
import type { EntranceSession } from '../session.ts'
import type { Pupil } from '../work/pupils.ts'
import { AttemptHistory } from './attempt-history.tsx'
import { EstimatedNote } from './estimated.tsx'
import { scorePreview, unitLabel, valuePreview } from './preview.ts'
import { keysFor } from './results.ts'
import { Students } from './students.tsx'

interface Props {
  session: EntranceSession
}

/** Project and student, and under them either the class to pick from or the keys. */
export function ManualEntry({ session }: Props) {
  const { exam, entry, book, choice } = session
  const [project, pupil] = [book.project.value, entry.selected.value]
  const choosing = useSignal(false)
  // Without a student the list is open whatever choosing says; with one, only while the teacher is
  // changing.
  const isPicking = !pupil || choosing.value
  // The ref keeps the answer of the first render. Switching later to or from a run does not alter
  // it.
  const isRunAtFirst = useRef(!!project && isRun(project))
  const picks = entry.picks.value
  useLayoutEffect(() => {
    // Hangs on picks and not on the student, so the list closes on whatever changes that number.
    choosing.value = false
  }, [picks, choosing])
  // Once the keys are there. A run opens on its stopwatch, and a save moves nothing.
  useLayoutEffect(() => {
    // With picks at 0 and a run at first, the page stays where it is. Otherwise this runs when the
    // list gives way to the keys, also when it was closed without a new pick, and when picks
    // changes.
    if (!isPicking && (picks > 0 || !isRunAtFirst.current)) showEntry()
  }, [isPicking, picks])

  const changeStudent = () => {
    // Toggles only when a student is selected. Without one choosing stays false, as the list is
    // open anyway. Peek reads the present value without subscribing.
    choosing.value = !!pupil && !choosing.peek()
    showEntry()
  }
  // Serves as the button's text and, with the way back added, as its label for screen readers;
  // without a project it asks to choose one.
  const where = `${exam.roster.className} · ${project?.name ?? '选择项目'}`
  return (
    <section id="exam-manual" class={pupil ? 'm-block has-student' : 'm-block'} aria-label="手动录入">
      <div class="entrance-project">
        <button
          type="button"
          id="manual-project"
          title="返回项目选择"
          aria-label={`${where}，返回项目选择`}
          onClick={goToProjects}
        >
          {where}
          <Icon name="chevron_right" />
        </button>
        <EstimatedNote project={project} />
      </div>
      <div class={project?.manual_only ? 'm-entry entrance-by-hand' : 'm-entry'} id="entry">
        <button
          type="button"
          class="m-who"
          id="change-student"
          aria-expanded={isPicking}
          onClick={changeStudent}
        >
          <b id="who">{pupil ? pupilLabel(pupil, choice.sex.value) : '未选择'}</b>
          <span>
            {pupil ? (isPicking ? '收起' : '换人') : '选学生'}
            <Icon name="expand_more" />
          </span>
        </button>
        {!isPicking && project && <ResultField session={session} project={project} />}
      </div>
      {!project && <p class="m-muted">当前性别没有可登记项目</p>}
      {isPicking && <Students session={session} />}
      {!isPicking && project && (
        <>
          <Button id="add" disabled={session.stopped.value} onPress={() => entry.save()}>
            保存并下一位
          </Button>
          <AttemptHistory session={session} project={project} pupil={pupil} />
        </>
      )}
    </section>
  )
}

/** Only this follows each key. */
function ResultField({ session, project }: Props & { project: EntranceProject }) {
  const { entry, exam } = session
  const text = entry.text.value
  // An empty preview brings up the hint in its place. The unit is worked out from the same text,
  // so it can follow what is typed.
  const worth = scorePreview(text, project, exam.standard)
  return (
    <>
      <ScoreKeypad
        id="raw"
        keypadId="entrance-keypad"
        label="成绩"
        value={text}
        spec={keysFor(project)}
        disabled={session.stopped.value}
        parse={(typed) => valuePreview(typed, project)}
        revealSave="#add"
        onInput={entry.type}
      />
      <p class="entrance-worth">
        <b id="calc" role="status">
          {worth}
        </b>
        {!worth && <span>输入后可在这里核对成绩</span>}
        <small id="entry-unit">{unitLabel(text, project)}</small>
      </p>
    </>
  )
}

/**
 * The sex is the one chosen on the page, not read from the student. The number is added only to
 * tell namesakes apart, and only if there is one: A with number 7 becomes A（男） 7号, without a
 * namesake just A（男）.
 */
function pupilLabel({ name, number, hasNamesake }: Pupil, sex: string): string {
  return `${name}（${sex}）${hasNamesake && number ? ` ${number}号` : ''}`
}
