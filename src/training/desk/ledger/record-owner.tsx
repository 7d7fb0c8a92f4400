/*
 * Shows whose record it is in a table cell, and tells Person whether the athlete is still in the
 * member map.
 */
import type { ScoreRecord } from '../../records/records-api.ts'
import { ownerOf } from '../team.ts'
import { useDesk } from '../use-desk.ts'
import { Person } from '../widgets/table.tsx'

export function RecordOwner({ record }: { record: ScoreRecord }) {
  const { members } = useDesk().team
  const { name, className } = ownerOf(members, record)
  return <Person name={name} line={className} known={members.has(record.athleteId)} />
}
