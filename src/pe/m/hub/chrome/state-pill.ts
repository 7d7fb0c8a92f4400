import type { HubServices } from '../hub-services.ts'
import type { StatePill } from '../link/services.ts'

/** Says in the page's header how the phone stands with the computer; silent where there is no header. */
export function createStatePill(page: Document | undefined, hub: Pick<HubServices, 'connection'>): StatePill {
  return {
    show(text, style) {
      const pill = page?.getElementById('m-state')
      if (!pill) return
      const { mode, label } = hub.connection.now()
      // A page's own warning, such as that of a blocked task, matters more than news of the connection.
      if (text === label && pill.classList.contains('warn')) return
      // A page that has just drawn itself can't claim a connection that the hub does not have.
      const claims = text.startsWith('已连接') && mode !== 'connected'
      const shown = claims ? label : text
      // Beside a title there is room for the state, and none for what came of the search for the computer.
      const isBrief = shown === label && pill.closest('header') !== null
      pill.textContent = isBrief ? label.replace(/ · .*/, '') : shown
      if (claims) pill.className = 'm-state'
      else if (style !== undefined) pill.className = style ? `m-state ${style}` : 'm-state'
    },
  }
}
