/*
 * Joins the countdown, the typed preset and its cloud sync into one session. An edit marks the
 * inputs dirty and sets a delayed save; a pull fills the inputs only when they are not dirty and
 * neither a request nor a run is there. Saves, conflict work and pulls each take a turn, and an
 * answer counts only while its turn is the newest and the identity unchanged. After an identity
 * change, followIdentity decides whether run and inputs are kept.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { Stop } from '../../../../kit/env/env.ts'
import type { Training } from '../../../create-training.ts'
import { type Current, isSameOwner } from '../../../identity/people.ts'
import type { PresetConflict, PresetStatus } from '../../../presets/sync-state.ts'
import type { TimerPreset } from '../../../presets/whitelists.ts'
import { type Countdown, createCountdown } from './countdown.ts'
import { DEFAULT_PRESET, inputsOf, type PresetInputs, presetOf } from './intervals.ts'

/** The timer with its default preset, which follows the coach from phone to phone. */
export interface IntervalSession {
  countdown: Countdown
  inputs: ReadonlySignal<PresetInputs>
  notice: ReadonlySignal<string>
  /**
   * True during a save or conflict work. A pull does not raise it.
   */
  busy: ReadonlySignal<boolean>
  conflict: ReadonlySignal<PresetConflict<TimerPreset> | null>
  /** How many saves have met a conflict. */
  conflicts: ReadonlySignal<number>
  signedOut: ReadonlySignal<boolean>
  /**
   * Ignored from the start of a run until its reset.
   */
  edit(change: Partial<PresetInputs>): void
  start(): void
  /**
   * Ends the run but keeps the typed inputs.
   */
  reset(): void
  save(): Promise<void>
  /** Never overwrites what is being typed, saved or run. */
  pull(): Promise<void>
  refreshConflict(): Promise<void>
  resolve(takeRemote: boolean): Promise<void>
  /** Call it when coach, school or token may have changed. */
  followIdentity(): void
  close(): void
}

const AUTO_SAVE_MS = 650
const OUT_OF_RANGE = '运动为 1—3600 秒，休息为 0—3600 秒，轮数为 1—100'

const STATUS_TEXTS = {
  saved: '已保存到云端',
  queued: '已保存在本机，联网后补发；也可再次保存手动重试',
  conflict: '发现云端版本冲突，请核对',
  'not-authenticated': '登录状态已失效，请重新登录',
  'storage-failed': '本机保存失败，输入仍在；请检查空间后重试',
  'read-failed': '未能读取云端预设，当前输入保持不变',
}

/** After these the engine holds the inputs, and they need no further save. */
const KEPT: readonly PresetStatus[] = ['saved', 'queued', 'conflict']

