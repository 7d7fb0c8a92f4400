/*
 * Fetches the sports catalogue and the teacher's teams from the cloud and leaves a copy of each in
 * the tab, from which the cached methods answer without a request. Both copies are filed by
 * school; the team copy also carries its owner, which is compared before the copy is given out. A
 * team load goes in order: the team list, the details of all teams at once, then the plans, with a
 * check after each step that the session is still the one it began with.
 */
import { fieldsOf, isMap } from '../../kit/plain-data.ts'
import { localDate } from '../../kit/time/local-date.ts'
import { demandOk, failure, rowsOf } from './envelope.ts'
import { catalogOf, type SportsCatalog } from './events.ts'
import { type Reads, teamPath } from './reads.ts'
import type { Requests } from './requests.ts'
import { configKey, type Sessions, type TeacherSession } from './sessions.ts'
import { adaptConfig, type CloudConfig, type CloudTeam, type CloudTeamDetail } from './team-config.ts'
import { type CloudWorld, keepCopy, readStored } from './world.ts'

/** What the team page starts with, each with a copy in the tab for when the cloud is out of reach. */
export interface Loads {
  loadCatalog(): Promise<SportsCatalog | null>
  cachedCatalog(): SportsCatalog | null
  /** Rejects rather than give teams that are not whole. */
  loadTeamConfig(): Promise<CloudConfig>
  /** Only that of this very account and school. */
  cachedTeamConfig(): CloudConfig | null
}

interface Deps {
  world: Pick<CloudWorld, 'clock' | 'session'>
  sessions: Sessions
  requests: Requests
  reads: Reads
}

const catalogKey = (schoolId: string) => `pe-team-cloud-catalog:${schoolId}`

export function createLoads({ world, sessions, requests, reads }: Deps): Loads {
  const demandData = async (path: string) => demandOk(await requests.apiFetch(path)).data

  // The stamp stored beside a team config. All four fields must match on reading, so raising
  // `version` puts older copies out of use.
  const ownerOf = ({ accountId, schoolId }: TeacherSession) => ({
    version: 2,
    accountId,
    schoolId,
    sessionStoreKey: sessions.storeKey,
  })

  return {
    async loadCatalog() {
      const session = sessions.get()
      const catalog = catalogOf(await reads.getSports())
      if (catalog && session) keepCopy(world.session, catalogKey(session.schoolId), catalog)
      return catalog
    },

    cachedCatalog() {
      const session = sessions.get()
      const kept = session && readStored(world.session, catalogKey(session.schoolId))
      return typeof kept === 'object' ? (kept as SportsCatalog | null) : null
    },

    async loadTeamConfig() {
      // Each request runs under the session that is current when it starts, so without the checks
      // a switch between two steps could mix two schools' data.
      const { session, check } = sessions.watch()
      const teams = rowsOf<CloudTeam>(await demandData('/teams'))
      check()
      if (teams.length === 0) return adaptConfig([], [], [])
      const details = await Promise.all(teams.map(({ id }) => demandData(teamPath(id))))
      check()
      if (!details.every(isMap)) throw failure('ATHLETE_READ_INCOMPLETE', '云端名单读取不完整')
      const plans = await reads.getPlans(localDate(world.clock))
      check()
      const config = adaptConfig(teams, rowsOf<CloudTeamDetail>(details), plans)
      if (session?.accountId)
        keepCopy(world.session, configKey(session.schoolId), { ...ownerOf(session), config })
      return config
    },

    cachedTeamConfig() {
      const session = sessions.get()
      // The key names just the school, so colleagues sharing a tab would find each other's copy.
      // The stamp tells them apart, but not if both account ids are empty.
      if (!session?.accountId) return null
      const kept = fieldsOf(readStored(world.session, configKey(session.schoolId)))
      const isOwn = Object.entries(ownerOf(session)).every(([name, value]) => kept[name] === value)
      return isOwn && fieldsOf(kept['config'])['ok'] ? (kept['config'] as CloudConfig) : null
    },
  }
}
