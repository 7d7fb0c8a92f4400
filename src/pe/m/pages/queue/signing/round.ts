import { batch, computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Marks } from './marks.ts'

/** The marks of one sign-in, and the day that they are for. */
export interface Round {
  readonly marks: ReadonlySignal<Marks>
  readonly date: ReadonlySignal<string>
  /** Says whose day it is where the page has stood open over night; else empty. */
  readonly dayNotice: ReadonlySignal<string>
  /** The marks were begun on another day than this one. */
  readonly isOld: ReadonlySignal<boolean>
  mark(next: Marks): void
  chooseDate(date: string): void
  begin(): void
  /** The page stands on another day. */
  turn(): void
}

const NO_MARKS: Marks = new Map()

export function createRound(localDate: () => string): Round {
  const marks = signal(NO_MARKS)
  const today = signal(localDate())
  const date = signal(today.peek())
  /** The day of the first mark. */
  const begunOn = signal('')
  /** The day on which the teacher chose another one; empty where the round is of its own day. */
  const chosenOn = signal('')
  const isOld = computed(() => marks.value.size > 0 && begunOn.value !== today.value)

  const turn = () => {
    today.value = localDate()
    if (marks.peek().size === 0 && !chosenOn.peek()) date.value = today.peek()
  }
  const begin = () =>
    batch(() => {
      marks.value = NO_MARKS
      // What was chosen is for the rounds of that day.
      if (chosenOn.peek() !== localDate()) chosenOn.value = ''
      turn()
    })

  return {
    marks,
    date,
    dayNotice: computed(() => {
      const isJustChosen = !isOld.value && chosenOn.value === today.value
      if (date.value === today.value || isJustChosen) return ''
      const way = isOld.value ? '日期改成今天，会清空标记、重新开始一轮' : '要签今天的到，请改上方日期'
      return `这是 ${date.value} 的签到。${way}`
    }),
    mark(next) {
      batch(() => {
        turn()
        if (marks.peek().size === 0) begunOn.value = today.peek()
        marks.value = next
      })
    },
    isOld,
    chooseDate(next) {
      turn()
      chosenOn.value = next === today.peek() ? '' : today.peek()
      date.value = next
    },
    begin,
    turn,
  }
}
