/*
 * Shows the message held in the toast signal and clears that signal again after SHOWN_MS. An error
 * is announced as an alert, the other kinds as a status.
 */
import type { Signal } from '@preact/signals'
import { useEffect } from 'preact/hooks'
import { Icon } from '../../../kit/ui/icon.tsx'
import { useTraining } from '../../use-training.ts'
import type { DeskToast } from '../choices.ts'

const SHOWN_MS = 4200
const ICONS = { success: 'check_circle', error: 'report', info: 'info' } as const

export function Toast({ toast }: { toast: Signal<DeskToast | undefined> }) {
  const { clock } = useTraining().env
  const shown = toast.value
  const hide = () => {
    toast.value = undefined
  }
  // The effect hands back what clock.after returns as its cleanup. It depends on the toast object
  // itself, so a new object with the same text starts a new wait. It has to stand before the early
  // return, because hooks must run on every render.
  useEffect(() => shown && clock.after(SHOWN_MS, hide), [shown])
  if (!shown) return null
  return (
    <p class={`desk-toast ${shown.kind}`} role={shown.kind === 'error' ? 'alert' : 'status'}>
      <Icon name={ICONS[shown.kind]} />
      {shown.text}
    </p>
  )
}
