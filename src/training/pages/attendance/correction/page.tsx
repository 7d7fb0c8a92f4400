/*
 * Lets the coach add or change marks of the current team for a chosen day and half day. `when`
 * starts from the route's query and is the one source for both: a change of it makes
 * `useCorrection` build a new correction, which then loads its records. The rows open the dialog
 * through that correction, while `pending` outlives it and keeps what still waits to be sent. An
 * athlete named in the query is opened once, as soon as records and members are there.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'preact/hooks'
import { cloudDay, DAY_MS, dayBoundsOf, type HalfDay } from '../../../../kit/time/cloud-days.ts'
import { Chip } from '../../../../kit/ui/controls/chip.tsx'
import { SESSION_LABELS } from '../../../catalogue/attendance-schedule.ts'
import { type SchoolScope, useSchoolScope, useUntilReplaced } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { DatePicker } from '../../../runtime/device/pickers.tsx'
import { useLaterShow, useRouteQuery } from '../../../runtime/page/life.ts'
import { useTraining, useTrainingStorage } from '../../../use-training.ts'
import { TeamContextBar } from '../../../widgets/team/context-bar.tsx'
import { TrainingTeamState } from '../../../widgets/team/team-state.tsx'
import { useLaterHalfDay } from '../later-half-day.ts'
import { attendanceQueueOf } from '../queue/queue.ts'
import { attendanceDefaults, backFillWindow, isHalfDay } from '../queue/submission.ts'
import { SessionSwitch } from '../session-switch.tsx'
import { EditDialog } from './edit-dialog.tsx'
import { createPending } from './pending.ts'
import { PendingBox, Refusal } from './pending-box.tsx'
import { Rows } from './rows.tsx'
import { type Correction, createCorrection } from './session.ts'
import { type Members, useMembers } from './use-members.ts'
import './correction.css'

/**
 * Date and half day together decide which records are loaded; `athleteId` serves `useOpenOnce`
 * alone.
 */
interface When {
  date: string
  session: HalfDay
  /** Whose mark the check-in page has sent the coach here for. */
  athleteId?: string | null
}

export function AttendanceEdit() {
  useRequireAuth()
  const { env, store } = useTraining()
  const query = useRouteQuery()
  const scope = useSchoolScope()
  // The query is read for the first drawing only; afterwards the coach's choice counts.
  const [when, setWhen] = useState(() => whenOf(query, env.clock.now()))
  const teamReady = store.currentTeamId.value !== null && store.teamStatus.value === 'ready'
  const { correction, pending } = useCorrection(scope, when, teamReady)
  const members = useMembers(scope)
  // The new value carries no `athleteId`, so the request from the query ends with it. The second
  // function tells whether a dialog is open, and `peek` asks that without subscribing the page.
  useLaterHalfDay(
    () => setWhen(attendanceDefaults(env.clock.now())),
    () => correction.edit.peek() !== undefined,
  )
  useOpenOnce(when.athleteId, correction, members)

  // This return must stay below the hooks, which have to run in the same order at every drawing.
  if (!teamReady) {
    return (
      <div class="m-main">
        <TrainingTeamState />
      </div>
    )
  }
  const halfDay = `${when.date} · ${SESSION_LABELS[when.session]}`
  return (
    <div class="m-main">
      <TeamContextBar />
      <div>
        <h2>补签 / 修改签到</h2>
        <p class="m-muted">
          支持最近30天。按本队当前名单核对；同校同一队员、同日同一时段的考勤共用，修改后会同步显示在其他队伍。
        </p>
      </div>
      <WhenControls when={when} disabled={correction.saving.value} onChange={setWhen} />
      <p class="m-muted">{`本次提交：${halfDay}（点上方按钮可改日期和上午/下午）`}</p>
      <Refusal pending={pending} />
      <PendingBox pending={pending} correction={correction} team={members.athletes} />
      <Rows correction={correction} members={members} />
      <EditDialog
        correction={correction}
        team={members.athletes}
        where={`${store.currentTeam.value?.name} · ${halfDay}`}
      />
    </div>
  )
}

/**
 * Each part falls back by itself: a date that `dayBoundsOf` does not accept is replaced by the
 * usual one, while a valid half day beside it is kept.
 */
function whenOf(query: URLSearchParams, now: number): When {
  const usual = attendanceDefaults(now)
  const [date, session] = [query.get('date'), query.get('session')]
  return {
    date: date && dayBoundsOf(date) ? date : usual.date,
    session: isHalfDay(session) ? session : usual.session,
    athleteId: query.get('athleteId'),
  }
}

function useCorrection(scope: SchoolScope, { date, session }: When, teamReady: boolean) {
  const services = useTraining()
  const { store, overlays } = services
  const queue = attendanceQueueOf(services)
  const vaultOpen = useTrainingStorage()
  // This depends on the scope alone, so a refusal or message is still there after the coach turns
  // to another date or half day.
  const pending = useMemo(() => createPending(queue, overlays, scope.current), [scope])
  // A change of day, half day, team readiness or member list gives a new correction without
  // records or an open dialog. `inUse` is part of `current` so that late answers to the old one
  // can be told from those to the new.
  const correction = useUntilReplaced(
    (inUse) =>
      createCorrection(
        { ...services, queue, pending },
        date,
        session,
        () => teamReady && inUse() && scope.current(),
      ),
    [scope, date, session, teamReady, store.teamMemberIds.value],
  )
  // After a launch the page is there before the vault, in which corrections may wait.
  useLayoutEffect(() => void correction.load(), [correction, vaultOpen])
  // Showing the page again also sends what waits, since `load` does that before it reads.
  useLaterShow(correction.load)
  return { correction, pending }
}

/**
 * The ref outlasts a replaced correction, so a dialog that the coach has closed does not come back
 * after another date is picked or the records are read again.
 */
function useOpenOnce(
  athleteId: When['athleteId'],
  correction: Correction,
  { athletes, lack }: Members,
): void {
  const opened = useRef(false)
  const { value, loading } = correction.records.value
  // Opened before the records are there, the dialog would take a marked athlete for one without a
  // record. The membership check is needed because the dialog draws nothing for an athlete outside
  // the team.
  const ready = value !== undefined && !loading && !lack && athletes.some(({ id }) => id === athleteId)
  useEffect(() => {
    if (!ready || !athleteId || opened.current) return
    opened.current = true
    correction.open(athleteId)
  }, [ready, athleteId, correction])
}

function WhenControls({
  when,
  disabled,
  onChange,
}: {
  when: When
  disabled: boolean
  onChange: (when: When) => void
}) {
  // Taken at each drawing, so the allowed window and the two shortcuts move on with the clock.
  const now = useTraining().env.clock.now()
  // Spreading `when` keeps the half day and the requested athlete while the date changes.
  const pick = (date: string) => onChange({ ...when, date })
  const shortcuts = { 今天: cloudDay(now), 昨天: cloudDay(now - DAY_MS) }
  return (
    <div class="m-block">
      <div class="correction-when">
        <DatePicker
          kind="date"
          label="日期"
          value={when.date}
          {...backFillWindow(now)}
          disabled={disabled}
          onPick={pick}
        >
          {`日期：${when.date}`}
        </DatePicker>
        {Object.entries(shortcuts).map(([label, date]) => (
          <Chip key={label} chosen={date === when.date} disabled={disabled} onPress={() => pick(date)}>
            {label}
          </Chip>
        ))}
      </div>
      <SessionSwitch
        chosen={when.session}
        disabled={disabled}
        onChoose={(session) => onChange({ ...when, session })}
      />
    </div>
  )
}
