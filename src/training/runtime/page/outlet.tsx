/*
 * Mounts one frame per living page and hides those that are not on top, so a covered page keeps
 * its component state. Each frame owns one page life, which it hands to the page's content through
 * context. It tells that life 'show', 'hide' and 'pull' as the router's top page, the browser's
 * visibility or the finger changes things.
 */
import type { ComponentChildren } from 'preact'
import { useLayoutEffect, useMemo, useRef } from 'preact/hooks'
import type { PageWorld } from '../../../kit/env/env.ts'
import { type RoutePath, settingsOf } from '../../routes/routes.ts'
import { alivePages, type OpenPage } from '../router/page-stack.ts'
import type { Router } from '../router/router.ts'
import { createPageLife, PageLifeContext } from './life.ts'
import { PullDown } from './pull-down.tsx'
import './outlet.css'

export interface OutletProps {
  router: Router
  world: Pick<PageWorld, 'on' | 'visible'>
  draw: (path: RoutePath) => ComponentChildren
}

/** Every page that is alive. Only the top one is seen; the others keep what was typed into them. */
export const Outlet = (props: OutletProps) => (
  <>
    {alivePages(props.router.pages.value).map((page) => (
      <PageFrame key={page.key} {...props} page={page} shown={page === props.router.top.value} />
    ))}
  </>
)

function PageFrame({ router, world, draw, page, shown }: OutletProps & { page: OpenPage; shown: boolean }) {
  const life = useMemo(
    () =>
      createPageLife({
        page,
        shown: () => router.top.peek() === page,
        answerShare: (answer) => router.answerShare(page, answer),
      }),
    [router, page],
  )
  // The same element each time, so that covering a page does not draw it again.
  const content = useMemo(() => draw(page.path), [draw, page])
  // Starts equal to the present state, so a page that mounts already shown sends no 'show' from
  // the effect below.
  const wasShown = useRef(shown)

  useLayoutEffect(() => {
    if (wasShown.current !== shown) void life.tell(shown ? 'show' : 'hide')
    wasShown.current = shown
    // Only the shown page listens for visibility. The listener is stopped when the page is covered
    // or unmounted, so hidden pages get no 'glance' calls.
    if (!shown) return undefined
    return world.on('visibilitychange', () => void life.tell(world.visible() ? 'show' : 'hide', 'glance'))
  }, [life, world, shown])

  const { pullDown, fixed } = settingsOf(page.path)
  return (
    <div class={fixed ? 'training-page fixed' : 'training-page'} data-route={page.path} hidden={!shown}>
      {shown && pullDown && <PullDown onPull={() => life.tell('pull')} />}
      <PageLifeContext.Provider value={life}>{content}</PageLifeContext.Provider>
    </div>
  )
}
