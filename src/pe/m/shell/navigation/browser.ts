import { closeTopLayer } from '../../../../kit/ui/layers/open-layers.ts'
import type { BackLink, PageFront } from './moves.ts'
import type { HistoryWorld } from './trail.ts'

/** The browser's list of the tab's entries; older ones keep it to themselves. */
interface EntryList {
  entries(): { url: string | null }[]
  currentEntry: { index: number } | null
}

export const browserHistory: HistoryWorld = {
  state: () => history.state,
  write(state, where) {
    if (where === 'here') history.replaceState(state, '')
    else history.pushState(state, '')
  },
  length: () => history.length,
  before() {
    const { navigation } = globalThis as { navigation?: EntryList }
    if (!navigation?.currentEntry) return undefined
    return navigation.entries()[navigation.currentEntry.index - 1]?.url ?? null
  },
  goBack: () => history.back(),
  onMove(listener) {
    window.addEventListener('popstate', listener)
    return () => window.removeEventListener('popstate', listener)
  },
  referrer: () => document.referrer,
}

export const browserFront: PageFront = {
  closeTop: closeTopLayer,
  backLink: () => backLinkOf(document.querySelector<HTMLAnchorElement>('a.m-back')),
}

function backLinkOf(link: HTMLAnchorElement | null): BackLink | undefined {
  if (!link) return undefined
  return {
    address: link.href,
    takesStep() {
      // Only the page's own `onclick`: listeners that others put on the link answer to a finger alone.
      const click = new PointerEvent('click', { cancelable: true })
      return link.onclick?.(click) === false || click.defaultPrevented
    },
  }
}
