import type { ReadonlySignal } from '@preact/signals'
import type { Belonging } from './owner.ts'
import type { StopwatchRecord, StopwatchState } from './record.ts'
import type { TimingOptions } from './shared.ts'
import { beganHere, wayBack } from './way-back.ts'

/** What a page says about the stopwatch that it shows. */
export interface StopwatchMountOptions extends TimingOptions {
  label?: string
  /** Shown in place of the label. */
  displayLabel?: string
  /** First half of the caption; without it there is none. */
  context?: string
  /** An open timing must have this page's business context too. */
  matchBusinessContext?: boolean
  /** False: ends without asking. */
  confirmStop?: boolean
  /** Asks in the hub's own sheet where there is one. */
  confirmSheet?: boolean
  /** What the sheet says about the end. */
  stopHint?: () => string | undefined
  confirmHint?: string
  /** No 3-D dial behind the clock. */
  simpleRing?: boolean
  motion?: boolean
  /**
   * What the notice of another project's timing offers. Unless given, it can only be dropped; `return` leads back to
   * it as well, and `keep` leaves no other choice, as long as there is another address to go to. `lost`: whatever is open
   * was begun here, and the page has no use for it any more.
   */
  otherTiming?: 'return' | 'keep' | 'lost'
  /** What a new timing may have to wait for: once it has changed, a refusal to start is no longer shown. */
  pending?: ReadonlySignal<unknown>
}

export type Phase = 'idle' | 'running' | 'paused'

/** What the panel draws. */
export type StopwatchView =
  | { kind: 'stage'; phase: Phase; caption: string; hint: string }
  | {
      kind: 'otherProject'
      label: string
      back: string | undefined
      aside: 'discard' | 'archive' | undefined
      isLost: boolean
    }
  | { kind: 'foreign'; archive: 'unowned' | 'detached' | undefined }
  | { kind: 'unsettled' }

interface Seen {
  whose: Belonging | undefined
  state: StopwatchState | null
  /** The teacher's own timing that a page without the hub cannot place. */
  unplaced: () => StopwatchRecord | undefined
  options: StopwatchMountOptions
  here: () => URL
  stoppedHere: boolean
}

export function viewOf({ whose, state, unplaced, options, here, stoppedHere }: Seen): StopwatchView {
  if (whose === 'unsettled') return { kind: 'unsettled' }
  if (state?.foreignScope) {
    const own = unplaced()
    if (own) return otherProject(own, 'archive', options, here())
    return { kind: 'foreign', archive: whose === 'unowned' || whose === 'detached' ? whose : undefined }
  }
  if (state) {
    const otherKey = state.key !== '' && (options.key ?? '') !== '' && state.key !== options.key
    const otherContext =
      options.matchBusinessContext === true && state.businessContext !== (options.businessContext ?? '')
    if (otherKey || otherContext || options.otherTiming === 'lost')
      return otherProject(state, 'discard', options, here())
  }
  const phase = state ? (state.running ? 'running' : 'paused') : 'idle'
  const name = options.displayLabel || options.label
  return {
    kind: 'stage',
    phase,
    caption: options.context ? [options.context, name].filter(Boolean).join(' · ') : '',
    hint: hintFor(phase, stoppedHere),
  }
}

function otherProject(
  { label, origin }: StopwatchRecord,
  aside: 'discard' | 'archive',
  { otherTiming }: StopwatchMountOptions,
  here: URL,
): StopwatchView {
  // Whoever stands there already is held for good by a timing that must not be dropped.
  const isHere = beganHere(origin, here)
  return {
    kind: 'otherProject',
    label,
    back: otherTiming && !isHere ? wayBack(origin, here) : undefined,
    aside: otherTiming === 'keep' && !isHere ? undefined : aside,
    isLost: otherTiming === 'lost',
  }
}

function hintFor(phase: Phase, stoppedHere: boolean): string {
  if (phase === 'running') return '点左半区计次，点右半区暂停'
  if (phase === 'paused') return '已暂停，点左半区继续'
  return stoppedHere ? '上一轮成绩已保留；点左半区开始新的一轮' : '点左半区开始'
}