export function createIntervalSession(
  services: Pick<Training, 'env' | 'identity' | 'presets'>,
): IntervalSession {
  const { env, identity, presets } = services
  const sync = presets.timerPresetSync
  const countdown = createCountdown(env.clock)
  const inputs = signal(inputsOf(DEFAULT_PRESET))
  const notice = signal('')
  const busy = signal(false)
  const conflict = signal<PresetConflict<TimerPreset> | null>(null)
  const conflicts = signal(0)
  const signedOut = signal(false)
  // Keeps the coach beside the watch, because once the watch has lapsed the former coach is still
  // needed for the comparison.
  const look = () => ({ coach: identity.storedTeacher(), same: identity.watch() })
  const isIdle = () => !busy.peek() && !countdown.preset.peek()
  let seen = look()
  // True while the inputs hold typing that the engine has not taken over. It keeps a pull from
  // replacing them.
  let dirty = false
  let turn = 0
  let stopAutoSave: Stop | undefined

  /** Overtakes whatever is on its way. */
  function takeTurn(): Current {
    // If a save holds turn 4 and an edit takes turn 5, the save's late answer finds 4 no longer
    // current and is dropped.
    const own = ++turn
    const sameIdentity = identity.watch()
    return () => own === turn && sameIdentity()
  }

  function interrupt(said: string): void {
    takeTurn()
    stopAutoSave?.()
    busy.value = false
    notice.value = said
  }

  function show(status: PresetStatus): void {
    // An empty status keeps the present notice, while the conflict and the sign-in state below are
    // still read anew from the engine.
    if (status) notice.value = STATUS_TEXTS[status]
    conflict.value = sync.conflict()
    signedOut.value = sync.status() === 'not-authenticated'
  }

  /** The status; nothing when the work was overtaken. */
  async function request(said: string, work: () => Promise<PresetStatus>): Promise<PresetStatus | undefined> {
    const current = takeTurn()
    busy.value = true
    notice.value = said
    const status = await work()
    // An overtaken request leaves busy alone, as it may already belong to newer work; interrupt is
    // what lowers it.
    if (!current()) return undefined
    busy.value = false
    show(status)
    return status
  }

  function noteWrite(status: PresetStatus | undefined): void {
    // An overtaken or failed save leaves the inputs dirty, so the next pull cannot wipe them.
    if (status && KEPT.includes(status)) dirty = false
    if (status === 'conflict') conflicts.value += 1
  }

  async function save(): Promise<void> {
    if (!isIdle()) return
    const preset = presetOf(inputs.peek())
    // A save by hand covers the same inputs, so the waiting automatic one is dropped.
    stopAutoSave?.()
    if (preset)
      noteWrite(await request('正在保存…弱网下可能需要十几秒，请勿离开本页。', () => sync.save(preset)))
    else notice.value = OUT_OF_RANGE
  }

  async function pull(): Promise<void> {
    if (dirty || !isIdle()) return
    const current = takeTurn()
    const value = await sync.pull()
    if (!current()) return
    if (value) inputs.value = inputsOf(value)
    show(sync.status())
  }

  return {
    countdown,
    inputs,
    notice,
    busy,
    conflict,
    conflicts,
    signedOut,
    save,
    pull,
    edit(change) {
      if (countdown.preset.peek()) return
      // This also stops the earlier timer, so each key starts the 650 ms again. Keys pressed 200
      // ms apart lead to one save, 650 ms after the last of them.
      interrupt('')
      dirty = true
      inputs.value = { ...inputs.peek(), ...change }
      stopAutoSave = env.clock.after(AUTO_SAVE_MS, save)
    },
    start() {
      const preset = presetOf(inputs.peek())
      if (preset) {
        interrupt('')
        countdown.start(preset)
      } else notice.value = OUT_OF_RANGE
    },
    reset() {
      interrupt('已重置')
      countdown.clear()
    },
    async refreshConflict() {
      if (!isIdle()) return
      // The present notice is passed back in, so that it stays readable during the request.
      const status = await request(notice.peek(), sync.refreshConflict)
      if (status === 'conflict' && !conflict.peek()?.remote) {
        notice.value = '云端版本暂时读不到，请联网后重试；本机输入已保留。'
      }
    },
    async resolve(takeRemote) {
      if (!isIdle()) return
      const status = await request('冲突处理中…', () => sync.resolveConflict(takeRemote))
      noteWrite(status)
      // The order matters: noteWrite has cleared dirty and request has lowered busy, without which
      // pull would return at once and the cloud's values would not reach the fields.
      if (takeRemote && status === 'saved') await pull()
    },
    followIdentity() {
      if (seen.same()) return
      const { coach } = seen
      seen = look()
      // A page that a start opens has waited for its coach, and has nobody's work to take back.
      if (!coach) {
        interrupt('')
        return void pull()
      }
      // With the same owner, for instance after a new token, only the work on its way is dropped.
      // Run, inputs and notice stay.
      const sameAccount = isSameOwner(coach, seen.coach)
      interrupt(sameAccount ? notice.peek() : '已切换账号或学校，计时状态已重置')
      if (sameAccount) return
      countdown.clear()
      // Otherwise the former account's typing would block the pulls of the new one.
      dirty = false
      inputs.value = inputsOf(DEFAULT_PRESET)
      conflict.value = null
      conflicts.value = 0
    },
    close() {
      interrupt('')
      countdown.clear()
    },
  }
}
