/*
 * Holds the state and the steps of correcting one team's marks on one half day. `open` copies the
 * athlete's record into `edit`, `choose` changes the wish, and `save` submits it through the queue
 * and reads the records back to compare. A submission that could not be confirmed may stay in the
 * queue; `load` and `retry` send it again before reading. Saving has precedence: loading, retrying
 * and closing do nothing while it runs.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { HalfDay } from '../../../../kit/time/cloud-days.ts'
import type { AttendanceRecord, AttendanceStatus } from '../../../api/endpoints/attendance.ts'
import type { Current } from '../../../identity/people.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { createLoadSlot, createWriteSlot, type Loaded } from '../../../page-kit/slots.ts'
import { isAttendanceError } from '../queue/errors.ts'
import type { AttendanceQueue } from '../queue/queue.ts'
import { readDayRecords, type SessionRecords, snapshotOf } from '../records.ts'
import type { Pending } from './pending.ts'

/** The open dialog. */
export interface Edit {
  athleteId: string
  /** What the coach saw when it opened. */
  record: AttendanceRecord | undefined
  /**
   * The coach's present choice, which may differ from the status in `record`.
   */
  status: AttendanceStatus
  /**
   * Empty when there is nothing to report.
   */
  error: string
  /** The status of a save that waits on the phone. */
  retained?: AttendanceStatus | undefined
}

/** The marks of one team on one half day. Another team, day or half day gets a new one. */
export interface Correction {
  readonly records: ReadonlySignal<Loaded<SessionRecords>>
  readonly edit: ReadonlySignal<Edit | undefined>
  readonly saving: ReadonlySignal<boolean>
  readonly retrying: ReadonlySignal<boolean>
  /** Sends what waits, then reads. */
  load(): Promise<void>
  open(athleteId: string): void
  choose(status: AttendanceStatus): void
  close(): void
  save(): Promise<void>
  retry(): Promise<void>
  discard(id: string): Promise<void>
}

interface Deps extends Pick<PageServices, 'attendanceApi' | 'overlays'> {
  queue: AttendanceQueue
  pending: Pending
}

export function createCorrection(deps: Deps, date: string, session: HalfDay, current: Current): Correction {
  const { overlays, queue, pending } = deps
  const records = createLoadSlot<SessionRecords>(current)
  const saving = createWriteSlot(current)
  const retrying = createWriteSlot(current)
  const edit = signal<Edit>()

  // The read covers the whole day; one half day is picked from it.
  const read = async () => (await readDayRecords(deps, date))[session]
  const shown = () => records.state.peek().value

  /** When it fails, the list stays as it is. */
  function readQuietly(): Promise<void> {
    // A failed read would set the error, and the rows hide the list on any error. Handing back the
    // earlier records avoids that; with none to hand back, the failure goes through.
    const before = shown()
    return records.load(() => (before ? read().catch(() => before) : read()))
  }

  // `undefined` closes the dialog. Other fields are merged into an open one only, so a late answer
  // cannot open a dialog that is gone.
  function change(fields: Partial<Edit> | undefined): void {
    const open = edit.peek()
    edit.value = open && fields && { ...open, ...fields }
  }

  async function load(): Promise<void> {
    // A running save reads the records back itself.
    if (saving.busy.peek()) return
    await records.load(async () => {
      // Sending must come before reading, or the list would show marks from before the
      // submissions. An error that `retry` returns does not stop the read; it is shown as the
      // pending message. With nothing waiting, an old message is cleared.
      if (queue.listPendingAttendanceOps().length > 0) await pending.retry()
      else pending.refresh('')
      return read()
    })
  }

  /** Whether the cloud shows the new status afterwards. */
  async function submit({ athleteId, status, record }: Edit): Promise<boolean> {
    // `expected` is the record as the dialog showed it, not as the list may have it by now. If
    // this call throws, the steps after it are skipped and `save` explains the error.
    await queue.submitAttendance({
      date,
      session,
      items: [{ athleteId, status, expected: snapshotOf(record) }],
    })
    pending.refresh('')
    // Calling `load` here would do nothing, because the save is still running.
    await records.load(read)
    const { value, error } = records.state.peek()
    // A failed read-back counts as not shown, not as a failed save: the submission itself has gone
    // through.
    return !error && value?.get(athleteId)?.status === status
  }

  async function save(): Promise<void> {
    // Keeps the choice as it was at the press, so the submission and the messages speak of the
    // same one. Without loaded records nothing is sent, as the earlier state is unknown.
    const wish = edit.peek()
    if (!wish || !shown()) return
    change({ error: '' })
    const outcome = await saving.run(() => submit(wish))
    if (!outcome) return
    if (!outcome.ok) return explain(outcome.error, wish.status)
    change(undefined)
    if (outcome.value) return overlays.toast(wish.record ? '签到已修改并读回' : '补签已保存并读回', 'success')
    overlays.toast('已入账，读回待核对')
    // The mark is entered but was not seen in the cloud's answer, so the records are read once
    // more.
    await load()
  }

  async function explain(error: Error, status: AttendanceStatus): Promise<void> {
    change({ error: failureText(error, '保存失败，原选择保留，请重试') })
    // Other errors say nothing about what the queue keeps, so `retained` stays as it was.
    if (!isAttendanceError(error)) return
    // With `previous_unconfirmed` it is the older choice that waits, not this one.
    if (error.kind !== 'previous_unconfirmed') change({ retained: error.retained ? status : undefined })
    pending.refresh()
    // Earlier submissions were settled on the way, or the cloud's record differs from the expected
    // one: in both cases the list is out of date. The open dialog keeps its own record.
    if (error.settledEarlier > 0 || error.kind === 'conflict') await readQuietly()
  }

  async function retry(): Promise<void> {
    if (saving.busy.peek()) return
    const outcome = await retrying.run(async () => {
      const { confirmed, dropped, error } = await pending.retry()
      // With one confirmed and none dropped the records are read again; with none of either they
      // cannot have changed through this retry. The read belongs to the run, so the buttons stay
      // disabled until it ends.
      if (confirmed + dropped > 0) await readQuietly()
      return !error
    })
    // A retry that threw and one that returned an error both end in the second toast.
    if (outcome?.ok && outcome.value) overlays.toast('已确认入账', 'success')
    else if (outcome) overlays.toast('仍未确认')
  }

  return {
    records: records.state,
    edit,
    saving: saving.busy,
    retrying: retrying.busy,
    load,
    open(athleteId) {
      const record = shown()?.get(athleteId)
      // Without a record the choice starts at `on_time`. `retained` is left out, so a newly opened
      // dialog begins with the ordinary save label.
      edit.value = { athleteId, record, status: record?.status ?? 'on_time', error: '' }
    },
    choose: (status) => change({ status, error: '' }),
    // Closing during a save would lose the place where its error is shown.
    close() {
      if (!saving.busy.peek()) change(undefined)
    },
    save,
    retry,
    async discard(id) {
      // `load` runs only after a completed discarding, since it sends whatever is still in the
      // queue.
      if (await pending.discard(id)) await load()
    },
  }
}
