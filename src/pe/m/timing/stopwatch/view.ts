import type { ReadonlySignal } from '@preact/signals'
import type { Belonging } from './owner.ts'
import type { StopwatchRecord, StopwatchState } from './record.ts'
import type { SharedStopwatch, TimingOptions } from './shared.ts'
import { beganHere, isOfOtherClass, wayBack } from './way-back.ts'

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
      mayGiveUp: boolean
      place: OtherTimingPlace
      ofOtherClass?: boolean
    }
  | { kind: 'foreign'; isUnowned: boolean }
  | { kind: 'unsettled' }

/** Where another timing can be gone on with: on its own page, on none any more, or with another team or computer. */
export type OtherTimingPlace = 'page' | 'gone' | 'detached'

interface Seen {
  whose: Belonging | undefined
  state: StopwatchState | null
  detached: SharedStopwatch['detached']
  options: StopwatchMountOptions
  here: () => URL
  stoppedHere: boolean
}

export function viewOf({ whose, state, detached, options, here, stoppedHere }: Seen): StopwatchView {
  if (whose === 'unsettled') return { kind: 'unsettled' }
  if (state?.foreignScope) {
    const own = detached()
    if (own?.isUnplaced) return otherProject(own.timing, options, here())
    if (!own) return { kind: 'foreign', isUnowned: state.unowned }
    const { label } = own.timing
    return { kind: 'otherProject', label, back: undefined, mayGiveUp: true, place: 'detached' }
  }
  if (state) {
    const otherKey = state.key !== '' && (options.key ?? '') !== '' && state.key !== options.key
    const otherContext =
      options.matchBusinessContext === true && state.businessContext !== (options.businessContext ?? '')
    if (otherKey || otherContext || options.otherTiming === 'lost')
      return otherProject(state, options, here())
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
  { otherTiming }: StopwatchMountOptions,
  here: URL,
): StopwatchView {
  // Whoever stands there already is held for good by a timing that must not be dropped.
  const isHere = otherTiming === 'lost' || beganHere(origin, here)
  return {
    kind: 'otherProject',
    label,
    back: otherTiming && !isHere ? wayBack(origin, here) : undefined,
    mayGiveUp: otherTiming !== 'keep' || isHere,
    place: otherTiming === 'lost' ? 'gone' : 'page',
    ofOtherClass: isOfOtherClass(origin, here),
  }
}

function hintFor(phase: Phase, stoppedHere: boolean): string {
  if (phase === 'running') return '点左半区计次，点右半区暂停'
  if (phase === 'paused') return '已暂停，点左半区继续'
  return stoppedHere ? '上一轮成绩已保留；点左半区开始新的一轮' : '点左半区开始'
}
