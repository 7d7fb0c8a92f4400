/*
 * Frames the team detail as a page that requires a signed-in user.
 */
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { TeamDetail } from './team-detail.tsx'

export function TeamDetailPage() {
  useRequireAuth()
  return (
    <div class="m-main">
      <TeamDetail />
    </div>
  )
}
