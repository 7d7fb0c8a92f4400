import { monthAndDay } from '../days.ts'

/** `month` counts from 1. */
export interface Month {
  year: number
  month: number
}

export const prettyDate = (day: string, today: string): string => (day === today ? '今天' : monthAndDay(day))

/** Leave is asked for today, unless a later day was picked. */
export const leaveDay = (pickedDay: string | undefined, today: string): string =>
  pickedDay && pickedDay > today ? pickedDay : today

export const monthOf = (day: string): Month => ({
  year: Number(day.slice(0, 4)),
  month: Number(day.slice(5, 7)),
})

export function monthAfter({ year, month }: Month, steps: number): Month {
  const first = new Date(Date.UTC(year, month - 1 + steps))
  return { year: first.getUTCFullYear(), month: first.getUTCMonth() + 1 }
}

/** The month's days as YYYY-MM-DD in weeks from Sunday; the places before the 1st are empty. */
export function gridOf({ year, month }: Month): (string | undefined)[] {
  const dayAt = (date: number) => new Date(Date.UTC(year, month - 1, date))
  const blanks = dayAt(1).getUTCDay()
  const days = new Date(Date.UTC(year, month, 0)).getUTCDate()
  return Array.from({ length: blanks + days }, (_, place) =>
    place < blanks
      ? undefined
      : dayAt(place - blanks + 1)
          .toISOString()
          .slice(0, 10),
  )
}
