/*
 * Starts the home page: it decides where this visit belongs, finds out whose page it is, and then
 * reads the data and draws. boot either sends the browser to another page, asks for the account
 * through the routing, or draws at once. Whatever stands in the page element is replaced through
 * takeDown, which show and draw call before they put up something new, so a slow earlier drawing
 * cannot overwrite a later one.
 */
import '../../../../kit/ui/page.ts'
import { type ComponentChild, render } from 'preact'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import type { Stop } from '../../../../kit/env/env.ts'
import { MHUB, watchTeacherContext } from '../../hub/hub-entry.ts'
import { errorFlags } from '../../hub/hub-error.ts'
import type { AccountIdentity } from '../../hub/records.ts'
import { createAccountRouting, isRestricted } from '../../shell/app/account-routing.ts'
import { isOnboarded, takeFirstStart } from '../../shell/app/first-start.ts'
import { isAppOrigin } from '../../shell/app/origin.ts'
import { concealPage, revealPage } from '../../shell/errors/card.ts'
import { TAB_KEY } from '../../shell/home-tabs.ts'
import { PE_M_NAV } from '../../shell/navigation/navigation.ts'
import type { Scroller } from './frame/tab-scroll.ts'
import { firstPanel } from './frame/tabs.ts'
import { startHome } from './page.tsx'
import { readStart } from './start/read-start.ts'
import { AccountUnavailable, CheckingAccount, LoadingPanel, WaysOn } from './start/screens.tsx'
import type { Startup } from './start/stages.ts'
// Hears the browser's offer to install the pages, which comes while they still load.
import './me/install-offer.ts'

const env = browserEnv()
const { page, session } = env
const place = document.getElementById('page') ?? document.body
const android = env.app()?.platform() === 'android'
/** The panel that the page most likely opens with. */
const asked = firstPanel(page.address().searchParams, session.get(TAB_KEY))
/**
 * One object lives through the whole start: retries is raised by the account screen's retry, and
 * startHome words the startup note from it.
 */
const startup: Startup = { shell: Math.round(env.clock.monotonic()), retries: 0 }

const scroller: Scroller = {
  offset: () => window.scrollY,
  scrollTo: (offset) => window.scrollTo(0, offset),
  onScroll(listener) {
    window.addEventListener('scroll', listener, { passive: true })
    return () => window.removeEventListener('scroll', listener)
  },
}

/** Takes down the home page that is drawn; a drawing that is still under way gives up. */
let takeDown: Stop = () => undefined

// The call has to stay below the constants and takeDown: boot is hoisted, but it would fail on
// reading them before they are initialised.
boot()

/** Decides whose page this is before anything of a teacher's is shown. */
function boot(): void {
  MHUB.setAccountScope(null)
  history.scrollRestoration = 'manual'
  const { searchParams, search } = page.address()
  const hasToken = Boolean(searchParams.get('t') || session.get('pe-m-token'))
  const hasAccounts = env.bridge('peAccount') !== undefined
  // A restricted environment without the account bridge has no way to ask for an account, so it
  // goes to the training page. Replacing the entry keeps the back button from returning here.
  if (isRestricted(env) && !hasAccounts) {
    page.open('training.html?from=index&tab=training', 'replace')
    return
  }
  // A token in the address or in the session is enough to skip onboarding. The query string is
  // passed on to the onboarding page.
  if (!hasToken && !isOnboarded(env)) {
    page.open(`onboard.html${search}`, 'replace')
    return
  }
  const firstStart = { hasToken, inApp: isAppOrigin(page.address()) }
  // With the bridge, the routing decides when a teacher may be drawn. Without it, takeFirstStart
  // gets an empty role and may name a page to open in place of the home page.
  if (hasAccounts) askForAccount(firstStart)
  else {
    const task = takeFirstStart(env, { ...firstStart, role: '' })
    if (task) page.open(task, 'replace')
    else void draw()
  }
}

function askForAccount(firstStart: { hasToken: boolean; inApp: boolean }): void {
  // retry uses routing before its declaration below. That works because it runs on a press, when
  // routing has long been assigned.
  const retry = () => {
    startup.retries += 1
    routing.retry()
  }
  const routing = createAccountRouting({
    env,
    hub: MHUB,
    firstStart,
    screen: {
      asking() {
        // Except on Android the page is concealed while the account is asked for. Either
        // unavailable or the end of draw reveals it again.
        if (!android) concealPage(document)
        showWaiting()
      },
      unavailable() {
        show(<AccountUnavailable onRetry={retry} />)
        revealPage(document)
      },
      teacher: (account) => void draw(account),
    },
  })
  showWaiting()
  routing.start()
}

async function draw(account?: AccountIdentity): Promise<void> {
  // The flag belongs to this one call. If a second account arrives while the first is still being
  // read, the second draw runs takeDown, the first call's flag turns false, and its late result or
  // error is ignored.
  let current = true
  takeDown()
  takeDown = () => {
    current = false
  }
  // The phone's own copy is there before the next frame. Only the computer is worth a word on waiting.
  const stopWaiting = env.clock.frame(() => {
    // This renders directly, not through show, because show would call takeDown and so mark this
    // very drawing as outdated. If the start is read before the next frame, stopWaiting cancels it
    // and no waiting screen flashes up.
    if (!account) render(waiting(), place)
  })
  try {
    const parts = { env, hub: MHUB, nav: PE_M_NAV, scroller }
    const start = await readStart({ ...parts, watchTeacher: watchTeacherContext }, startup, account)
    if (current) takeDown = startHome({ ...parts, place }, startup, start)
  } catch (error) {
    if (current) showFailure(error)
  } finally {
    stopWaiting()
  }
  revealPage(document)
}

function showFailure(error: unknown): void {
  if (errorFlags(error).storageBootstrapRequired) {
    page.open('connection.html#resume-current', 'replace')
    return
  }
  // Preact calls a ref with null when the element is removed, hence the check. The hub writes its
  // explanation into the otherwise empty div.
  const explain = (element: Element | null) => {
    if (element) MHUB.handleAuthError(element)(error)
  }
  show(
    <main class="m-main">
      <div ref={explain} />
      <WaysOn onRetry={() => page.reload()} />
    </main>,
  )
}

function showWaiting(): void {
  show(waiting())
}

function waiting(): ComponentChild {
  if (android) return <CheckingAccount />
  return <LoadingPanel panel={asked} />
}

function show(screen: ComponentChild): void {
  takeDown()
  // The old way down is reset once used, so it does not run again on the next screen.
  takeDown = () => undefined
  render(screen, place)
}
