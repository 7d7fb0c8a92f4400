/*
 * Shows the stopwatch screen on which finishes are timed, given to athletes and sent back to the
 * score rows. Each lap from the stopwatch goes into `laps`, whose signals draw the list again;
 * assigning, dropping, filling and leaving all go through it too. The only state kept here is
 * which lap has its picker open. When the laps of another session are being checked, the same list
 * is shown without the stopwatch.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { stopwatchScore } from '../../../../records/stopwatch-round.ts'
import type { Athlete } from '../../../../store/state.ts'
import { ChoiceChips } from '../../choice-chips.tsx'
import type { Entry } from '../session.ts'
import { ClassroomStopwatchAdapter, LapButtonPlace } from './classroom-stopwatch.tsx'
import { countUnassigned, sessionLabel } from './lap-rows.ts'
import { assertNewTiming, type LapOverlayContext, type Laps } from './laps.ts'
import { ToolScreen } from './tool-screen.tsx'

interface LapOverlayProps {
  entry: Entry
  laps: Laps
  context: LapOverlayContext
}

/** The stopwatch, and under it the finishes that wait for their athletes. */
export function LapOverlay({ entry, laps, context }: LapOverlayProps) {
  const { services, place, roster } = entry
  const teamName = services.store.currentTeam.value?.name ?? ''
  const rows = laps.rows.value
  // Of five laps with two unassigned, the button names 3 and the line below it 2. The button
  // counts assigned laps, which can be more than get filled: a lap stays if its athlete already
  // has an input or is not listed.
  const unassigned = countUnassigned(rows)
  const busy = laps.busy.value
  // Checking another session changes `sessionId` but leaves the handoff as it was, so the two then
  // differ. The stopwatch and its floating button belong to the handoff's session and are left
  // out, so no new lap lands among the older ones.
  const ownSession = context.sessionId === context.handoff.sessionId

  const foot = (
    <>
      {ownSession && <LapButtonPlace handoff={context.handoff} />}
      {laps.error.value && <Notice tone="bad">{laps.error.value}</Notice>}
      <Button
        busy={busy}
        onPress={laps.backFill}
      >{`回填到记录（已绑定 ${rows.length - unassigned} 条）`}</Button>
      <p class="m-muted">{unassigned > 0 && `还有 ${unassigned} 条待归属，未回填，已保留。`}</p>
    </>
  )
  return (
    <ToolScreen
      title={`${teamName || '当前队伍'} · ${place.item.label}`}
      subtitle={`${roster.members.value.length} 名队员 · 冲线后逐人归属`}
      wayOut={<TextButton onPress={laps.leave}>返回记录</TextButton>}
      foot={foot}
      onClose={laps.leave}
    >
      {context.otherSessionIds.map((id) => (
        <Button key={id} look="small ghost" disabled={busy} onPress={() => laps.checkSession(id)}>
          {`核对冲线：${sessionLabel(id)}`}
        </Button>
      ))}
      {ownSession ? (
        <ClassroomStopwatchAdapter
          handoff={context.handoff}
          userId={place.userId}
          eventLabel={place.item.label}
          teamName={teamName}
          onLap={laps.addLap}
          beforeStart={() => assertNewTiming(entry)}
        />
      ) : (
        <Notice>正在核对原课次的冲线。开始新的计时请返回记录后重开秒表。</Notice>
      )}
      <h3>{`待保存冲线（${rows.length}）· 点「待归属」选择本队队员`}</h3>
      <LapList entry={entry} laps={laps} />
    </ToolScreen>
  )
}

function LapList({ entry, laps }: Pick<LapOverlayProps, 'entry' | 'laps'>) {
  // Holds one lap id, so opening a picker closes the one before; tapping the same lap again closes
  // it.
  const [selected, setSelected] = useState<string>()
  const athletes = entry.services.store.athletes.value
  // Looks among the store's athletes and not just the members on offer; an id that is not found is
  // shown as it stands.
  const nameOf = (id: string) => athletes.find((athlete) => athlete.id === id)?.name ?? id
  if (laps.rows.value.length === 0)
    return <p class="m-muted">开始计时后，每按一次冲线计次会在这里生成一行。</p>

  // The picker closes after a choice. Dropping needs no such step: once the lap is gone its picker
  // goes with it, and if the question is declined the picker stays open.
  function assign(lapId: string, athleteId: string): void {
    laps.assign(lapId, athleteId)
    setSelected(undefined)
  }
  return (
    <ol class="m-lanes">
      {laps.rows.value.map(({ lapId, ms, athleteId }) => (
        <li key={lapId} class="entry-lap">
          <button
            type="button"
            class="m-row"
            aria-expanded={lapId === selected}
            onClick={() => setSelected(lapId === selected ? undefined : lapId)}
          >
            <span class="m-grow m-num">{`${stopwatchScore(ms).toFixed(2)} s`}</span>
            {athleteId === null ? <span class="m-link">待归属（点选）</span> : <b>{nameOf(athleteId)}</b>}
          </button>
          {lapId === selected && (
            <MemberPicker
              members={entry.roster.members.value}
              chosen={athleteId ?? ''}
              onChoose={(id) => assign(lapId, id)}
              onDrop={() => laps.drop(lapId)}
            />
          )}
        </li>
      ))}
    </ol>
  )
}

function MemberPicker(props: {
  members: readonly Athlete[]
  chosen: string
  onChoose: (id: string) => void
  onDrop: () => void
}) {
  const { members, chosen, onChoose, onDrop } = props
  const picker = useRef<HTMLDivElement>(null)
  // The picker is mounted anew for each lap opened, so running once is enough. It scrolls the
  // parent, the whole list item, so that the lap time comes into view with the choices; `nearest`
  // moves nothing that is already visible.
  useLayoutEffect(() => picker.current?.parentElement?.scrollIntoView({ block: 'nearest' }), [])
  return (
    <div class="entry-lap-picker" ref={picker}>
      <div class="m-row">
        <span class="m-grow m-muted">
          {members.length > 0 ? '选择本队队员归属此冲线' : '本队暂无队员，无法归属'}
        </span>
        <TextButton onPress={onDrop}>多按的，删掉</TextButton>
      </div>
      <ChoiceChips
        options={members.map(({ id, name }) => ({ key: id, label: name }))}
        chosen={chosen}
        onChoose={onChoose}
      />
    </div>
  )
}
