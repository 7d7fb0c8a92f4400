import { effect, useSignal } from '@preact/signals'
import { useEffect } from 'preact/hooks'
import { useLaterShow } from '../../../runtime/page/life.ts'
import { useTrainingStorage } from '../../../use-training.ts'
import { useReceipts } from '../use-receipts.ts'
import { type EarlierScores, findEarlierScores, isWaiting } from './earlier-scores.ts'
import type { Entry } from './session.ts'

/** What the entry's team has left unsaved before `today`, for as long as it waits there. */
export function useEarlierScores(
  entry: Entry,
  today: string,
  withStopwatch: boolean,
): EarlierScores | undefined {
  const found = useSignal<EarlierScores>()
  const vaultReady = useTrainingStorage()
  function look(): void {
    found.value = findEarlierScores(entry, today, withStopwatch)
  }
  // After the drawing: a school year leaves many drafts behind. Again when the roster or the catalogue arrives.
  useEffect(() => effect(look), [entry, today, vaultReady])
  useLaterShow(look)
  useReceipts(() => {
    const shown = found.peek()
    if (shown && !isWaiting(entry, shown, today)) look()
  })
  return found.value
}
