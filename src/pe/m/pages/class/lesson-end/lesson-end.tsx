/*
 * Shows the entered and missing counts of the current test, and on opening adds the list of pupils
 * to check and the scores themselves. Everything is derived from the session's standings on each
 * render. Presses on buttons inside come to one click handler on the section, which opens a
 * receipt, sends an operation again or returns to the keys for a student.
 */
import { useSignal } from '@preact/signals'
import type { TargetedMouseEvent } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { ScoreList } from '../../../score-entry/list/score-list.tsx'
import { revealKeypad } from '../entry/panel.tsx'
import { scoreRecords } from '../records/score-records.ts'
import type { ClassTestSession } from '../session.ts'
import { LessonCheckList } from './check-list.tsx'

/** The scores of the test under their counts; opened, it first says who is still missing. */
export function LessonEnd({ session }: { session: ClassTestSession }) {
  const open = useSignal(false)
  const { pupils, exits } = session
  const standings = session.standings.value
  const entered = standings.size
  const missing = pupils.filter(({ uid }) => !standings.has(uid)).length
  const { unit } = session.item.value.preset
  // A closed list need not follow every score.
  const records = open.value ? scoreRecords(session.test.value.rows, standings, pupils, unit) : []

  const block = useRef<HTMLElement>(null)
  // It opens downwards, where the keys have left no room.
  useLayoutEffect(() => {
    // A layout effect runs after the opened content is in the DOM but before the browser paints,
    // so the scroll starts from the full height.
    if (open.value) block.current?.scrollIntoView({ block: 'start' })
  }, [open.value])
  /** Back to the keys, for this student. */
  const goTo = async (uid: string) => {
    const pupil = pupils.find((one) => one.uid === uid)
    if (!pupil) return session.say('warn', '名单里找不到这位学生，请刷新名单后再试')
    // When the session does not take the student, the list stays open and nothing moves.
    if (!(await session.entry.choose(pupil))) return
    session.listOpen.value = false
    const list = block.current?.querySelector('details')
    if (list) list.open = false
    revealKeypad()
  }
  // A press beside the buttons finds no data-act and does nothing. A retry whose operation is no
  // longer active falls through to the last branch and leads to the student instead.
  const act = ({ target }: TargetedMouseEvent<HTMLElement>) => {
    const button = (target as Element).closest<HTMLElement>('[data-act]')
    const { act: what, recordId = '', studentUid = '' } = button?.dataset ?? {}
    const operation = standings.get(studentUid)?.active.find(({ qid }) => qid === recordId)
    if (what === 'receipt') exits.toReceipt(recordId)
    else if (what === 'retry' && operation) void session.recovery.sendAgain(operation)
    else if (what) void goTo(studentUid)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: its buttons are pressed
    <section class="class-end" ref={block} onClick={act}>
      <ScoreList
        title="课尾核对"
        summary={{ entered, remaining: missing }}
        records={records}
        onToggle={(now) => {
          open.value = now
        }}
      >
        {open.value && (
          <>
            <LessonCheckList session={session} goTo={goTo} />
            <h3>本项目成绩</h3>
            {entered > 0 && (
              <p class="m-muted">{standingCounts([...standings.values()].map(({ state }) => state))}</p>
            )}
          </>
        )}
      </ScoreList>
    </section>
  )
}

/**
 * Whatever is neither committed nor failed counts as pending. Two committed, one failed and one
 * queued give "电脑已保存 2 人 · 需处理 1 人 · 待确认 1 人". Zero counts become false and are filtered out,
 * except the committed one, which is text even at 0.
 */
function standingCounts(states: readonly string[]): string {
  const committed = states.filter((state) => state === 'committed').length
  const failed = states.filter((state) => state === 'failed').length
  const pending = states.length - committed - failed
  return [
    `电脑已保存 ${committed} 人`,
    failed > 0 && `需处理 ${failed} 人`,
    pending > 0 && `待确认 ${pending} 人`,
  ]
    .filter(Boolean)
    .join(' · ')
}
