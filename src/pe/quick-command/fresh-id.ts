import { randomLetters } from '../points/ids.ts'

/** A new id of letters and digits only. */
export function freshId(prefix: string, time: Date): string {
  return prefix + time.getTime().toString(36) + randomLetters()
}
