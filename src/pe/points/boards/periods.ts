import { mapsIn, trimmed } from '../../../kit/plain-data.ts'
import { addDays, dayOf, noonOf } from '../days.ts'
import type { StoredRow } from '../ledger.ts'

/** Days written YYYY-MM-DD, both included. */
export interface Period {
  from: string
  to: string
}

/** A look at the ledger; what is left out does not narrow it. */
export interface LedgerWindow {
  class_id?: string | undefined
  from?: string | undefined
  to?: string | undefined
}

const MARCH = 2
const JULY = 6
const SEPTEMBER = 8
const NEXT_FEBRUARY = 13

/** The day, week, month or term around a day, by default today; nothing for another kind or an unreadable day. */
export function periodRange(kind: string, day?: Date | string | null): Period | undefined {
  const noon = readDay(day)
  if (!noon) return undefined
  const [year, month] = [noon.getFullYear(), noon.getMonth()]
  switch (kind) {
    case 'day':
      return { from: dayOf(noon), to: dayOf(noon) }
    case 'week':
      return weekOf(noon)
    case 'month':
      return months(year, month, month)
    case 'term':
      if (month < MARCH) return months(year - 1, SEPTEMBER, NEXT_FEBRUARY)
      // August already belongs to the coming term.
      return month <= JULY ? months(year, MARCH, JULY) : months(year, SEPTEMBER, NEXT_FEBRUARY)
    default:
      return undefined
  }
}

/** Noon of a day, by default of today; nothing for an unreadable one. */
export function readDay(day: Date | string | null | undefined): Date | undefined {
  return noonOf(typeof day === 'string' ? trimmed(day) : dayOf(new Date(day ?? Date.now())))
}

/** Monday to Sunday of a day's week, or of one so many weeks before it. */
export function weekOf(day: Date, weeksBack = 0): Period {
  const toMonday = -((day.getDay() + 6) % 7) - 7 * weeksBack
  return { from: addDays(day, toMonday), to: addDays(day, toMonday + 6) }
}

/** The rows of a class and a period. A row whose time cannot be read lies in no period. */
export function filterRows(rows: readonly StoredRow[], { class_id, from, to }: LedgerWindow): StoredRow[] {
  const classId = trimmed(class_id)
  return mapsIn(rows).filter((row) => {
    if (classId && trimmed(row.class_id) !== classId) return false
    const time = new Date(trimmed(row.at))
    if (Number.isNaN(time.getTime())) return false
    const day = dayOf(time)
    return (!from || day >= from) && (!to || day <= to)
  })
}

function months(year: number, first: number, last: number): Period {
  return { from: dayOf(new Date(year, first, 1, 12)), to: dayOf(new Date(year, last + 1, 0, 12)) }
}
