/*
 * Shows the teams list as a page of its own, whether or not a team is currently chosen, with a
 * session for the school scope.
 */
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useSession } from '../../../page-kit/use/session.ts'
import { createTeamsSession } from '../list/session.ts'
import { TeamsList } from '../list/teams-list.tsx'

export function TeamManager() {
  useRequireAuth()
  return <TeamsList session={useSession(useSchoolScope(), [], createTeamsSession)} />
}
