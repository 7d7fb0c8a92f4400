/*
 * Draws the check-in page and ties one check-in object to the page's life. Attendance owns the
 * chosen half day and filter as signals, useCheckIn builds the rest from them and the day, and
 * Register lays out the parts. A new day object brings a new check-in, while the choices stay. The
 * loading hooks run even while the team state stands in the roster's place, since useCheckIn is
 * called before that is decided.
 */
import { useSignal } from '@preact/signals'
import { useLayoutEffect, useMemo } from 'preact/hooks'
import { TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { currentSession } from '../../../catalogue/attendance-schedule.ts'
import { EventOrder } from '../../../catalogue/sports.ts'
import { eventLabel } from '../../../catalogue/sub-events.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useLaterShow, usePageShow, usePullDown } from '../../../runtime/page/life.ts'
import { useTraining, useTrainingStorage } from '../../../use-training.ts'
import { RetryStrip } from '../../../widgets/retry-strip.tsx'
import { TeamContextBar } from '../../../widgets/team/context-bar.tsx'
import { TrainingTeamState, useTeamBlocked } from '../../../widgets/team/team-state.tsx'
import { SessionSwitch } from '../session-switch.tsx'
import { CORRECTION_ROUTE } from './marking.ts'
import { type CheckIn, type Choices, createCheckIn } from './session.ts'
import { useDay, useHalfDay } from './use-day.ts'
import { Confetti } from './views/confetti.tsx'
import { Counters } from './views/counters.tsx'
import { LinkedPhotos, PhotoPreview } from './views/photos.tsx'
import { Roster } from './views/roster.tsx'
import { TodayPlan } from './views/today-plan.tsx'
import './check-in.css'

/**
 * Both visibleAthletes and the chip's label treat 'all' as every event, not as a key to look up.
 */
const FILTERS = ['all', ...EventOrder]

export function Attendance() {
  useRequireAuth()
  const { env } = useTraining()
  const choices: Choices = { session: useSignal(currentSession(env.clock.now())), filter: useSignal('all') }
  const checkIn = useCheckIn(choices)
  const blocked = useTeamBlocked()

  return (
    <div class="m-main check-in">
      {/* It stays while the team is read: a bar that appears reads the team anew, and that would never end. */}
      <TeamContextBar />
      {blocked ? <TrainingTeamState /> : <Register checkIn={checkIn} choices={choices} />}
    </div>
  )
}

function Register({ checkIn, choices }: { checkIn: CheckIn; choices: Choices }) {
  const { navigation } = useTraining()
  return (
    <>
      <Confetti on={checkIn.confetti} />
      <Troubles checkIn={checkIn} />
      <div class="check-in-today">
        <PhotoPreview checkIn={checkIn} />
        <TodayPlan day={checkIn.day} />
      </div>
      <LinkedPhotos checkIn={checkIn} />
      <div class="check-in-controls">
        <SessionSwitch
          chosen={choices.session.value}
          onChoose={(session) => (choices.session.value = session)}
        />
        <TextButton onPress={() => navigation.navigateTraining(CORRECTION_ROUTE)}>补签 / 修改签到</TextButton>
        <TextButton onPress={() => navigation.navigateTraining('/pages/analysis/index')}>统计</TextButton>
      </div>
      <Counters checkIn={checkIn} />
      <ChipRail label="项目">
        {FILTERS.map((event) => (
          <Chip
            key={event}
            chosen={event === choices.filter.value}
            onPress={() => (choices.filter.value = event)}
          >
            {event === 'all' ? '全部' : eventLabel(event)}
          </Chip>
        ))}
      </ChipRail>
      <Roster checkIn={checkIn} />
    </>
  )
}

function useCheckIn(choices: Choices): CheckIn {
  const services = useTraining()
  const day = useDay(useSchoolScope())
  // Only day is listed, because a new one must start with an empty register. The choices object is
  // new at each render, but its two signals stay the same, so the check-in keeps hearing them.
  const checkIn = useMemo(() => createCheckIn(services, day, choices), [day])
  const vaultOpen = useTrainingStorage()
  // Passed as a function, so that busy can be asked at the moment it matters, and peek keeps the
  // page from subscribing to it.
  useHalfDay(choices.session, day.date, () => checkIn.photo.busy.peek())

  // The void matters: an effect may return a cleanup function, not a promise.
  useLayoutEffect(() => void checkIn.loadAll(), [checkIn])
  // After a launch the page is there before the vault, in which corrections may wait.
  useLayoutEffect(checkIn.register.countPending, [checkIn, vaultOpen])
  usePageShow(() => services.store.setActiveTab(0))
  // A later showing reads the marks and photos again and leaves roster and timetable alone;
  // pulling down fetches the roster by force as well.
  useLaterShow(checkIn.register.loadTodayMarks)
  usePullDown(() => checkIn.loadAll(true))
  return checkIn
}

/**
 * The two strips are independent: a failed read and waiting corrections can show together. An
 * empty loadError draws nothing.
 */
function Troubles({ checkIn: { register, retryPending } }: { checkIn: CheckIn }) {
  const loadError = register.loadError.value
  const pending = register.pendingCount.value
  return (
    <>
      {loadError && <RetryStrip onPress={register.loadTodayMarks}>{loadError}</RetryStrip>}
      {pending > 0 && (
        <RetryStrip tone="warn" onPress={retryPending}>
          {`有 ${pending} 条考勤提交结果尚未确认，已保存在本机，点此重试（不会重复入账）`}
        </RetryStrip>
      )}
    </>
  )
}
