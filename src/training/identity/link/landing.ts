/*
 * Decides where a visitor stands after a link: on the route asked for, on the parent's home, on
 * the offline route, or at the place for signing in. A first visit and a refused token both run
 * through linkAndLand, which links by force and then compares the landing with the page on the
 * screen. A refused identity is dropped before the new link starts, for a teacher only after the
 * vault is closed.
 */
import { isParentRoute, PARENT_HOME } from '../../routes/route-classes.ts'
import type { AppRole, Current } from '../people.ts'
import { type Link, type LinkDeps, outlastsLink } from './deps.ts'
import type { Exit } from './exit.ts'
import { isTransient, OFFLINE_ROUTE } from './status.ts'

/** Takes a visitor without an identity through a link, and to where they belong afterwards. */
export interface Landing {
  ensureAuthFromHost(returnTo: string): Promise<void>
  handle401For(role: AppRole, current: Current): Promise<void>
}

export function createLanding(deps: LinkDeps, link: Link, exit: Exit): Landing {
  const { env, identity, vault, session, desktop, appLink, app } = deps

  /** On a teacher's route a parent would be sent to link again, for ever. */
  const isParentAstray = (route: string) =>
    identity.tokenStorage.getStorageSync('parentToken') !== undefined && !isParentRoute(route)

  async function linkAndLand(route: string): Promise<void> {
    // Read before the link, which raises the count itself. On a first launch it is 0, so a page
    // already on its route stays; after a 401 it is at least 1, and the same route is relaunched
    // to shed the old identity.
    const anew = identity.links.peek() > 0 || identity.offline.hasOfflineTrainingSession()
    const result = await link(true, route)
    if (outlastsLink(deps, result)) return
    if (result.ok) {
      // Offline comes first: such a session lands on the offline route whatever was asked for.
      const landing = result.offline ? OFFLINE_ROUTE : isParentAstray(route) ? PARENT_HOME : route
      // Pages that have worked for nobody yet take up whoever comes.
      if (anew || landing !== appLink.currentInternalRoute()) env.router.relaunch(landing)
    } else if (!isTransient(result.reason)) {
      // Reached when trying again would not help. Passing failures do nothing here, so the page
      // stays as it is.
      if (app.available() || desktop.desktopTrainingHost()) await exit.openNativeAccount()
      else appLink.requireAppLink('teacher', route)
    }
  }

  // Does not wait for the link, so the refused call can report its error at once; a failure ends
  // as a warning in the console.
  function linkAgainHere(): void {
    linkAndLand(appLink.currentInternalRoute()).catch((error) => console.warn('Linking again failed:', error))
  }

  return {
    async ensureAuthFromHost(returnTo) {
      if (isParentAstray(returnTo)) env.router.relaunch(PARENT_HOME)
      else await linkAndLand(returnTo)
    },
    async handle401For(role, current) {
      if (role === 'parent') {
        identity.tokenStorage.removeStorageSync('parentToken')
        if (app.available()) linkAgainHere()
        else if (env.INTEGRATED_TRAINING) appLink.requireAppLink('parent')
        return
      }
      // Must come before dropTeacher: if the save fails, this throws and the teacher keeps both
      // token and records.
      if (env.INTEGRATED_TRAINING) await vault.closeTrainingStorage()
      // Token, person or school may have changed during the close; the newer identity must not be
      // dropped for the old one's refusal.
      if (!current()) return
      session.dropTeacher()
      if (env.INTEGRATED_TRAINING) linkAgainHere()
      else env.router.relaunch('/pages/home/index')
    },
  }
}
