/*
 * Mirrors the chrome's state as class names on the document's body. One effect reads the route,
 * the link phase, readiness and leaving, and runs again when one of those signals changes. Its
 * cleanup first removes just the classes that the previous run added.
 */
import { effect } from '@preact/signals'
import type { Stop } from '../../../kit/env/env.ts'
import type { PageServices } from '../../page-kit/services.ts'
import { isShellExempt, isVisitorRoute } from '../../routes/route-classes.ts'
import { LINK_BANNER_TEXTS } from './link-banner.tsx'
import type { Moves } from './moves.ts'
import type { Place } from './place.ts'

/** Keeps on the body the classes by which styles know how the chrome stands. */
export const markBody = (
  host: PageServices['host'],
  place: Place,
  { leaving }: Pick<Moves, 'leaving'>,
): Stop =>
  effect(() => {
    const exempt = isShellExempt(place.path.value)
    // Looks in the banner's own table, so a phase without a text there gets no class here either.
    const hasBanner = host.linkState.value.phase in LINK_BANNER_TEXTS
    const marks = Object.entries({
      'integrated-training': !exempt,
      'pe-workbench-main-nav-on': !exempt,
      'training-shell-exempt': exempt,
      'training-navigation-ready': place.ready.value,
      'training-navigation-leaving': leaving.value,
      'training-link-banner-on': hasBanner && !place.ready.value && !isVisitorRoute(place.path.value),
    }).flatMap(([mark, set]) => (set ? [mark] : []))
    document.body.classList.add(...marks)
    return () => document.body.classList.remove(...marks)
  })
