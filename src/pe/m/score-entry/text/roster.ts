import type { SmartEntryPerson } from './parse.ts'

/** How a student is told from the others: number, name, detail. */
export function displayName({ number = '', name, detail }: SmartEntryPerson): string {
  const short = number.length > 9 ? `尾号 ${number.slice(-4)}` : number
  return [short, name, detail].filter(Boolean).join(' · ')
}

/** The students as a list shows them. Whoever reads like another one cannot be chosen. */
export function visibleRoster<Person extends SmartEntryPerson>(roster: readonly Person[]): Person[] {
  const uses = new Map<string, number>()
  for (const person of roster) {
    const shown = displayName(person)
    uses.set(shown, (uses.get(shown) ?? 0) + 1)
  }
  return roster.map((person) =>
    !person.blocked && (uses.get(displayName(person)) ?? 0) > 1
      ? { ...person, blocked: '同名且编号无法区分，请先核对名册' }
      : person,
  )
}

/** Equal texts: the same students in the same order. */
export function rosterMark(roster: readonly SmartEntryPerson[]): string {
  return JSON.stringify(roster.map(({ key, name, number, detail }) => [key, name, number, detail]))
}
