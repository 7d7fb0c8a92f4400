import type { Page } from 'playwright-core'
import { vaultKey } from '../src/training/vault/keys.ts'
import { schoolDb } from '../stand-ins/cloud/ground/school-rows.ts'
import { addAthlete } from '../stand-ins/cloud/training/athletes.ts'
import { athletes, teamMembers, teams } from '../stand-ins/cloud/training/tables.ts'
import { defaultOwner } from '../stand-ins/owners.ts'
import type { Bench } from './bench.ts'

const TEAM_ID = 'team-of-the-bench'
const OWNER = { userId: defaultOwner.accountId, schoolId: defaultOwner.workspaceId }

/** Does the work while the cloud has a team of this size. The cloud is every measure's, so the team leaves it again. */
export async function withTeamOf<T>({ cloud }: Bench, size: number, work: () => Promise<T>): Promise<T> {
  cloud.restart()
  const ids = cloud.withWorld(({ db, now }) => {
    const school = schoolDb(db, OWNER.schoolId)
    school(teams).add({ id: TEAM_ID, name: '大队', sport: 'track', description: '' })
    return Array.from({ length: size }, (_, at) => {
      const { id } = addAthlete(school, now, { name: `队员${at}`, event: 'sprint', initialScore: 15 })
      return school(teamMembers).add({ teamId: TEAM_ID, athleteId: id }).athleteId
    })
  })
  try {
    return await work()
  } finally {
    cloud.withWorld(({ db }) => {
      db(teamMembers).removeWhere(({ teamId }) => teamId === TEAM_ID)
      db(athletes).removeWhere(({ id }) => ids.includes(id))
      db(teams).remove(TEAM_ID)
    })
  }
}

/** Leaves the choice of a team, that one unless given, and a draft of this size in the open, where the vault finds them and takes them in. */
export async function leaveForVault(tab: Page, draftBytes: number, teamId = TEAM_ID): Promise<void> {
  await tab.evaluate((texts) => Object.assign(localStorage, texts).length, {
    [vaultKey('pe-training-view', OWNER, 'navigation')]: JSON.stringify({ teamId }),
    [vaultKey('pe-training-draft', OWNER, 'earlier')]: JSON.stringify({ text: 'x'.repeat(draftBytes) }),
  })
}
