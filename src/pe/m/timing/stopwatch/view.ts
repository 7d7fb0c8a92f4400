import type { Belonging } from './owner.ts'
import type { StopwatchState } from './record.ts'
import type { TimingOptions } from './shared.ts'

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
   * For pages that must not drop another project's timing: stands in place of the button that would,
   * with the way back where there is one.
   */
  otherTiming?: { note: string; back?: string }
}

export type Phase = 'idle' | 'running' | 'paused'

/** What the panel draws. */
export type StopwatchView =
  | { kind: 'stage'; phase: Phase; caption: string; hint: string }
  | { kind: 'otherProject'; label: string }
  | { kind: 'foreign'; archive: 'unowned' | 'detached' | undefined }
  | { kind: 'unsettled' }

export function viewOf(
  whose: Belonging | undefined,
  state: StopwatchState | null,
  options: StopwatchMountOptions,
  stoppedHere: boolean,
): StopwatchView {
  if (whose === 'unsettled') return { kind: 'unsettled' }
  if (state?.foreignScope) {
    return { kind: 'foreign', archive: whose === 'unowned' || whose === 'detached' ? whose : undefined }
  }
  if (state) {
    const otherKey = state.key !== '' && (options.key ?? '') !== '' && state.key !== options.key
    const otherContext =
      options.matchBusinessContext === true && state.businessContext !== (options.businessContext ?? '')
    if (otherKey || otherContext) return { kind: 'otherProject', label: state.label }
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

function hintFor(phase: Phase, stoppedHere: boolean): string {
  if (phase === 'running') return '点左半区计次，点右半区暂停'
  if (phase === 'paused') return '已暂停，点左半区继续'
  return stoppedHere ? '上一轮成绩在上方；点左半区开始新的一轮' : '点左半区开始'
}
