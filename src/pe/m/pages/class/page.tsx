/*
 * Lays out the class test: settings, messages, the entry of results, the heat and the end of the
 * lesson, with the save button in the foot. All parts read the signals of one session and call its
 * entry, heat and exits, so they stay in step without passing state among themselves. A closed
 * lesson replaces the settings and the test with its own view, but keeps the foot for a heat that
 * still has laps.
 */
import './class.css'
import { useComputed } from '@preact/signals'
import { useEffect } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { MHub } from '../../hub/mhub-api.ts'
import { type ClassRoster, unassignedNotice } from '../../recording/class/roster.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { PE_SCORE_INPUT } from '../../score-entry/input/score-input.ts'
import { PE_PINYIN } from '../../score-entry/pinyin/pinyin.ts'
import { isRoundLeftBehind } from '../../score-page/leave-question.ts'
import { Said } from '../../score-page/said.tsx'
import { UnsentElsewhere } from '../../score-page/unsent-elsewhere.tsx'
import { lessonLabel } from '../../shell/lessons/resolution.ts'
import { openTiming } from '../../timing/stopwatch/stopwatch.ts'
import { CurrentHeat, CurrentStudent, ResultEntry } from './entry/panel.tsx'
import { StudentList } from './entry/student-list.tsx'
import { openHistorySheet } from './history/sheet.tsx'
import { LessonEnd } from './lesson-end/lesson-end.tsx'
import { ClosedLesson } from './run/closed-lesson.tsx'
import { HeatPanel } from './run/heat-panel.tsx'
import { StartSignalCard } from './run/start-signal-card.tsx'
import type { ClassTestSession } from './session.ts'
import { ItemChoice, TestSettings } from './test/head.tsx'

interface SessionProps {
  session: ClassTestSession
}

interface PageProps extends SessionProps {
  roster: ClassRoster
  hub: MHub
  address: URL
}

export function ClassTestPage({ session, roster, hub, address }: PageProps) {
  const unassigned = unassignedNotice(roster)
  const { entry, heat, closed } = session
  // Reduced to a boolean, so that this component renders again when a heat begins or ends and not
  // at every further lap.
  const inHeat = useComputed(() => isHeat(session)).value
  const isChosen = useComputed(() => entry.selected.value !== undefined).value
  useEffect(() => {
    // Asked at the moment of leaving, hence the function. Typed text counts only while the lesson
    // is open, but a round left behind counts in a closed one too. The bound runners are peeked at
    // because nothing needs to follow them here.
    const hasInput = () =>
      (!closed && entry.hasUnsaved()) || isRoundLeftBehind(heat.bound.peek(), session.timing() ?? null)
    PE_SCORE_INPUT.guardReturn(hasInput, session.isKept)
  }, [session, entry, heat, closed])
  // A run opens without the list that searches by initials, and may be followed by another item on the playground.
  useEffect(() => void PE_PINYIN.load().catch(() => undefined), [])
  return (
    <PageFrame
      page="class"
      title="随堂测试"
      address={address}
      token={hub.navigationToken()}
      actions={
        <button
          type="button"
          class="m-link"
          aria-label="查看手机登记历史"
          onClick={() => openHistorySheet(session, hub)}
        >
          历史
        </button>
      }
      foot={(inHeat || (isChosen && !closed)) && <Foot session={session} />}
    >
      {!closed && (
        <div class="score-context m-block">
          {unassigned && <Notice tone="warn">{unassigned}</Notice>}
          <TestSettings session={session} />
          <ItemChoice session={session} />
          <StartSignalCard name={session.item.value.name} />
        </div>
      )}
      <Said message={session.message} notice={session.notice} />
      {closed ? (
        <ClosedLesson session={session} token={hub.navigationToken()} />
      ) : (
        <Test session={session} address={address} />
      )}
    </PageFrame>
  )
}

/** A heat of another lesson that was never saved, with the way to it. */
function ElsewhereLeft({ session }: SessionProps) {
  // Reading the signal here, in a component of its own, keeps a change of the left heat from
  // rendering the whole test again.
  const left = session.leftHeat.value
  if (!left) return null
  const label = `${lessonLabel(left.lesson)} · ${left.project}`
  return <UnsentElsewhere label={label} onGo={() => session.exits.toHeat(left)} />
}

/**
 * The field for the result has two places, and at most one is filled: beside the student for an
 * untimed item, below the stopwatch for a timed one. Both need a chosen student and a closed list.
 * Once a timed item has laps, the current heat takes the place of the student, the list and the
 * field.
 */
function Test({ session, address }: SessionProps & Pick<PageProps, 'address'>) {
  const { listOpen, entry } = session
  const inHeat = useComputed(() => isHeat(session)).value
  const isChosen = useComputed(() => entry.selected.value !== undefined).value
  const timed = session.item.value.preset.timing === true
  // Under an item without a stopwatch, its card leads back to whatever is being timed.
  const isTimingOpen = useComputed(() => openTiming.value !== null).value
  const open = listOpen.value
  return (
    <>
      <ElsewhereLeft session={session} />
      <section class="m-block">
        <div class="m-entry">
          {inHeat ? <CurrentHeat session={session} /> : <CurrentStudent session={session} />}
          {!timed && !open && isChosen && <ResultEntry session={session} />}
        </div>
        {open && !inHeat && <StudentList session={session} />}
      </section>
      {(timed || isTimingOpen) && <HeatPanel session={session} address={address} />}
      {timed && !inHeat && !open && isChosen && (
        <div class="m-entry class-timed" data-after-run="">
          <ResultEntry session={session} named />
        </div>
      )}
      <LessonEnd session={session} />
    </>
  )
}

/**
 * Laps alone are not enough: under an item without a stopwatch the page stays with single students
 * even if laps exist.
 */
const isHeat = ({ item, heat }: ClassTestSession) =>
  item.value.preset.timing === true && heat.laps.value.length > 0

function Foot({ session }: SessionProps) {
  const { entry, heat } = session
  // Any text in blocked stops both buttons, whichever of them is shown.
  const stopped = session.blocked.value !== ''
  // Counts the runners bound to laps, not the laps. With three laps and two runners the button
  // says "保存本组 2 人"; with none it is disabled and says what to do first.
  const bound = heat.bound.value
  return (
    <>
      <Counts session={session} />
      {isHeat(session) ? (
        <Button id="sub" disabled={stopped || bound === 0} onPress={heat.save}>
          {bound > 0 ? `保存本组 ${bound} 人` : '按冲线顺序点学生后保存'}
        </Button>
      ) : (
        <Button id="sub" disabled={stopped || !entry.ready.value} onPress={() => entry.save()}>
          保存并下一位
        </Button>
      )}
    </>
  )
}

/** In sight even where the queue bar is not, and as wide whatever it says: the button beside it stays put. */
function Counts({ session }: SessionProps) {
  const standings = [...session.standings.value.values()]
  const refused = standings.filter((standing) => standing.refused).length
  // On its way each score is unsent for a moment: that is not worth a word.
  const unsent = session.stuck.value ? standings.filter((standing) => standing.unsent).length : 0
  // Unsent scores go before refused ones, and only one of the two is named. While sending is
  // stuck, 3 unsent and 2 refused give "3 人还没发到电脑"; when it is not, unsent is 0 and the text is
  // "需处理 2 人". With neither, the value is false and nothing is added.
  const trouble = unsent > 0 ? `${unsent} 人还没发到电脑` : refused > 0 && `需处理 ${refused} 人`
  return (
    <p class="m-muted class-counts">
      已录 {standings.length} 人{trouble && <b>{trouble}</b>}
    </p>
  )
}
