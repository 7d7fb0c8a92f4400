import { type Fields, mapsIn, textOf } from '../../../../kit/plain-data.ts'
import type { Field } from './days.ts'

/** How far a class has come in its unit plan, as the teacher has confirmed it on the computer. */
export interface UnitProgress {
  rosterClassId?: Field
  peClassId?: Field
  doneLessons?: Field
  totalLessons?: Field
  unitTitle?: Field
  /** The phone got excerpts of the lessons' texts. */
  mobileTruncated?: unknown
  lessons?: unknown
}

export interface UnitLesson {
  /** Counts from 1 within the unit. */
  no?: Field
  content?: Field
  detail?: Field
  goals?: Field
  keyQuestion?: Field
  slysd?: Field
}

export interface UnitPlanState {
  progress: UnitProgress
  /** The lesson to teach next. */
  next: UnitLesson | undefined
  completed: boolean
}

/** The unit plan of a class; nothing unless exactly one plan names both its ids. */
export function unitForClass(
  config: Fields | null | undefined,
  rosterClassId: string | undefined,
  peClassId: string | undefined,
): UnitPlanState | undefined {
  if (!rosterClassId || !peClassId) return undefined
  const [progress, another] = mapsIn<UnitProgress>(config?.['classProgress']).filter(
    (row) => textOf(row.rosterClassId) === rosterClassId && textOf(row.peClassId) === peClassId,
  )
  if (!progress || another) return undefined
  const done = Number(progress.doneLessons)
  const total = textOf(progress.totalLessons) ? Number(progress.totalLessons) : Number.NaN
  return {
    progress,
    next: done >= total ? undefined : lessonOf(progress, done + 1),
    completed: total > 0 && done >= total,
  }
}

/** The lessons of a unit that the phone was sent. */
export const lessonsOf = (progress: UnitProgress): UnitLesson[] => mapsIn<UnitLesson>(progress.lessons)

function lessonOf(progress: UnitProgress, no: number): UnitLesson | undefined {
  if (!Number.isInteger(no) || no < 1) return undefined
  const [lesson, another] = lessonsOf(progress).filter((row) => Number(row.no) === no)
  return another ? undefined : lesson
}
