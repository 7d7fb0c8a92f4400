/*
 * Publishes the timetable functions under one name and prepares their arguments on the way.
 * Schedules and overrides, which may be null, pass through `mapsIn` before the day functions get
 * them, and a missing or empty date gives way to today's by the browser's clock. The sibling
 * modules do the reckoning, and several of their functions are handed on unchanged.
 */
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { mapsIn } from '../../../../kit/plain-data.ts'
import { publish } from '../../../../kit/publish.ts'
import { localDate } from '../../../../kit/time/local-date.ts'
import {
  type DayException,
  type EffectiveLesson,
  effectiveLessons,
  exceptionsOf,
  type TimetableEntry,
  type TimetableOverride,
  weekColumns,
} from './days.ts'
import { currentOf, type DueLessonPrompt, duePrompt, lessonPromptKey, nextOf } from './now.ts'
import { DOW_CN, minutes, weekdayOf } from './times.ts'
import { unitForClass } from './units.ts'

type Schedule = readonly TimetableEntry[] | null | undefined
type Overrides = readonly TimetableOverride[] | null | undefined

/**
 * Asks for the clock at each call rather than once at load, so a page left open past midnight
 * moves on to the new day.
 */
const today = (date?: number | string | Date | null) => localDate(browserEnv().clock, date)
const timetable = (schedule: Schedule, overrides: Overrides) => ({
  schedule: mapsIn<TimetableEntry>(schedule),
  overrides: mapsIn<TimetableOverride>(overrides),
})

/** Which lessons take place, when, and what is taught in them. An empty date stands for today. */
export const PE_M_SCHEDULE = publish('PE_M_SCHEDULE', {
  minutes,
  // `||` and not `??`, so that an empty string means today as well.
  dowOf: (date?: string) => weekdayOf(date || today()),
  DOW_CN,
  effectiveDayLessons: (schedule: Schedule, overrides: Overrides, date?: string): EffectiveLesson[] =>
    effectiveLessons(timetable(schedule, overrides), date || today()),
  dayExceptions: (schedule: Schedule, overrides: Overrides, date?: string): DayException[] =>
    exceptionsOf(timetable(schedule, overrides), date || today()),
  // Takes no overrides, so exceptions for single days cannot show in this grid.
  weekGrid: (schedule: Schedule) => weekColumns(mapsIn(schedule)),
  nextOf,
  currentOf,
  lessonPromptKey,
  /** Nothing while the app is in the background; `promptedKeys`: the lessons that the teacher was told of. */
  dueLessonPrompt: (
    schedule: Schedule,
    overrides: Overrides,
    date: string,
    now: string,
    isAppForeground: boolean,
    promptedKeys: ReadonlySet<string> | undefined,
  ): DueLessonPrompt | undefined =>
    isAppForeground && promptedKeys
      ? duePrompt(timetable(schedule, overrides), date || today(), now, promptedKeys)
      : undefined,
  unitForClass,
  localDate: today,
})
