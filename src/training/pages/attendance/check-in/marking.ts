/*
 * Marks athletes along two paths. Marks set through markOne go straight to the cloud; corrections
 * go through the attendance queue, together with the record the coach last saw. Both pass mayWrite
 * first and then register.write, which shows the new mark once the send has succeeded. A tap on a
 * card picks the path by whether the seat is marked. Failures are told to the coach if the day is
 * still the current one, and retryPending asks the queue to retry what it has kept.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { Stop } from '../../../../kit/env/env.ts'
import { listOf } from '../../../../kit/plain-data.ts'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { isAttendanceError } from '../queue/errors.ts'
import { snapshotOf } from '../records.ts'
import { type AttendanceMark, CORRECTIONS, type Correction, fromCorrection, fromRecord } from './marks.ts'
import type { Register, Seat } from './register.ts'
import type { Sitting } from './sitting.ts'

type Kind = 'sign' | 'leave' | 'absent'

export interface Marking {
  /** For a moment after the last athlete was marked. */
  readonly confetti: ReadonlySignal<boolean>
  /** Checks an unmarked athlete in, and offers to correct a marked one. */
  tapCard(seat: Seat): Promise<unknown>
  /** Goes straight to the cloud, and is never repeated. */
  markOne(seat: Seat, kind: Kind): Promise<void>
  /** Goes through the queue, which keeps it until the cloud has confirmed it. */
  correctMark(seat: Seat, status: Correction): Promise<void>
  retryPending(): Promise<void>
}

type Deps = Pick<PageServices, 'env' | 'store' | 'attendanceApi' | 'overlays' | 'navigation'>

export const CORRECTION_ROUTE = '/packages/attendanceEdit/index'

const CONFETTI_MS = 1400

export function createMarking(deps: Deps, sitting: Sitting): Marking {
  const { env, store, attendanceApi, overlays, navigation } = deps
  const { day, register, queue, tell } = sitting
  const confetti = signal(false)
  let stopConfetti: Stop | undefined

  const isChosen = ({ session }: Seat) => session === sitting.session.peek()

  // One write at a time for a seat, while other seats stay free. The seat must belong to the half
  // day now chosen and its athlete to the present roster, as either may have changed since the
  // card was drawn.
  const mayWrite = (seat: Seat) =>
    day.admitTap() &&
    isChosen(seat) &&
    !register.isWriting(seat) &&
    store.athletes.peek().some(({ id }) => id === seat.athleteId)

  const sayUnread = () => void tell('请先读取考勤', '原签到记录尚未取得，请重新读取后再修改。')

  /** Until the day was read for the first time everybody looks unmarked, also who came in time. */
  const isFirstReadUnderWay = () => !register.records() && !register.loadError.peek()

  // The mark comes from the record in the reply, not from the kind that was asked: a plain
  // check-in sends no status and may come back late. A reply without a usable record for this
  // athlete counts as a failure, so no mark is shown on a guess.
  async function checkIn({ session, athleteId }: Seat, kind: Kind): Promise<AttendanceMark> {
    const item = kind === 'sign' ? { athleteId } : { athleteId, status: kind }
    const { success, data } = await attendanceApi.checkIn([item], { cutoff: sitting.cutoff.peek(), session })
    const record = listOf(data).find((told) => told.athleteId === athleteId)
    const mark = success && record && fromRecord(record)
    if (!mark) throw new Error('签到未保存，请重试')
    return mark
  }

  function celebrate(): void {
    // A second round 1000 ms after the first would lose its confetti 400 ms later if the old timer
    // still ran.
    stopConfetti?.()
    confetti.value = true
    stopConfetti = env.clock.after(CONFETTI_MS, () => {
      confetti.value = false
    })
    overlays.toast('本组已全部标记', 'success')
  }

  async function markOne(seat: Seat, kind: Kind): Promise<void> {
    if (!mayWrite(seat)) return
    if (kind !== 'sign' && isFirstReadUnderWay()) return sayUnread()
    // Counted before the write, because afterwards the seat is no longer unmarked. The filter
    // matters: the last one open among those on screen is enough.
    const unmarked = sitting.visible
      .peek()
      .filter(({ id }) => !isMarked(register, { ...seat, athleteId: id }))
    const isLast = unmarked.length === 1 && unmarked[0]?.id === seat.athleteId
    try {
      await register.write(seat, () => checkIn(seat, kind))
      if (isLast && day.current() && isChosen(seat)) celebrate()
    } catch (error) {
      if (day.current()) overlays.toast(failureText(error, '标记失败，请重试'))
    }
  }

  async function correctMark(seat: Seat, status: Correction): Promise<void> {
    if (!mayWrite(seat)) return
    const { session, athleteId } = seat
    const seen = register.records()?.[session]
    if (!seen) {
      sayUnread()
      return register.loadTodayMarks()
    }
    // The status goes with a snapshot of what the last read showed, which is why a day without
    // records is refused above.
    const items = [{ athleteId, status, expected: snapshotOf(seen.get(athleteId)) }]
    try {
      await register.write(seat, async () => {
        await queue.submitAttendance({ date: day.date, session, items })
        return fromCorrection(status)
      })
    } catch (error) {
      const title = isAttendanceError(error) && error.retained ? '考勤结果未确认' : '考勤未提交'
      const content = `${failureText(error, '提交失败')}\n所选状态：${CORRECTIONS[status]}；原标记已保留。`
      if (day.current()) void tell(title, content)
    }
    register.countPending()
  }

  async function offerCorrection(seat: Seat): Promise<unknown> {
    if (navigation.isIntegratedTraining()) {
      const query = `athleteId=${encodeURIComponent(seat.athleteId)}&session=${seat.session}`
      return navigation.navigateTraining(`${CORRECTION_ROUTE}?${query}`)
    }
    const status = await overlays.actionSheet<Correction>({
      title: store.athletes.peek().find(({ id }) => id === seat.athleteId)?.name ?? '修改签到',
      actions: [
        { key: 'on_time', label: '改为已到' },
        { key: 'leave', label: '改为请假' },
        { key: 'absent', label: '改为没到' },
      ],
    })
    // Without a status nothing is sent. correctMark asks mayWrite once more, as the sheet may have
    // stood open for a while.
    return status && correctMark(seat, status)
  }

  async function retryPending(): Promise<void> {
    if (!day.admitTap() || register.isWriting()) return
    const result = await overlays.loading('核对中…', queue.retryPendingAttendanceOps()).catch(() => undefined)
    if (!result || !day.current()) return
    if (result.error) void tell('仍有未确认的提交', result.error.message)
    else void tell('已确认入账', `已确认 ${result.confirmed} 条考勤提交。`)
    // Read again even when some stay unconfirmed, as others may have been entered.
    await register.loadTodayMarks()
  }

  return {
    confetti,
    async tapCard(seat) {
      if (!mayWrite(seat)) return undefined
      return isMarked(register, seat) ? offerCorrection(seat) : markOne(seat, 'sign')
    },
    markOne,
    correctMark,
    retryPending,
  }
}

function isMarked({ marks }: Register, { session, athleteId }: Seat): boolean {
  return marks.peek()[session].has(athleteId)
}
