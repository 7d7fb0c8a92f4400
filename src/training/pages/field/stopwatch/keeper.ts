import { computed, type ReadonlySignal, type Signal, signal } from '@preact/signals'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { Training } from '../../../create-training.ts'
import type { Current } from '../../../identity/people.ts'
import { mayWrite } from '../../../page-kit/role.ts'
import type { StopwatchRound } from '../../../records/stopwatch-round.ts'
import type { Confirmation, Overlays } from '../../../runtime/overlays/overlays.ts'
import { hasClockFault, outlineOf, withSavesCutOff } from './round.ts'

export interface StopwatchServices
  extends Pick<Training, 'env' | 'identity' | 'store' | 'vault' | 'stopwatches' | 'outbox'> {
  overlays: Pick<Overlays, 'confirm'>
  device: { vibrate(): void }
}

/** Where a round is kept, and for whom. */
export interface RoundPlace {
  /** Empty while there is no coach, or offline no chosen round. */
  key: string
  offline: boolean
  /** Coach, school, team and key are still those of this place. */
  current: Current
}

/** The round on the screen and in the vault, and what stands in the way of changing it. */
export interface Keeper extends RoundPlace {
  round: ReadonlySignal<StopwatchRound>
  restored: Signal<boolean>
  /** Another object each time, also for the same words. */
  message: ReadonlySignal<{ text: string }>
  /** Stands while the vault lacks what the screen shows. */
  warning: Signal<string>
  legacyNote: ReadonlySignal<boolean>
  /** A round is being ended, or a group saved. */
  busy: Signal<boolean>
  asking: ReadonlySignal<boolean>
  canWrite: ReadonlySignal<boolean>
  clockFault: ReadonlySignal<boolean>
  /** Reads the device's clock again, and says whether it is at fault. */
  checkClock(): boolean
  mayAct(): boolean
  say(message: string): void
  /** False when the vault did not take it: then `fallback` is shown, with the warning. */
  write(next: StopwatchRound, fallback?: StopwatchRound): boolean
  /** True when the coach agreed, and the round is still the one that was asked about. */
  confirm(question: Confirmation): Promise<boolean>
  restore(): Promise<void>
  /** What the warning offers. */
  retry(): Promise<void>
  /** Takes over laps that another page has marked as saved. */
  readReceipts(): void
}

export const NOT_KEPT = '计时仍在本页，尚未保存到本机。请勿关闭页面，点此重试保存。'

export function createKeeper(services: StopwatchServices, place: RoundPlace): Keeper {
  const { env, identity, vault, stopwatches, overlays } = services
  const { key, offline, current } = place
  const round = signal(stopwatches.freshStopwatch())
  const restored = signal(false)
  const message = signal({ text: '' })
  const warning = signal('')
  const legacyNote = signal(false)
  const busy = signal(false)
  const asking = signal(false)
  const clockFault = signal(false)
  const canWrite = computed(() => (offline ? key !== '' : mayWrite(identity.signedIn)))

  function say(text: string): void {
    message.value = { text }
  }

  function checkClock(): boolean {
    clockFault.value = hasClockFault(round.peek(), env.clock.now())
    return clockFault.peek()
  }

  function show(next: StopwatchRound): void {
    round.value = next
    checkClock()
  }

  function write(next: StopwatchRound, fallback = next): boolean {
    if (!current()) return false
    try {
      stopwatches.writeStopwatch(key, next)
    } catch {
      show(fallback)
      warning.value = NOT_KEPT
      return false
    }
    show(next)
    warning.value = ''
    return true
  }

  async function restore(): Promise<void> {
    const wanted = () => current() && !restored.peek()
    try {
      await vault.flushTrainingStorage()
    } catch (error) {
      if (!wanted()) return
      warning.value = '本机计时尚未持久保存，请恢复存储后重试读取。'
      say(failureText(error, '本机保存失败，原记录保留'))
      return
    }
    if (wanted()) read()
  }

  function read(): void {
    warning.value = ''
    try {
      const found = stopwatches.readStopwatch(key) ?? round.peek()
      legacyNote.value = env.local.get('stopwatch_state') !== null
      say('')
      if (found.laps.some(({ saveState }) => saveState === 'saving')) write(withSavesCutOff(found))
      else show(found)
      restored.value = true
    } catch (error) {
      say(failureText(error, '本机记录读取失败，原记录保留'))
    }
  }

  async function retry(): Promise<void> {
    if (!restored.peek()) return restore()
    if (!write(round.peek())) return
    try {
      await vault.flushTrainingStorage()
    } catch (error) {
      warning.value = `${failureText(error, '本机保存失败')}；请勿关闭页面，点此重试保存。`
    }
  }

  function readReceipts(): void {
    if (!current() || offline || !restored.peek() || busy.peek() || warning.peek()) return
    try {
      const found = stopwatches.readStopwatch(key)
      const { id, laps } = round.peek()
      if (found?.id === id && JSON.stringify(found.laps) !== JSON.stringify(laps)) show(found)
    } catch {
      // The round on the screen is whole, and its next change is written over what could not be read.
    }
  }

  async function confirm(question: Confirmation): Promise<boolean> {
    const asked = outlineOf(round.peek())
    asking.value = true
    const agreed = await overlays.confirm(question)
    asking.value = false
    return agreed && current() && !busy.peek() && outlineOf(round.peek()) === asked
  }

  return {
    ...place,
    round,
    restored,
    message,
    warning,
    legacyNote,
    busy,
    asking,
    canWrite,
    clockFault,
    checkClock,
    mayAct: () => current() && restored.peek() && canWrite.peek() && !busy.peek(),
    say,
    write,
    confirm,
    restore,
    retry,
    readReceipts,
  }
}
