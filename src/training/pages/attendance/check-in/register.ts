import { batch, type ReadonlySignal, signal } from '@preact/signals'
import type { HalfDay } from '../../../../kit/time/cloud-days.ts'
import type { TodayPhotos } from '../../../api/photos.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import type { AttendanceQueue } from '../queue/queue.ts'
import { type DayRecords, readDayRecords } from '../records.ts'
import { type AttendanceMark, type Marks, marksOf } from './marks.ts'
import type { DayScope } from './use-day.ts'

/** One athlete in one half day. */
export interface Seat {
  session: HalfDay
  athleteId: string
}

/** What is known of one day. Many writes may be under way; a read never takes one of them back. */
export interface Register {
  readonly marks: ReadonlySignal<Readonly<Record<HalfDay, Marks>>>
  readonly photos: ReadonlySignal<TodayPhotos>
  /** Corrections that wait on the phone. */
  readonly pendingCount: ReadonlySignal<number>
  /** Empty while the last read was whole. */
  readonly loadError: ReadonlySignal<string>
  /** Those of the last read that was applied; none before the first. */
  records(): DayRecords | undefined
  /** Without a seat: whether any write is under way. */
  isWriting(seat?: Seat): boolean
  loadTodayMarks(): Promise<void>
  countPending(): void
  /** The seat gets the mark that `send` gives. The write that ends last has the day read again. */
  write(seat: Seat, send: () => Promise<AttendanceMark>): Promise<void>
  /** For a write that may mark anybody: reads under way are worthless, and one follows it. */
  writeMany<T>(send: () => Promise<T>): Promise<T>
  keepPhoto(session: HalfDay, photoUrl: string): void
}

type Deps = Pick<PageServices, 'attendanceApi' | 'photos'>

const keyOf = ({ session, athleteId }: Seat) => `${session}:${athleteId}`

export function createRegister(deps: Deps, queue: AttendanceQueue, day: DayScope): Register {
  const marks = signal<Record<HalfDay, Marks>>({ morning: new Map(), afternoon: new Map() })
  const photos = signal<TodayPhotos>({})
  const writing = signal<readonly string[]>([])
  const pendingCount = signal(0)
  const loadError = signal('')
  let records: DayRecords | undefined
  /** Raised by every read and write. A read that returns to another number is out of date. */
  let turn = 0

  function countPending(): void {
    pendingCount.value = queue.listPendingAttendanceOps().length
  }

  async function loadTodayMarks(): Promise<void> {
    if (!day.current()) return
    const own = ++turn
    countPending()
    const [readRecords, readPhotos] = await Promise.all([
      readDayRecords(deps, day.date).catch(() => undefined),
      deps.photos.getTodayPhotos().catch(() => undefined),
    ])
    if (own !== turn || !day.current()) return
    batch(() => {
      if (readRecords && writing.peek().length === 0) {
        records = readRecords
        marks.value = { morning: marksOf(records.morning), afternoon: marksOf(records.afternoon) }
      }
      if (readPhotos) photos.value = readPhotos
      const missing = [...(readRecords ? [] : ['签到记录读取失败']), ...(readPhotos ? [] : ['合影读取失败'])]
      loadError.value = missing.length > 0 ? [...missing, '点此重试'].join('，') : ''
    })
  }

  async function write(seat: Seat, send: () => Promise<AttendanceMark>): Promise<void> {
    const { session, athleteId } = seat
    writing.value = [...writing.peek(), keyOf(seat)]
    turn++
    try {
      const mark = await send()
      if (!day.current()) return
      marks.value = { ...marks.peek(), [session]: new Map(marks.peek()[session]).set(athleteId, mark) }
    } finally {
      turn++
      writing.value = writing.peek().filter((key) => key !== keyOf(seat))
      if (writing.peek().length === 0) void loadTodayMarks()
    }
  }

  return {
    marks,
    photos,
    pendingCount,
    loadError,
    records: () => records,
    isWriting: (seat) => (seat ? writing.value.includes(keyOf(seat)) : writing.value.length > 0),
    loadTodayMarks,
    countPending,
    write,
    writeMany(send) {
      turn++
      return send().finally(() => void loadTodayMarks())
    },
    keepPhoto(session, photoUrl) {
      photos.value = { ...photos.peek(), [session]: photoUrl }
    },
  }
}
