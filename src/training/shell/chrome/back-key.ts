import type { Stop } from '../../../kit/env/env.ts'
import type { PageServices } from '../../page-kit/services.ts'
import { stopAll } from '../on-change.ts'

interface Handle {
  remove(): unknown
}

interface AppPlugin {
  addListener?(name: 'backButton', listener: () => void): Handle | Promise<Handle>
}

/** Takes Android's back key until stopped, and gives it back while the page is put away. */
export function takeBackKey(
  { env, overlays }: Pick<PageServices, 'env' | 'overlays'>,
  onPress: () => void,
): Stop {
  const shell = env.app()
  const plugin = shell?.platform() === 'android' ? (shell.plugins['App'] as AppPlugin | undefined) : undefined
  if (!plugin?.addListener) return () => {}
  const addListener = plugin.addListener.bind(plugin)

  /** The handle comes later, perhaps after the key was to be given back. */
  function take(): Stop {
    let wanted = true
    const handle = (async () => addListener('backButton', () => wanted && onPress()))().catch(() => {
      if (wanted) overlays.toast('系统返回键暂不可用，请使用页面返回按钮')
    })
    return () => {
      if (!wanted) return
      wanted = false
      handle.then((came) => came?.remove()).catch(() => console.warn('训练返回键监听注销失败'))
    }
  }

  let giveBack = take()
  return stopAll(
    env.page.on('pagehide', () => giveBack()),
    env.page.on('pageshow', () => {
      giveBack()
      giveBack = take()
    }),
    () => giveBack(),
  )
}
