/*
 * Assembles the team store: one database connection shared by the writers of rows, roll calls and
 * judged results, beside an index of teams and members in local storage. The index and the
 * database cannot share a transaction, so deletions change the index first and touch results only
 * once that is saved. Reads by team or member fetch the whole store and filter it.
 */
import type { Clock, Databases, KeyStore, Random } from '../../../kit/env/env.ts'
import { createConnection, DB_NAME } from './connection.ts'
import { createJudgedWrites } from './judged-writes.ts'
import { createRollCall } from './roll-call.ts'
import { createRowWrites } from './row-writes.ts'
import { keyOf, STORES, type StoreName, type TeamIndex, type TeamRows } from './rows.ts'
import { createTeamIndex, INDEX_KEY } from './team-index.ts'

export interface TeamWorld {
  local: KeyStore | undefined
  databases: Databases | undefined
  clock: Pick<Clock, 'now'>
  random: Pick<Random, 'fraction'>
  /** Says something that the teacher must not miss. */
  alert(text: string): void
}

/** A new id for a result. */
export const uid = ({ clock, random }: Pick<TeamWorld, 'clock' | 'random'>): string =>
  `r${clock.now().toString(36)}${random.fraction().toString(36).slice(2, 8)}`

/** The teams' data on the teacher's computer. Every database operation is one transaction. */
export function createTeamStore(world: TeamWorld) {
  const connection = createConnection(world.databases)
  const teamIndex = createTeamIndex(world.local, world.alert)
  const rowWrites = createRowWrites(connection)
  const allOf = <Name extends StoreName>(name: Name) => connection.read<TeamRows[Name]>(name)

  // change gives only the lists that shrink; the index's other fields are kept. Throwing here
  // stops the caller before it deletes results.
  const removeFromIndex = (change: (index: TeamIndex) => Partial<TeamIndex>) => {
    const index = teamIndex.index()
    if (teamIndex.saveIndex({ ...index, ...change(index) })) return
    throw new Error('训练队数据保存失败，删除未保存（本机写入出错），请重试')
  }

  return {
    KEY: INDEX_KEY,
    DB_NAME,
    STORE_NAME: 'records',
    STORES,
    keyOf,
    // A getter, since the held connection changes when the database is opened or closed.
    get db() {
      return connection.held()
    },
    open: connection.open,

    ...teamIndex,
    // The number given back counts deleted results, not members.
    async deleteTeam(teamId: string): Promise<number> {
      const stays = ({ team_id }: { team_id?: string }) => team_id !== teamId
      removeFromIndex(({ teams, members }) => ({
        teams: teams.filter(stays),
        members: members.filter(stays),
      }))
      // Goes by the team_id on each result, so a member's results from another team stay.
      return rowWrites.clearRecords(teamId)
    },
    async deleteMember(memberId: string): Promise<number> {
      removeFromIndex(({ members }) => ({
        members: members.filter(({ member_id }) => member_id !== memberId),
      }))
      // null leaves the team out of the match.
      return rowWrites.clearRecords(null, memberId)
    },

    allOf,
    _all: () => allOf('records'),
    recordsOfTeam: async (teamId: string) =>
      (await allOf('records')).filter(({ team_id }) => team_id === teamId),
    recordsOfMember: async (memberId: string) =>
      (await allOf('records')).filter(({ member_id }) => member_id === memberId),

    ...rowWrites,
    ...createRollCall(connection),
    ...createJudgedWrites(connection, {
      uid: () => uid(world),
      now: () => new Date(world.clock.now()).toISOString(),
    }),
  }
}
