/*
 * Keeps teams and members as one JSON text in the key store. Saving a team or member reads the
 * index, merges the row into its list and writes the whole text back. Callers must look at the
 * return value, since a failed write alerts instead of throwing.
 */
import type { KeyStore } from '../../../kit/env/env.ts'
import { fieldsOf, mapsIn, textOf } from '../../../kit/plain-data.ts'
import type { TeamEntry, TeamIndex, TeamMemberRow } from './rows.ts'

export const INDEX_KEY = 'mingtai.pe-team.v1'

/** Teams and members, read afresh by every operation. What could not be written is never given back as saved. */
export function createTeamIndex(local: KeyStore | undefined, alert: (text: string) => void) {
  function index(): TeamIndex {
    try {
      const stored = fieldsOf(JSON.parse(local?.get(INDEX_KEY) ?? 'null'))
      const rows = (name: string) => mapsIn(stored[name])
      // stored comes first: its further fields survive the next save, while the two lists replace
      // the raw ones.
      return { ...stored, teams: rows('teams') as TeamEntry[], members: rows('members') as TeamMemberRow[] }
    } catch {
      return { teams: [], members: [] }
    }
  }

  function saveIndex(next: TeamIndex): boolean {
    // No storage gives false without an alert.
    if (!local) return false
    try {
      local.set(INDEX_KEY, JSON.stringify(next))
      return true
    } catch (error) {
      alert(`⚠️ 训练队数据保存失败（localStorage 可能已满）：${textOf(fieldsOf(error)['message'])}`)
      return false
    }
  }

  return {
    index,
    saveIndex,
    // null means not saved. What comes back is the given row, not the merged one.
    saveTeam(team: TeamEntry): TeamEntry | null {
      const now = index()
      return saveIndex({ ...now, teams: merged(now.teams, team, 'team_id') }) ? team : null
    },
    saveMember(member: TeamMemberRow): TeamMemberRow | null {
      const now = index()
      const members = merged(now.members, member, 'member_id').sort(byClassAndName)
      return saveIndex({ ...now, members }) ? member : null
    },
    membersOf: (teamId: string) => index().members.filter(({ team_id }) => team_id === teamId),
  }
}

function merged<Row extends object>(rows: readonly Row[], row: Row, key: keyof Row): Row[] {
  const at = rows.findIndex((known) => known[key] === row[key])
  // A known row is patched in its place: { name: 'A', sport: 'track' } with { name: 'B' } keeps
  // the sport.
  return at < 0 ? [...rows, row] : rows.map((known, place) => (place === at ? { ...known, ...row } : known))
}

const inPinyinOrder = (a: unknown, b: unknown) => textOf(a).localeCompare(textOf(b), 'zh-CN')

/**
 * A row without a grade sorts as 0, ahead of grade 7; equal grades fall through to class and then
 * name.
 */
const byClassAndName = (a: TeamMemberRow, b: TeamMemberRow) =>
  (a.grade || 0) - (b.grade || 0) ||
  inPinyinOrder(a.class_text, b.class_text) ||
  inPinyinOrder(a.name, b.name)
