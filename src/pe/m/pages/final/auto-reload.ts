import type { Env, Stop } from '../../../../kit/env/env.ts'

const RELOADED_KEY = 'pe-m-final-auto-refresh.v1'

interface Deps {
  env: Pick<Env, 'session' | 'page'>
  /** Of the configuration that the page is drawn from. */
  fingerprint: string
  /** Nothing is under way that opening anew would take from the teacher. */
  isIdle(): boolean
}

/**
 * Opens the page anew once the notice of a changed configuration shows. Only once for each configuration: the page
 * may come back with the same, and then the notice stays. `look` asks again, after work has ended.
 */
export function reloadOnNews({ env, fingerprint, isIdle }: Deps): { look(): void; stop: Stop } {
  const notice = document.querySelector<HTMLElement>('[data-config-refresh-notice]')
  const look = () => {
    if (!notice || notice.hidden || document.querySelector('[role="dialog"], dialog[open]') || !isIdle())
      return
    try {
      if (env.session.get(RELOADED_KEY) === fingerprint) return
      env.session.set(RELOADED_KEY, fingerprint)
    } catch {
      // Without the note it would never end.
      return
    }
    env.page.reload()
  }
  const watch = new MutationObserver(look)
  if (notice) watch.observe(notice, { attributeFilter: ['hidden'] })
  look()
  return { look, stop: () => watch.disconnect() }
}
