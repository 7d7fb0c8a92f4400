import type { RoutePath } from '../../../src/training/routes/routes.ts'
import type { Cloud } from '../index.ts'
import { startTeams } from './start-data.ts'
import { athletes } from './tables.ts'

/** What the routes of one athlete, team or match are opened with in this cloud. It gains a match for that. */
export async function routeQueries(cloud: Cloud): Promise<Partial<Record<RoutePath, string>>> {
  const child = cloud.withWorld(({ db }) => db(athletes).find(({ name }) => name === '王浩宇')?.id)
  const reply = await fetch(`${cloud.origin}/api/matches`, {
    method: 'POST',
    headers: { authorization: `Bearer ${cloud.control.tokenFor()}`, 'content-type': 'application/json' },
    body: JSON.stringify({ sport: 'basketball', teamId: startTeams.basketball }),
  })
  const { data: match } = await reply.json()
  return {
    '/packages/athleteScores/index': `?athleteId=${child}`,
    '/packages/athleteProfile/index': `?id=${child}`,
    '/packages/parent/child/index': `?id=${child}`,
    '/packages/teams/detail': `?id=${startTeams.basketball}`,
    '/packages/matches/detail': `?id=${match.id}`,
  }
}
