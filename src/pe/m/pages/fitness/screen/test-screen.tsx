/*
 * Lays out the open test around the item the session holds at the moment: head and sync bar,
 * notices, the recording part, then the overviews. Another item arrives through the session's
 * signal, and the keys decide which parts start afresh with it. Two conditions shape the page,
 * whether results come before students and whether the item is timed; together they make a run.
 * The frame also gets a guard to ask before the class is left.
 */
import { useMemo, useState } from 'preact/hooks'
import type { Env } from '../../../../../kit/env/env.ts'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { analysisAddress, leaveAnalysisRoute } from '../../../score-page/analysis-route.ts'
import { type LeaveGuard, ScoreFrame, type ScorePlace } from '../../../score-page/frame.tsx'
import { isRoundLeftBehind } from '../../../score-page/leave-question.ts'
import { RopeCue } from '../../../score-page/run/rope-cue.tsx'
import { Said } from '../../../score-page/said.tsx'
import { AssignBox } from '../assign/box.tsx'
import { RankWalkButton, ResultList } from '../assign/result-list.tsx'
import { TypedResult } from '../assign/typed-result.tsx'
import { GroupPicker } from '../groups/picker.tsx'
import type { ItemProps } from '../item-test.ts'
import { ClassGrades, ComputerPanel, RopeRecords } from '../overview/panels.tsx'
import { ReviewDialog } from '../overview/review.tsx'
import type { FitnessSession } from '../session.ts'
import { SingleEntry } from '../single/panel.tsx'
import { TimedCard } from '../timed/card.tsx'
import { LaneSetup } from '../timed/lane-views.tsx'
import { fitnessContextFor } from '../timed/own-timing.ts'
import { Foot, LatestSubmission } from './foot.tsx'
import { Head, ModeSwitch } from './head.tsx'
import { Notices } from './notices.tsx'
import { SyncBar, SyncHint } from './sync-bar.tsx'

interface Props {
  env: Env
  session: FitnessSession
  place: ScorePlace
}

/** The page at work. What changes its height with the results stands below everything that is tapped. */
export function TestScreen({ env, session, place: opened }: Props) {
  const { desk } = session
  const item = session.item.value
  // Memoised so that the frame is not handed a new place and guard at each draw. The guard looks
  // up the current item when it is asked, so it need not be rebuilt when the item changes.
  const place = useMemo(() => ({ ...opened, guard: guardOf(session) }), [opened, session])
  const { project, batch, id } = item.sheet
  const ropeContext = desk.life.ended.value ? '' : fitnessContextFor(desk.test, batch.id, '')
  const isRun = desk.timingMode.value && project.timing
  // Built once and placed in one of two spots: right below the recording in a run, where its group
  // and lane settings are needed, and at the end otherwise. Another item id makes it anew, so the
  // fold starts closed. The prefix keeps the key apart from that of Recording, a sibling that uses
  // the bare id.
  const more = <MoreSettings key={`more ${id}`} env={env} item={item} isRun={isRun} />
  return (
    <ScoreFrame place={place} foot={<Foot key={id} session={session} item={item} />}>
      <div class="score-context m-block">
        <Head session={session} item={item} place={place} />
        <SyncBar item={item} />
      </div>
      <Said message={desk.message} />
      <Notices session={session} item={item} />
      <Recording key={id} session={session} item={item} />
      <RopeCue item={project.name} context={ropeContext} field="manual" />
      {isRun && more}
      <LatestSubmission item={item} />
      <ClassGrades key={item.sheet.marksKey} item={item} />
      <SyncHint desk={desk} />
      <RopeRecords item={item} />
      <ComputerPanel item={item} />
      {!isRun && more}
      <Dialogs item={item} />
    </ScoreFrame>
  )
}

/**
 * Student first gives SingleEntry and ResultList. Result first gives TimedCard and TypedResult for
 * a timed item, and TypedResult, ResultList and GroupPicker for one without timing. In a run
 * GroupPicker sits among the further settings instead.
 */
function Recording({ session, item }: ItemProps & { session: FitnessSession }) {
  const resultFirst = item.desk.timingMode.value
  const { timing } = item.sheet.project
  return (
    <div class="m-block">
      <ModeSwitch session={session} item={item} />
      {!resultFirst && <SingleEntry item={item} />}
      {resultFirst && timing && <TimedCard item={item} foreign={session.foreignTiming} />}
      {resultFirst && <TypedResult item={item} />}
      {!(resultFirst && timing) && <ResultList item={item} />}
      {resultFirst && !timing && <GroupPicker item={item} />}
    </div>
  )
}

function MoreSettings({ env, item, isRun }: ItemProps & { env: Env; isRun: boolean }) {
  const { className, classId } = item.desk.test.roster
  // The browser opens and closes the fold itself and this state only follows it. The controls for
  // a run are therefore mounted only while the fold is open, and lose their local state when it
  // closes.
  const [isOpen, setOpen] = useState(false)
  return (
    <details class="m-fold fitness-more" onToggle={(event) => setOpen(event.currentTarget.open)}>
      <summary>
        更多设置
        <Icon name="expand_more" />
      </summary>
      <div class="m-block">
        {isRun && isOpen && (
          <>
            <GroupPicker item={item} />
            <RankWalkButton item={item} />
            <LaneSetup item={item} />
          </>
        )}
        <a
          id="go-analysis"
          class="m-link"
          href={analysisAddress(className)}
          onClick={() => leaveAnalysisRoute(env, { kind: 'fitness', from: 'records', className, classId })}
        >
          查看本班分析（体测四率/短板/两批对比）
        </a>
      </div>
    </details>
  )
}

/**
 * One signal holds the dialog, so at most one is open at a time. Any kind other than review is
 * handed to AssignBox as its box, so a new kind needs a branch of its own here.
 */
function Dialogs({ item }: ItemProps) {
  const dialog = item.desk.dialog.value
  if (!dialog) return null
  return dialog.kind === 'review' ? (
    <ReviewDialog item={item} error={dialog.error} />
  ) : (
    <AssignBox item={item} box={dialog} error={dialog.error} />
  )
}

/**
 * Works out each answer when asked, and reads signals with peek so that asking subscribes nobody.
 * Destructuring takes the item's signal and not its value, which keeps the answers current after a
 * switch. isUnderWay is called without its session, so it must not rely on this.
 */
function guardOf({ desk: { life, timing }, item, isUnderWay }: FitnessSession): LeaveGuard {
  return {
    refusal() {
      // A page that has ended gives its own reason first, before any work under way is considered.
      if (!life.holds()) return life.ended.peek()
      return isUnderWay() ? '当前班级还有计时或待提交成绩，请先提交或撤销后再切换班级' : ''
    },
    hasInput() {
      const { entry, sheet } = item.peek()
      // With an unavailable batch the answer is no, even when text has been typed or rows are
      // assigned.
      if (sheet.batch.unavailable) return false
      // Counts only rows that already have a student. With five rows of which three are assigned,
      // 3 goes to isRoundLeftBehind along with the timing. Typed text counts by itself, but not if
      // it is only spaces.
      const bound = sheet.rows.peek().filter(({ assigned }) => assigned).length
      return entry.text.peek().trim() !== '' || isRoundLeftBehind(bound, timing.peek() ?? null)
    },
    isKept: () => item.peek().sheet.keep(),
  }
}
