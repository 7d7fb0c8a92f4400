/*
 * Shows one athlete's profile, picked by the `id` in the route query. The outer component builds a
 * session for that id and hands its load functions to hooks. The inner one reads the session's
 * signals and chooses between a skeleton, a blocked state with a retry button, and the stack of
 * blocks. Each block gets its part of the loaded profile, and the blocks that can change something
 * get the session as well.
 */
import { useLayoutEffect } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { BlockedState } from '../../../../kit/ui/status/empty-state.tsx'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useReads } from '../../../page-kit/use/load.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useSession } from '../../../page-kit/use/session.ts'
import { useRouteQuery } from '../../../runtime/page/life.ts'
import { Skeleton } from '../../../widgets/skeleton.tsx'
import { CoachComment, Header, Standing, StatusChoice } from './athlete-blocks.tsx'
import { Bests, MonthAttendance, RecentRecords, Trends } from './result-blocks.tsx'
import { createProfileSession, type ProfileSession } from './session.ts'
import './profile.css'

export function AthleteProfilePage() {
  useRequireAuth()
  const scope = useSchoolScope()
  // A missing id becomes an empty string, which the session's read refuses before it asks the API.
  const id = useRouteQuery().get('id') ?? ''
  const session = useSession(scope, [id], (services, current) => createProfileSession(services, id, current))
  useReads(session.load)
  useLayoutEffect(session.loadSchool, [session])
  return (
    <div class="m-main athlete-profile">
      <Content session={session} signedIn={scope.current()} />
    </div>
  )
}

function Content({ session, signedIn }: { session: ProfileSession; signedIn: boolean }) {
  const { error, loading } = session.reads.value
  const profile = session.profile.value
  // The skeleton needs an absent profile, so a reload after a write leaves the blocks on the
  // screen.
  if (!profile && loading && signedIn) return <Skeleton rows={5} />
  // An error replaces the blocks even when a profile is loaded. Without an error the title depends
  // on whether a school scope stands.
  if (!profile || error) {
    const nothing = signedIn ? '暂无数据' : '请先登录并选择学校'
    return (
      <BlockedState icon="error_outline" title={error ? failureText(error, '加载失败') : nothing}>
        <Button onPress={session.load}>重试</Button>
      </BlockedState>
    )
  }
  return (
    <>
      <Header athlete={profile.athlete} />
      <StatusChoice athlete={profile.athlete} session={session} />
      <Standing profile={profile} />
      <CoachComment athlete={profile.athlete} session={session} />
      <Bests athlete={profile.athlete} />
      <MonthAttendance profile={profile} />
      <Trends series={profile.series} />
      <RecentRecords records={profile.recentRecords} session={session} />
    </>
  )
}
