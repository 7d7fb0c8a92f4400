import type { Env } from '../../../../kit/env/env.ts'

interface AppPlugin {
  addListener?(event: 'backButton', listener: () => void): Promise<{ remove(): Promise<void> }>
}

/** Listens to Android's back key for as long as this page is shown, and to nobody else's page. */
export function followBackKey({ app, page }: Pick<Env, 'app' | 'page'>, back: () => void): void {
  let stop: (() => void) | undefined

  function listen(): void {
    const shell = app()
    if (stop || !shell?.isNative() || shell.platform() !== 'android') return
    const plugin = shell.plugins['App'] as AppPlugin | undefined
    if (!plugin?.addListener) return
    let over = false
    const handle = addListener(plugin, () => over || back())
    stop = () => {
      // The app may still tell this listener of a key while it is being removed.
      over = true
      handle.then((held) => held?.remove()).catch(() => {})
    }
    handle.catch(() => {
      if (!over) stop = undefined
    })
  }

  page.on('pagehide', () => {
    stop?.()
    stop = undefined
  })
  page.on('pageshow', listen)
  listen()
}

async function addListener(plugin: AppPlugin, listener: () => void) {
  return plugin.addListener?.('backButton', listener)
}
