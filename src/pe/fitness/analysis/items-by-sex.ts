import { entryOf, textOf } from '../../../kit/plain-data.ts'

const OF_THE_OTHER_SEX: Readonly<Record<string, readonly string[]>> = {
  1: ['situps_1min', 'run_800m_ms'],
  2: ['pull_up', 'run_1000m_ms'],
}

/** A grade's items without those of the other sex. Below grade 7 boys and girls take the same, sit-ups too. */
export function itemsBySex<Key extends string>(items: readonly Key[], grade: number, gender: unknown): Key[] {
  const others = grade >= 7 ? entryOf(OF_THE_OTHER_SEX, textOf(gender)) : undefined
  return items.filter((key) => !others?.includes(key))
}
