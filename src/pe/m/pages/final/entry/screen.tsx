/*
 * Draws what stands under class and item as three panels that all stay mounted, with one shared
 * view signal deciding which is visible. ViewBar writes that signal on a tap, and the list of
 * recorded results writes it when a correction begins. That list and the comparison with the
 * computer build their rows through the same function from the session's standings. Results,
 * timing and choices live in the session; the components here read its signals and call its
 * methods.
 */
import '../../../../../kit/ui/controls/chip.css'
import { type Signal, useComputed } from '@preact/signals'
import type { ComponentChildren } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { ScoreList } from '../../../score-entry/list/score-list.tsx'
import { ComputerScores } from '../../../score-page/computer-scores.tsx'
import type { ScorePlace } from '../../../score-page/frame.tsx'
import { LiveGrade } from '../../../score-page/live-grade.tsx'
import { TimingLeftHere } from '../../../score-page/run/left-here.tsx'
import { Said } from '../../../score-page/said.tsx'
import { UnsentElsewhere } from '../../../score-page/unsent-elsewhere.tsx'
import { ownTiming } from '../../../timing/stopwatch/record.ts'
import { openTiming } from '../../../timing/stopwatch/stopwatch.ts'
import { isTimed } from '../run/heat.ts'
import { RunPanel, StartCue } from '../run/panel.tsx'
import type { FinalSession, SessionProps } from '../session.ts'
import { timedChosen } from '../work/choice.ts'
import { nameOf } from '../work/exams.ts'
import { EntryPanel, revealSaveButton } from './panel.tsx'
import { finalScoreRecords, finalScoreSummary } from './records.ts'

export type View = 'entry' | 'list' | 'computer'

interface Props extends SessionProps {
  view: Signal<View>
}

/** What stands under class and item: the work, its results, or what the computer holds of them. */
export function EntryScreen({ session, view, hub }: Props & Pick<ScorePlace, 'hub'>) {
  const shown = view.value
  // The run panel needs both a timed item and at least one pupil; an empty class gets the branch
  // for items without a stopwatch.
  const timed = isTimed(session.book.item.value) && session.pupils.value.length > 0
  return (
    <>
      <Said message={session.message} notice={session.notice} />
      <Panel id="entry-panel" shown={shown === 'entry'}>
        <LeftWork session={session} />
        <StartCue session={session} />
        {timed ? <RunPanel session={session} /> : <TimingOfNoItem session={session} />}
        <EntryPanel session={session} />
        <Grades session={session} />
      </Panel>
      <Panel id="pending-panel" shown={shown === 'list'}>
        {shown === 'list' && <Recorded session={session} view={view} />}
      </Panel>
      <Panel id="computer-panel" shown={shown === 'computer'}>
        <h2 class="m-unseen">核对电脑成绩</h2>
        <ReadBack session={session} hub={hub} />
      </Panel>
    </>
  )
}

export function ViewBar({ session, view }: Props) {
  // Computed from the size alone, so a changed result for a pupil already counted does not redraw
  // the bar. Pupils whose result only the computer holds are counted too.
  const entered = useComputed(() => session.standings.value.size).value
  const tab = (name: View, text: string, id?: string, label?: string) => (
    <button
      type="button"
      id={id}
      class={view.value === name ? 'on' : undefined}
      aria-pressed={view.value === name}
      aria-label={label}
      onClick={() => {
        view.value = name
        // The three panels share the page's scroll position, so without this a short panel could
        // open at the offset left by a long one.
        scrollTo(0, 0)
      }}
    >
      {text}
    </button>
  )
  return (
    <nav class="m-switch final-views" aria-label="成绩视图">
      {tab('entry', '录入成绩')}
      {tab('list', `已录 ${entered} 人`, 'ftx', `查看已录名单，已录 ${entered} 人`)}
      {tab('computer', '核对电脑', 'check-computer')}
    </nav>
  )
}

/** Where an item has no stopwatch. A timing of an item that is still there, begun in another tab, is left alone. */
function TimingOfNoItem({ session: { exams, timed } }: SessionProps) {
  // Recomputed when the open timing or the session's timed signal changes. The address is no
  // signal: it is read afresh on each computation, but a change of it alone triggers none.
  const hasItem = useComputed(() => {
    const open = ownTiming(openTiming.value)
    return timedChosen(exams, timed.value, open, new URL(location.href)) !== undefined
  }).value
  return hasItem ? null : <TimingLeftHere />
}

