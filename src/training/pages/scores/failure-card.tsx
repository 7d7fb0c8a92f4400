import type { Signal } from '@preact/signals'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Button } from '../../../kit/ui/controls/button.tsx'
import type { BatchFailure } from './batch-road.ts'
import './scores.css'

/** Why the last batch was not booked, until the coach has read it. */
export function FailureCard({ title, shown }: { title: string; shown: Signal<BatchFailure | undefined> }) {
  const failure = shown.value
  const card = useRef<HTMLDivElement>(null)
  // The coach saves from the end of a long list, and the card stands at its head.
  useLayoutEffect(() => card.current?.scrollIntoView({ block: 'center' }), [failure])
  if (!failure) return null

  function close(): void {
    shown.value = undefined
  }
  return (
    <div class="m-card scores-failure" role="alert" ref={card}>
      <b>{title}</b>
      <p>{failure.message}</p>
      {failure.lines.map((line) => (
        <b key={line}>{line}</b>
      ))}
      <Button look="small ghost" bad onPress={close}>
        知道了
      </Button>
    </div>
  )
}
