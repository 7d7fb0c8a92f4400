import { type AccountChannel, accountChannel, type ChannelEnv } from '../../../../kit/account/channel.ts'

/** The page's channel to the app. `onInvalidated` hears that the app withdrew the teacher. */
export function createShellBridge(env: ChannelEnv, onInvalidated: () => void): AccountChannel {
  const channel = accountChannel(env)
  channel.onEvent('analysisScopeInvalidated', (event) => {
    if (Object.keys(event).length === 1) onInvalidated()
  })
  return channel
}
