/*
 * Lays out the manual entry of one result: event, score box, reading of what was typed, member,
 * buttons, and the list that waits to be sent. The parts don't talk to each other directly; they
 * read the session's signals and call the editor, which changes them. What the pane itself shares
 * is the ref to the score box, so that choosing a member or correcting a row can put the cursor
 * there. A timed event brings the stopwatch fold, any other event the note about a race left open.
 */
import type { RefObject } from 'preact'
import { useRef } from 'preact/hooks'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { ChoiceList } from '../../../../../kit/ui/controls/choice-list.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { TeamSession } from '../session.ts'
import { hasUnappliedScore } from '../work/state.ts'
import { RaceLeftHere } from './left-race.tsx'
import { MemberPicker } from './member-picker.tsx'
import { PendingList } from './pending-list.tsx'
import { readRecentEvents } from './recent-events.ts'
import { openTeamScores } from './smart-entry.ts'
import { StopwatchFold } from './stopwatch-fold.tsx'
import { boxWords, eventLabel, isTimed, previewOf, scoreUnit } from './values.ts'

interface Props {
  session: TeamSession
}

export function ScorePane({ session, hub }: Props & { hub: Pick<MHub, 'displayName'> }) {
  const { editor } = session
  const box = useRef<HTMLInputElement>(null)
  const timed = isTimed(session.work.value.event)
  // The fold is in the document even when closed, so it is found here. Unfolding changes its
  // height afterwards, and `StopwatchFold` then scrolls once more; if it was open already, the
  // signal doesn't change and this scroll is the one that counts.
  const openStopwatch = () => {
    editor.stopwatchOpen.value = true
    document.getElementById('stopwatch')?.scrollIntoView({ block: 'center' })
  }
  // A box that already holds a value, such as a time from the stopwatch, is left alone.
  // `preventScroll` keeps the focus from competing with the scroll that `MemberPicker` asks for in
  // the next frame.
  const focusEmptyBox = () => {
    if (!editor.list.peek().rawValue) box.current?.focus({ preventScroll: true })
  }
  return (
    <>
      <SectionHead title="手工录入成绩">
        {timed && <TextButton onPress={openStopwatch}>改用秒表计时 ↓</TextButton>}
      </SectionHead>
      <div class="team-entry">
        <EventChoice session={session} />
        <ScoreBox session={session} box={box} />
      </div>
      <p class="m-muted team-hint" role="status">
        <span>{eventHint(session)}</span>
        {previewOf(editor.list.value.rawValue, session.work.value.event)}
      </p>
      <MemberPicker session={session} displayName={hub.displayName} onChosen={focusEmptyBox} />
      <Actions session={session} />
      {timed ? <StopwatchFold session={session} /> : <RaceLeftHere session={session} />}
      <PendingList session={session} onCorrect={() => box.current?.focus()} />
    </>
  )
}

/**
 * The first match wins, so a reviewed event is named as reviewed even if it was also chosen by
 * hand. `reviewed` holds an event and not a flag: with '100m' reviewed and '200m' shown, the first
 * line no longer applies, without anyone resetting it.
 */
function eventHint({ work, editor }: TeamSession): string {
  const { event, eventChosen } = work.value
  if (editor.reviewed.value === event) return `已核对${eventLabel(event)}，计时不会自动改项目`
  if (eventChosen) return `已手动选择${eventLabel(event)}；计时不会自动改项目`
  if (editor.list.value.fromStopwatch) return `按用时预选${eventLabel(event)}；请核对，点项目可修改`
  return '停表后按用时预选项目，请在登记前核对'
}

function EventChoice({ session }: Props) {
  const { events: offered, task } = session.sheet.value
  // A task gets no group of recent events. Elsewhere, remembered events that this sheet doesn't
  // offer are dropped.
  const recent = task ? [] : readRecentEvents(session.env).filter((key) => offered.includes(key))
  // Takes out what the recent group already shows, so that no event stands in both: with '800m'
  // recent, '100m' and '800m' become just '100m' here.
  const others = session.editor.events.value.filter((key) => !recent.includes(key))
  const options = (keys: readonly string[]) =>
    keys.map((key) => (
      <option key={key} value={key}>
        {eventLabel(key)}
      </option>
    ))
  const { chooseEvent, touchEvents } = session.editor
  return (
    <div class="team-field">
      <span>项目</span>
      <ChoiceList
        label="选择训练项目"
        value={session.work.value.event}
        onChoose={chooseEvent}
        onTouch={touchEvents}
      >
        {recent.length > 0 && <optgroup label="最近使用">{options(recent)}</optgroup>}
        {recent.length > 0 ? <optgroup label="全部项目">{options(others)}</optgroup> : options(others)}
      </ChoiceList>
    </div>
  )
}

/**
 * The input shows the list's `rawValue`, and typing goes through `editor.type`. Enter does the
 * same as the button, except while an input method is composing, when the key belongs to the
 * unfinished characters.
 */
function ScoreBox({ session, box }: Props & { box: RefObject<HTMLInputElement | null> }) {
  const { editor } = session
  const { event } = session.work.value
  const { hint, placeholder, keyboard } = boxWords(event)
  return (
    <label class="team-field team-score" data-unit={scoreUnit(event)}>
      <span>成绩 （{hint}）</span>
      <input
        class="m-input m-num"
        ref={box}
        aria-label="原始成绩"
        autocomplete="off"
        inputMode={keyboard}
        placeholder={placeholder}
        value={editor.list.value.rawValue}
        onInput={({ currentTarget }) => editor.type(currentTarget.value)}
        onKeyDown={({ key, isComposing }) => key === 'Enter' && !isComposing && editor.useScore()}
      />
    </label>
  )
}

/**
 * The left place changes with the list: an unapplied score can be cancelled there, and smart entry
 * is offered once there is none, since `openTeamScores` would refuse before that. On the right,
 * correcting a row takes precedence over the wording for a stopwatch time.
 */
function Actions({ session }: Props) {
  const { editor } = session
  const list = editor.list.value
  const add = list.fromStopwatch ? '核对项目后加入待提交' : '加入待提交'
  return (
    <>
      <div class="m-row team-actions">
        {hasUnappliedScore(list) ? (
          <Button look="small ghost" onPress={editor.cancelScore}>
            取消本次输入
          </Button>
        ) : (
          <Button look="small ghost" onPress={() => openTeamScores(session)}>
            智能录入
          </Button>
        )}
        <Button look="small" onPress={editor.useScore}>
          {list.editingIndex >= 0 ? '更正成绩' : add}
        </Button>
      </div>
      <p class="m-muted">核对项目与运动员后，加入下方待提交；还需点“提交训练成绩”。</p>
    </>
  )
}
