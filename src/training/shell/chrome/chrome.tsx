/*
 * Puts together the shell around the pages inside the phone app, and starts what has to run beside
 * it. Place, team memory and moves are built once per services object, in that order, since each
 * takes the ones before it. Layout effects then start the team memory, mark the body, set the
 * recovery guard and take the back key.
 */
import { useLayoutEffect, useMemo } from 'preact/hooks'
import { hasOpenLayer } from '../../../kit/ui/layers/open-layers.ts'
import { isShellExempt, isVisitorRoute } from '../../routes/route-classes.ts'
import { useTraining } from '../../use-training.ts'
import { OldDraftsNotice } from '../old-drafts/notice.tsx'
import { stopAll } from '../on-change.ts'
import { takeBackKey } from './back-key.ts'
import { markBody } from './body-marks.ts'
import { BottomBar } from './bottom-bar.tsx'
import { Header } from './header.tsx'
import { LinkBanner } from './link-banner.tsx'
import { createMoves } from './moves.ts'
import { createPlace } from './place.ts'
import { mayLeaveForReconnect } from './reconnect-guard.ts'
import { createTeamMemory } from './team-memory.ts'
import './chrome.css'

/** The shell inside the phone app. On a route without it nothing is drawn, but team and link are still kept. */
export function TrainingChrome() {
  const services = useTraining()
  const { place, teams, moves } = useMemo(() => {
    const place = createPlace(services)
    const teams = createTeamMemory(services, place)
    return { place, teams, moves: createMoves({ ...services, place, teams, hasOpenLayer }) }
  }, [services])
  const path = place.path.value
  const takesBackKey = !isVisitorRoute(path)
  const active = place.active.value

  useLayoutEffect(() => {
    const { host } = services
    host.setAutoRecoveryGuard(() => mayLeaveForReconnect(services))
    return stopAll(teams.start(), markBody(host, place, moves), () => host.setAutoRecoveryGuard(undefined))
  }, [services, place, teams, moves])
  // Depends on a flag rather than on the path, so going from one ordinary route to another keeps
  // the same listener. A visitor route gives the key back.
  useLayoutEffect(
    () => (takesBackKey ? takeBackKey(services, moves.back) : undefined),
    [services, moves, takesBackKey],
  )
  useLayoutEffect(() => {
    if (active) performance.mark('usable')
  }, [active])

  // Has to stand after the hooks: they must run in the same order on each render, and their
  // effects go on while nothing is drawn.
  if (isShellExempt(path)) return null
  return (
    <>
      <Header place={place} moves={moves} />
      {place.ready.value && <OldDraftsNotice key={`${place.owner.value} ${services.store.token.value}`} />}
      <LinkBanner />
      <BottomBar place={place} moves={moves} />
    </>
  )
}
