import { signal } from '@preact/signals'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { LessonContext } from '../../../shell/lessons/resolution.ts'
import { type ClassTest, freshTest } from './class-test.ts'
import { beganAt, isEmpty } from './draft.ts'

/** Which day a test is of. A lesson's tests are of its day; any other one stays with the day it was begun for. */
export interface TestDays {
  /** The date that a new test gets. */
  date(): string
  fresh(): ClassTest
  /** The test after this one: it keeps a date that the teacher has chosen today. */
  following(test: ClassTest): ClassTest
  /** Nobody would go on with it: it is empty, and from an earlier day. */
  isOver(test: ClassTest): boolean
  /** It was begun on another day, and is of that day. Whoever computes from it follows `lookAgain`. */
  isOld(test: ClassTest): boolean
  /** The teacher is back, perhaps on another day. */
  lookAgain(): void
}

interface Deps {
  dayOf: MHub['localDate']
  lesson: LessonContext | undefined
  /** A new name for a test. */
  name(): string
}

export function createTestDays({ dayOf, lesson, name }: Deps): TestDays {
  const today = signal(dayOf())
  const date = () => lesson?.date ?? dayOf()
  const fresh = () => freshTest(date(), name())
  const isEarlier = (test: ClassTest) => !lesson && dayOf(beganAt(test)) !== today.value
  return {
    date,
    fresh,
    following: (test) => (lesson || isEarlier(test) ? fresh() : { ...fresh(), date: test.date }),
    isOver: (test) => isEmpty(test) && isEarlier(test),
    isOld: (test) => isEarlier(test) && test.date !== today.value,
    lookAgain() {
      today.value = dayOf()
    },
  }
}
