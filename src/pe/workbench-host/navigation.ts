/*
 * Adds a stylesheet to a workbench page and keeps its navigation buttons in step with one flag:
 * whether the admin button may be seen. Each check withdraws the right first, asks the workbench,
 * and applies the answer only if nothing newer has begun. Focus, account events and a restored
 * page start checks, while a mutation observer applies the last flag to buttons that are drawn
 * later.
 */
import type { PageWorld, Stop } from '../../kit/env/env.ts'
import type { MyWorkbench } from './create-workbench.ts'
import { findHost } from './host-window.ts'

const HIDDEN = 'pe-nav-workspace-hidden'
const OWN_BUTTONS = '#pe-my-nav-btn, #pe-settings-nav-btn, #pe-feedback-nav-btn, #pe-admin-nav-btn'

/** The workbench's pages have none of our styles, so nothing here can lean on a token. */
const STYLE = `
#pe-admin-nav-btn:not([data-owner-access="true"]), .${HIDDEN} { display: none !important }
#pe-my-nav-btn, #pe-settings-nav-btn {
  min-height: 42px; border: 1px solid #0b3cb8; border-radius: 8px;
  background: #eef2fb; color: #0b3cb8; font-weight: 600;
}`

/** In the workbench's own pages: shows the console's button to operators only, and hides workspace management. */
export function decorateNavigation(workbench: MyWorkbench, page: PageWorld): void {
  if (document.querySelector('.my-page, #owner-access-message')) return
  let allowed = false
  // Numbers the withdrawals, so that a late answer cannot bring a right back. If a second check
  // starts while the first waits, the epoch goes from 1 to 2 and the first answer is dropped; an
  // account exit does the same.
  let epoch = 0

  function show(right: boolean): void {
    allowed = right
    markButtons(allowed)
  }

  function withdraw(): void {
    epoch += 1
    show(false)
  }

  async function checkAccess(): Promise<void> {
    withdraw()
    const asked = epoch
    const right = await workbench.adminAllowed()
    if (asked === epoch) show(right)
  }

  function followHost(): Stop {
    const host: Window | undefined = findHost(window)
    const stopExits = workbench.onAccountExit(withdraw)
    // When this page is the host itself, its own focus listener below is enough.
    if (host !== window) host?.addEventListener('focus', checkAccess)
    void checkAccess()
    return () => {
      stopExits()
      host?.removeEventListener('focus', checkAccess)
    }
  }

  document.head.append(Object.assign(document.createElement('style'), { textContent: STYLE }))
  // The workbench draws its navigation after this script has run.
  new MutationObserver(() => markButtons(allowed)).observe(document, { childList: true, subtree: true })
  let leaveHost = followHost()
  page.on('focus', () => void checkAccess())
  page.listen('pe-account-change', checkAccess)
  page.listen('pe-account-exit', withdraw)
  page.on('pagehide', () => {
    withdraw()
    leaveHost()
  })
  // Leaving the page removed the host's listeners, so a restored page attaches them anew and asks
  // again.
  page.on('pageshow', ({ restored }) => {
    if (restored) leaveHost = followHost()
  })
}

/**
 * Touches attributes and classes only. The observer watches child lists, so these changes do not
 * set it off again.
 */
function markButtons(allowed: boolean): void {
  document.getElementById('pe-admin-nav-btn')?.setAttribute('data-owner-access', String(allowed))
  for (const button of document.querySelectorAll(OWN_BUTTONS)) button.classList.remove(HIDDEN)
  for (const button of document.querySelectorAll('[aria-label="主导航"] button')) {
    if (button.textContent?.trim() === '工作区管理') button.classList.add(HIDDEN)
  }
}
