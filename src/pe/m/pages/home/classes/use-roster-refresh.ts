import { useState } from 'preact/hooks'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { HomeContext } from '../context.ts'

/** Reads the computer's classes anew and opens the page with them; busy until it has gone. */
export function useRosterRefresh(home: HomeContext, onFailure: (reason: string) => void) {
  const [busy, setBusy] = useState(false)
  const refresh = async () => {
    setBusy(true)
    try {
      await home.hub.getConfig(true)
      home.reload()
    } catch (error) {
      onFailure(errorText(error, '连不上电脑'))
      setBusy(false)
    }
  }
  return { busy, refresh }
}
