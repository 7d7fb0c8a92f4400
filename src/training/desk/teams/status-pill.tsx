/*
 * Turns a member's status into a coloured label, treating a missing status or one outside the
 * table, such as the default, as in training.
 */
import { entryOf } from '../../../kit/plain-data.ts'
import { Pill, type Tone } from '../widgets/cards.tsx'

const ACTIVE = { label: '在训', tone: 'green' } as const

const STATUSES: Record<string, { label: string; tone: Tone }> = {
  injured: { label: '伤病', tone: 'amber' },
  leave: { label: '请假', tone: 'amber' },
  archived: { label: '已归档', tone: 'slate' },
}

export function StatusPill({ status = 'active' }: { status: string | undefined }) {
  const { label, tone } = entryOf(STATUSES, status) ?? ACTIVE
  return <Pill tone={tone}>{label}</Pill>
}
