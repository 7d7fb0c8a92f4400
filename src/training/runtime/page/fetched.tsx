import type { ComponentType } from 'preact'
import { useLayoutEffect, useState } from 'preact/hooks'
import { type OnDemand, onDemand } from '../../../kit/on-demand.ts'
import { failureText } from '../../../kit/text/failure-text.ts'
import { Button } from '../../../kit/ui/controls/button.tsx'
import { BlockedState } from '../../../kit/ui/status/empty-state.tsx'
import { Wait } from '../../../kit/ui/status/notice.tsx'

export type PageLoader = OnDemand<ComponentType>

/** A page that is fetched whole when it is first opened. */
export const pageLoader = (load: () => Promise<ComponentType>): PageLoader => onDemand('页面', load)

/** The page once it has come; until then a wait, or why not and a retry. */
export function Fetched({ loader }: { loader: PageLoader }) {
  const [, setCome] = useState(false)
  const [failure, setFailure] = useState<string>()
  function fetchPage(): void {
    setFailure(undefined)
    loader.get().then(
      () => setCome(true),
      (error: unknown) => setFailure(failureText(error, '')),
    )
  }
  useLayoutEffect(() => {
    if (!loader.kept()) fetchPage()
  }, [loader])

  const Page = loader.kept()
  if (Page) return <Page />
  if (failure === undefined) return <Wait>正在打开…</Wait>
  return (
    <div class="m-main">
      <BlockedState icon="wifi_off" title="页面没有打开" message={failure}>
        <Button onPress={fetchPage}>重试</Button>
      </BlockedState>
    </div>
  )
}
