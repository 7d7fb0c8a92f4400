import { type Signal, signal } from '@preact/signals'
import { describeMissingAthletes } from '../../../api/endpoints/removed-athletes.ts'
import type { Training } from '../../../create-training.ts'
import type { Current } from '../../../identity/people.ts'

type Named = { id: string; name: string }

/** Tells the coach of athletes who left the list without the coach's doing. */
export interface Notices {
  lines: Signal<readonly string[]>
  /** Those whose going is no news: deleted here, or named already. */
  expected: Set<string>
  add(...lines: string[]): void
  /** Asks the cloud why these are missing, and says so. */
  explain(missing: readonly Named[]): Promise<void>
  /** To be told each new list. */
  compare(athletes: readonly Named[]): void
}

export function createNotices(
  { classifyMissingAthletes }: Pick<Training, 'classifyMissingAthletes'>,
  current: Current,
): Notices {
  const lines = signal<readonly string[]>([])
  const expected = new Set<string>()
  let seen: readonly Named[] = []

  function add(...more: string[]): void {
    lines.value = [...lines.peek(), ...more]
  }

  async function explain(missing: readonly Named[]): Promise<void> {
    const names = new Map(missing.map(({ id, name }) => [id, name]))
    const reasons = await classifyMissingAthletes([...names.keys()])
    if (current()) add(...describeMissingAthletes(reasons, (id) => names.get(id) || '某学员'))
  }

  function compare(athletes: readonly Named[]): void {
    const listed = new Set(athletes.map(({ id }) => id))
    const gone = seen.filter(({ id }) => !listed.has(id))
    const surprising = gone.filter(({ id }) => !expected.has(id))
    // A restored backup may bring them back, and then their going is news again.
    for (const { id } of gone) expected.delete(id)
    seen = athletes
    if (surprising.length > 0 && current()) void explain(surprising)
  }

  return { lines, expected, add, explain, compare }
}
