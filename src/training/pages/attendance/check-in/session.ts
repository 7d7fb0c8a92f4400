import { computed, type ReadonlySignal, type Signal } from '@preact/signals'
import type { HalfDay } from '../../../../kit/time/cloud-days.ts'
import { cutoffFor, isSessionActive } from '../../../catalogue/attendance-schedule.ts'
import { dayRangeUtc8, weekdayUtc8 } from '../../../catalogue/utc8-dates.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { attendanceQueueOf } from '../queue/queue.ts'
import { createGroupPhoto, type GroupPhoto } from './group-photo.ts'
import { createMarking, type Marking } from './marking.ts'
import { visibleAthletes } from './marks.ts'
import { createRegister } from './register.ts'
import type { Sitting } from './sitting.ts'
import type { DayScope } from './use-day.ts'

/** They outlast a change of day, school or team. */
export interface Choices {
  session: Signal<HalfDay>
  /** An event's key, or `all`. */
  filter: Signal<string>
}

/** The check-in of one day at one school. Another day or school gets a new one. */
export interface CheckIn extends Sitting, Marking {
  photo: GroupPhoto
  /** Whether the school trains in the chosen half day. */
  scheduled: ReadonlySignal<boolean>
  /** Roster, timetable and marks; a roster read moments ago is kept unless `force`. */
  loadAll(force?: boolean): Promise<unknown>
}

/** Where no training is planned, nobody can be late for it. */
const END_OF_DAY = '23:59'

export function createCheckIn(services: PageServices, day: DayScope, { session, filter }: Choices): CheckIn {
  const { store, overlays } = services
  const weekday = weekdayUtc8(dayRangeUtc8(day.date).start)
  const queue = attendanceQueueOf(services)
  const register = createRegister(services, queue, day)
  const scheduled = computed(() => isSessionActive(store.schedule.value, session.value, weekday))
  const memberIds = computed(() => (store.currentTeamId.value ? store.teamMemberIds.value : undefined))
  const sitting: Sitting = {
    day,
    register,
    queue,
    session,
    visible: computed(() => visibleAthletes(store.athletes.value, memberIds.value, filter.value)),
    cutoff: computed(() =>
      scheduled.value ? cutoffFor(store.schedule.value, session.value, weekday) : END_OF_DAY,
    ),
    tell: (title, content) => overlays.confirm({ title, content, confirmText: '知道了', showCancel: false }),
  }
  return {
    ...sitting,
    ...createMarking(services, sitting),
    photo: createGroupPhoto(services, sitting),
    scheduled,
    loadAll: async (force) =>
      day.current() &&
      Promise.all([store.fetchAthletes(force), store.fetchSchedule(), register.loadTodayMarks()]),
  }
}