/** Times of another item, or a result typed there, with the way to them. */
function LeftWork({ session: { book, choice, leftElsewhere } }: SessionProps) {
  const left = leftElsewhere.value
  if (!left) return null
  // Exams are compared by identity. Work left in the open exam is labelled with the item alone;
  // work in another exam gets "exam · item".
  const names = left.exam === book.exam.value ? [left.item] : [left.exam, left.item]
  return <UnsentElsewhere label={names.map(nameOf).join(' · ')} onGo={() => choice.goTo(left)} />
}

/** Hidden, not taken away: a stopwatch runs on, and the computer is read. Its list is open when it comes into view. */
function Panel({ id, shown, children }: { id: string; shown: boolean; children: ComponentChildren }) {
  const panel = useRef<HTMLElement>(null)
  // A layout effect runs after the children are in the document and before the browser paints, so
  // a list mounted in the very render that shows the panel is found and opened without a flicker.
  // As it depends on shown alone, a list folded by hand stays folded until the panel is next
  // hidden or shown. A panel without a list is passed over.
  useLayoutEffect(() => {
    panel.current?.querySelector('[data-score-list]')?.toggleAttribute('open', shown)
  }, [shown])
  return (
    <section id={id} class="m-block" hidden={!shown} ref={panel}>
      {children}
    </section>
  )
}

function Grades({ session }: SessionProps) {
  const grades = session.liveGrade.value
  return grades ? <LiveGrade {...grades} /> : null
}

/**
 * Reads the signals through value, not peek, so a useComputed around it follows standings, item
 * and pupils.
 */
const recordsOf = ({ standings, book, pupils }: FinalSession) =>
  finalScoreRecords([...standings.value.values()], book.item.value, pupils.value)

function Recorded({ session, view }: Props) {
  const { entry, submissions, book, pupils } = session
  const records = useComputed(() => recordsOf(session)).value
  const pending = useComputed(() => book.sheet.value.pending.length).value
  const act = async ({ target }: Event) => {
    // One listener serves the buttons of all rows: closest climbs from the clicked node to the
    // element with data-act. A click elsewhere yields an empty object, so deed is undefined and
    // nothing happens.
    const { act: deed, recordId = '' } = (target as Element).closest<HTMLElement>('[data-act]')?.dataset ?? {}
    if (deed === 'remove') await entry.removePending(recordId)
    // A removal ends here as well, since its deed is not "correct". When startCorrection does not
    // succeed, the list stays in view.
    if (deed !== 'correct' || !(await entry.startCorrection(recordId))) return
    view.value = 'entry'
    revealSaveButton()
  }
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: hears the buttons inside */}
      <div id="pending-list" class="m-entry" onClick={(event) => void act(event)}>
        <ScoreList
          title="已录名单"
          records={records}
          summary={finalScoreSummary(records, pupils.value.length)}
        />
      </div>
      <p class="m-muted">保存后会自动发到电脑。更正成绩可回到录入页选择学生；电脑按当前标准判分。</p>
      {pending > 0 && (
        <Button id="sub" disabled={session.stopped.value} onPress={() => void submissions.send()}>
          重试保存 {pending} 条成绩
        </Button>
      )}
    </>
  )
}

function ReadBack({ session, hub }: SessionProps & Pick<ScorePlace, 'hub'>) {
  const { pupils } = session
  // The actions are taken off because their clicks are heard only by the listener in Recorded,
  // which does not surround this list.
  const records = useComputed(() => recordsOf(session).map(({ actions: _, ...record }) => record))
  // Pupils are peeked at when a callback runs, so it sees the current class without subscribing to
  // it. A computer row is eligible only if its student_uid equals the uid of a pupil marked
  // certain; an equal uid on an uncertain pupil does not count.
  return (
    <ComputerScores
      hub={hub}
      computer={session.computer}
      booked={session.booked.value}
      records={() => records.value}
      eligible={({ student_uid }) => pupils.peek().some(({ uid, certain }) => certain && uid === student_uid)}
      summary={(listed) => finalScoreSummary(listed, pupils.peek().length)}
    />
  )
}
