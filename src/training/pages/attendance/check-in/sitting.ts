import type { ReadonlySignal } from '@preact/signals'
import type { HalfDay } from '../../../../kit/time/cloud-days.ts'
import type { Athlete } from '../../../store/state.ts'
import type { AttendanceQueue } from '../queue/queue.ts'
import type { Register } from './register.ts'
import type { DayScope } from './use-day.ts'

/** What marking and the group photo both work on. */
export interface Sitting {
  day: DayScope
  register: Register
  queue: AttendanceQueue
  /** The half day that the coach has chosen. */
  session: ReadonlySignal<HalfDay>
  /** The athletes on the screen. */
  visible: ReadonlySignal<readonly Athlete[]>
  /** Today's, for the chosen half day: the cloud calls late whoever comes after it. */
  cutoff: ReadonlySignal<string>
  /** A dialog with nothing to decide. */
  tell(title: string, content: string): Promise<unknown>
}
