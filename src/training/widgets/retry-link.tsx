import { useState } from 'preact/hooks'
import { Button } from '../../kit/ui/controls/button.tsx'
import { useTraining } from '../use-training.ts'

/** Links to the host's account now, and not when it is next due. */
export function RetryLink() {
  const { host } = useTraining()
  const [retrying, setRetrying] = useState(false)
  function retry(): void {
    setRetrying(true)
    void host.retryLinkNow().finally(() => setRetrying(false))
  }
  return (
    <Button look="small ghost" disabled={retrying} onPress={retry}>
      {retrying ? '正在重试…' : '立即重试'}
    </Button>
  )
}
