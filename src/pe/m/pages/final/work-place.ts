import type { Env } from '../../../../kit/env/env.ts'
import { fieldsOf, textOf } from '../../../../kit/plain-data.ts'

/** Where the teacher works, for a page that opens anew in the middle of it. */
export interface WorkPlace {
  examId: string
  /** Empty: the exam's first. */
  itemName: string
  /** What new items begin with, where the teacher has set it; else empty. */
  date: string
  /** The exam is one that the teacher has just set up. */
  isNew: boolean
}

const PLACE_KEY = 'pe-m-final-place.v1'

export function notePlace({ session }: Pick<Env, 'session'>, place: WorkPlace): void {
  try {
    session.set(PLACE_KEY, JSON.stringify(place))
  } catch {
    // The page then opens on the latest exam.
  }
}

export function notedPlace({ session }: Pick<Env, 'session'>): WorkPlace | undefined {
  try {
    const { examId, itemName, date, isNew } = fieldsOf(JSON.parse(session.get(PLACE_KEY) ?? '{}'))
    return { examId: textOf(examId), itemName: textOf(itemName), date: textOf(date), isNew: isNew === true }
  } catch {
    return undefined
  }
}
