import '../shell/navigation/navigation.ts'
import { type ComponentChild, type ComponentChildren, render } from 'preact'
import type { PageWorld } from '../../../kit/env/env.ts'
import { PageHeader, StatePill } from '../../../kit/ui/layout/page-header.tsx'
import { backLink } from '../hub/chrome/page-frame.tsx'
import { QueueBarPlace } from '../hub/chrome/queue-bar.tsx'
import type { MHub } from '../hub/mhub-api.ts'
import { type LifeDeps, openPage, type PageLife } from './page-life.ts'

interface Deps extends Omit<LifeDeps, 'gone'> {
  page: Pick<PageWorld, 'reload'>
  hub: LifeDeps['hub'] & Pick<MHub, 'handleAuthError' | 'mountChrome' | 'showState'>
  /** Where the page is drawn. */
  place: Element
}

/**
 * Opens a recording page, shows it, and brings it to life. `draw` goes on in the order of the opening: the class,
 * its lesson, the draft; it gives the screen. A failure on the way stands in the page's place; another
 * teacher sees nothing of the first one's.
 */
export async function startPage(
  { hub, watchTeacher, page, place, withoutComputer }: Deps,
  draw: (life: PageLife) => ComponentChild | Promise<ComponentChild>,
): Promise<void> {
  const gone = () => {
    render(null, place)
    page.reload()
  }
  try {
    show(await draw(await openPage({ hub, watchTeacher, gone, withoutComputer })), place)
  } catch (error) {
    show(<main class="m-main" />, place)
    hub.handleAuthError(place.querySelector('main'))(error)
    return
  }
  performance.mark('usable')
  hub.mountChrome()
  hub.showState('已连接', 'ok')
}

/** What the page was served with, such as a word on waiting, goes. */
function show(screen: ComponentChild, place: Element): void {
  if (place.firstElementChild?.hasAttribute('data-waiting')) place.replaceChildren()
  render(screen, place)
}

export interface PageFrameProps {
  /** The page's key, which decides where the way back leads. */
  page: string
  title: string
  address: URL
  token: string
  children: ComponentChildren
  /** The way back, where it does not lead to the home page. */
  back?: { href: string; label: string } | undefined
  /** Stands in place of the computer's state, on a page that does not work for the computer. */
  state?: ComponentChildren
  /** Stands at the end of the header. */
  actions?: ComponentChildren
  /** What stays at the foot of the screen. */
  foot?: ComponentChildren
}

/** Header, state and queue bar around a page's content. */
export const PageFrame = ({
  page,
  title,
  address,
  token,
  children,
  back,
  state,
  actions,
  foot,
}: PageFrameProps) => (
  <>
    <PageHeader title={title} back={back ?? backLink(page, address, token)}>
      {state ?? <StatePill id="m-state">连接中</StatePill>}
      {actions}
    </PageHeader>
    <main class="m-main">
      <QueueBarPlace />
      {children}
    </main>
    {foot && <footer class="m-foot">{foot}</footer>}
  </>
)
