import { untracked, useSignalEffect } from '@preact/signals'
import { useNewest } from '../../runtime/page/life.ts'
import { useTraining } from '../../use-training.ts'

/**
 * `takeUp` runs whenever the vault has been saved. The receipt for a page that was left takes the booked rows out of
 * the stored draft, and by then the next page may show them.
 */
export function useReceipts(takeUp: () => void): void {
  const { vault } = useTraining()
  const newest = useNewest(takeUp)
  useSignalEffect(() => {
    if (vault.state.value.status === 'saved') untracked(() => newest.current())
  })
}
