/*
 * Lists planned sessions along with the state of the read behind them. Trouble, loading and the
 * list are judged separately, so sessions already at hand stay in view while a retry strip or a
 * loading line stands above them.
 */
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Wait } from '../../../../kit/ui/status/notice.tsx'
import { isApiError } from '../../../api/errors.ts'
import type { TeamPlans } from '../../../page-kit/use/plans.ts'
import { useTraining } from '../../../use-training.ts'
import { RetryStrip } from '../../../widgets/retry-strip.tsx'
import { SessionLine } from '../../../widgets/session-line.tsx'
import type { TodaySession } from './session.ts'

interface PlanCardProps {
  title: string
  note: string
  read: TeamPlans
  sessions: readonly TodaySession[]
  emptyText: string
  /** Gives each line its own button. */
  onStart?: ((session: TodaySession) => void) | undefined
}

export function PlanCard({ title, note, read, sessions, emptyText, onStart }: PlanCardProps) {
  const { navigation } = useTraining()
  const trouble = troubleOf(read)
  // The empty text waits for a complete read, because having no sessions during loading or after a
  // failure does not prove that the day is free.
  return (
    <section class="m-block">
      <div class="m-head">
        <h2>
          {title} <span class="m-muted">{note}</span>
        </h2>
        <TextButton onPress={() => navigation.navigateTraining('/packages/plans/index')}>
          周期计划 ›
        </TextButton>
      </div>
      {trouble && <RetryStrip onPress={read.retry}>{trouble}</RetryStrip>}
      {read.loading && <Wait>加载课表…</Wait>}
      {read.complete && sessions.length === 0 && <p class="m-card m-muted">{emptyText}</p>}
      {sessions.length > 0 && (
        <ul class="m-lanes">
          {sessions.map((planned, at) => (
            <li key={at}>
              <SessionLine session={planned.session} />
              {onStart && (
                <Button look="small" onPress={() => onStart(planned)}>
                  开始本节
                </Button>
              )}
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}

/**
 * Gives the empty string when there is no trouble, which also hides the strip. Missing teams come
 * first, since the timetable cannot be checked without them. An API error adds its own message if
 * it has one; any other error gets a general text, so its raw message does not reach the coach.
 */
function troubleOf({ teamsFailed, error }: TeamPlans): string {
  if (teamsFailed) return '队伍资料尚未取得，暂不能核对课表，点此重试'
  if (!error) return ''
  return isApiError(error) && error.message
    ? `课表没读到：${error.message}，点此重试`
    : '课表加载失败，点此重试'
}
