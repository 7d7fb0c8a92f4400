import type { Env } from '../../../../kit/env/env.ts'
import type { Instant } from '../tap-instant.ts'
import { createTimer, type Timer, type TimerSnapshot } from '../timer/timer.ts'
import { type Belonging, belonging, currentOwner, type FormScopeSource } from './owner.ts'
import {
  lapOf,
  type OpenTiming,
  resultOf,
  type StopwatchLap,
  type StopwatchRecord,
  type StopwatchResult,
  type StopwatchState,
} from './record.ts'
import { createStopwatchStore } from './store.ts'

/** What a page tells the stopwatch, and hears from it. */
export interface TimingOptions {
  key?: string
  owner?: string
  formContext?: string
  /** Where the teacher is sent back to; the page's own address when missing. */
  origin?: string
  businessContext?: string
  /** Called before a new timing of this page's key: gives its round id, or refuses with false or an error. */
  beforeStart?: () => string | boolean | undefined
  onLap?: (ms: number, state: OpenTiming, lap: StopwatchLap) => void
  onStop?: (ms: number, state: null, result: StopwatchResult) => void
  onState?: (type: StateChange, state: OpenTiming | null) => void
}

export type StateChange = 'start' | 'pause' | 'resume' | 'stop' | 'discard' | 'recover'

export type HapticKind = 'start' | 'pause' | 'resume' | 'lap' | 'stop'

export type Started = { started: true } | { resumed: true; label: string } | OpenTiming

/** A lap that has its instant, and counts once it is taken. */
export interface HeldLap {
  take(): void
  drop(): void
}

export interface SharedStopwatch {
  /** The page that is asked before a start, and hears what happens. */
  serve(options: TimingOptions): void
  /** After each change. A lap changes nothing else; `count` says how many there are by now. */
  onChange(listener: (lap?: StopwatchLap, count?: number) => void): void

  start(label?: string, key?: string, at?: Instant): Started
  pause(at?: Instant): OpenTiming | null
  resume(at?: Instant): OpenTiming | null
  lap(at?: Instant, meta?: StopwatchLap['meta']): StopwatchLap | null
  /** A lap whose finger is still down. It keeps its place when a later finger lifts first. */
  holdLap(at: Instant): HeldLap
  /** `ms`: what the clock showed when the end was asked for, where a question lay in between. */
  stop(at?: Instant, ms?: number): StopwatchResult | null
  discard(): void
  /** Moves a timing that is not the teacher's to go on with out of the way; gives the key it is kept under. */
  archive(kind: 'unowned' | 'detached'): string

  /** Null without a timing. Never throws. */
  running(): StopwatchState | null
  /** Whose the open timing is; nothing without one. */
  whose(): Belonging | undefined
  /**
   * The teacher's own timing that can't go on here. `isUnplaced`: it may well be this computer's, which a page without
   * the hub can't tell.
   */
  detached(): { timing: StopwatchRecord; isUnplaced: boolean } | undefined
  /** The clock of this page's timing at little cost, for drawing. */
  glance(at?: Instant): TimerSnapshot | undefined
  elapsed(at?: Instant): number
  lastResult(): StopwatchResult | null
  /** The timing that ended last on this page, until the next one starts; `at` is monotonic. */
  lastStop(): { key: string; ms: number; at: number } | undefined
  /** Whether there is somebody whom a new timing would belong to. */
  canStart(): boolean
  /** Stores the clock as it stands, so that a lost page costs nothing. */
  save(): void
  /** The timing, as it is now, stands in memory only. */
  unsaved(): boolean
}

export const SAVE_FAILED = '秒表状态保存失败，请勿离开当前页面'
export const NOT_CONFIRMED = '请先确认当前教师账号、学校和电脑连接'

interface Open {
  record: StopwatchRecord
  timer: Timer
  unsaved: boolean
}

interface Deps {
  env: Pick<Env, 'clock' | 'local' | 'session' | 'random' | 'page' | 'app' | 'bridge'>
  /** The page's hub, asked for afresh each time. */
  hub: () => FormScopeSource | undefined
  haptic: (kind: HapticKind) => void
}

/**
 * The phone's one stopwatch: one timing at a time, whatever page started it. What happens to a timing happens
 * in memory first; when it can't be stored, the page still hears of it, and then the caller of the failure.
 */
export function createSharedStopwatch({ env, hub, haptic }: Deps): SharedStopwatch {
  const store = createStopwatchStore(env)
  const listeners = new Set<Parameters<SharedStopwatch['onChange']>[0]>()
  const held = new Set<{ at: Instant }>()
  let options: TimingOptions = {}
  let open: Open | undefined
  let last: ReturnType<SharedStopwatch['lastStop']>
  let away = false

  const owner = () => currentOwner(env, hub(), options)
  const tell = (lap?: StopwatchLap, count?: number) => {
    for (const listener of listeners) listener(lap, count)
  }

  function whose(): Belonging | undefined {
    const now = owner()
    if (open) {
      // Found to be the teacher's own before: it stays so while the account is being confirmed again.
      const found = belonging(open.record, now)
      return found === 'unsettled' ? 'own' : found
    }
    const record = store.read(now.scope)
    const found = record && belonging(record, now)
    if (record && found === 'own') {
      open = takeUp(record)
      save(open)
    }
    return found
  }

  function own(): Open | undefined {
    const found = whose()
    if (found === 'unsettled') throw new Error(NOT_CONFIRMED)
    if (found && found !== 'own') {
      throw new Error('此计时属于其他账号或旧版未归属记录，请切回原账号核对')
    }
    return open
  }

  function takeUp(record: StopwatchRecord): Open {
    return { record, timer: createTimer({ state: record.timer }, env.clock), unsaved: false }
  }

  function save(timing: Open): void {
    timing.record = { ...timing.record, timer: timing.timer.serialize() }
    timing.unsaved = !store.write(timing.record)
  }

  function close(): void {
    open = undefined
    held.clear()
  }

  function settle(timing: Open, type: 'start' | 'pause' | 'resume'): void {
    save(timing)
    allOf(
      () => options.onState?.(type, stateOf(timing)),
      () => haptic(type),
      () => tell(),
      () => refuse(timing.unsaved && SAVE_FAILED),
    )
  }

  function goOn(timing: Open, at: Instant | undefined): OpenTiming {
    timing.timer.resume(at)
    timing.record = { ...timing.record, resumes: timing.record.resumes + 1 }
    settle(timing, 'resume')
    return stateOf(timing)
  }

  function takeLaps(
    timing: Open,
    taps: readonly { at?: Instant | undefined; meta?: StopwatchLap['meta'] }[],
  ) {
    const laps = taps.map(({ at, meta }) => {
      const { elapsedMs: ms, needsReview } = timing.timer.advance(at)
      const lap = lapOf(timing.record, { ms, at: at?.w ?? env.clock.now(), needsReview }, meta ?? null)
      timing.record = { ...timing.record, laps: [...timing.record.laps, lap] }
      return lap
    })
    save(timing)
    allOf(
      ...laps.map((lap) => () => options.onLap?.(lap.ms, stateOf(timing), lap)),
      () => haptic('lap'),
      () => tell(laps.at(-1), timing.record.laps.length),
      () => refuse(timing.unsaved && SAVE_FAILED),
    )
    return laps
  }

  function heldUntil(at: Instant | undefined): { at: Instant }[] {
    const earlier = [...held].filter((tap) => !at || tap.at.m <= at.m)
    for (const tap of earlier) held.delete(tap)
    return earlier
  }

  /** Laps that were touched before the clock stops still count. What fails is reported with the stop. */
  function takeHeld(timing: Open, at: Instant | undefined): void {
    const taps = heldUntil(at)
    try {
      if (taps.length > 0) takeLaps(timing, taps)
    } catch {}
  }

  function leave(): void {
    if (away) return
    away = true
    if (open && (open.timer.state.running || open.unsaved) && whose() === 'own') save(open)
  }

  /** Another page may have gone on with the timing or ended it; what could not be stored is newer still. */
  function comeBack(): void {
    if (!away) return
    away = false
    const before = open && whose() === 'own' ? open : undefined
    if (!before && !open?.unsaved) open = undefined
    if (before) {
      const stored = before.unsaved ? before.record : store.read(before.record.owner)
      open = stored && takeUp(stored)
    }
    const recovered = before?.timer.state.running && open
    if (recovered) save(recovered)
    allOf(
      () => recovered && options.onState?.('recover', stateOf(recovered)),
      () => tell(),
    )
  }

  env.page.on('visibilitychange', () => (env.page.visible() ? comeBack() : leave()))
  env.page.on('pagehide', leave)
  env.page.on('pageshow', comeBack)

  return {
    serve(next) {
      options = next
    },
    onChange: (listener) => void listeners.add(listener),

    start(label = '', key = '', at) {
      const timing = own()
      if (timing && !timing.timer.state.running) return goOn(timing, at)
      if (timing) {
        tell()
        return { resumed: true, label: timing.record.label }
      }
      const { scope, formContext } = owner()
      if (!scope || formContext === undefined) throw new Error(NOT_CONFIRMED)
      const round = key === (options.key ?? '') ? options.beforeStart?.() : undefined
      refuse(round === false && '本机草稿无法保存，计时未开始')
      last = undefined
      const timer = createTimer({ mode: 'stopwatch' }, env.clock)
      timer.start(at)
      const record: StopwatchRecord = {
        label,
        key,
        owner: scope,
        formContext,
        origin: options.origin || env.page.address().href,
        businessContext: options.businessContext ?? '',
        roundId: typeof round === 'string' ? round : '',
        laps: [],
        resumes: 0,
        timer: timer.state,
      }
      open = { record, timer, unsaved: false }
      settle(open, 'start')
      return { started: true }
    },

    pause(at) {
      const timing = own()
      if (timing?.timer.state.running) {
        takeHeld(timing, at)
        timing.timer.pause(at)
        settle(timing, 'pause')
      }
      return timing ? stateOf(timing) : null
    },

    resume(at) {
      const timing = own()
      if (timing && !timing.timer.state.running) return goOn(timing, at)
      tell()
      return timing ? stateOf(timing) : null
    },

    lap(at, meta) {
      const timing = own()
      return timing ? (takeLaps(timing, [...heldUntil(at), { at, meta: meta ?? null }]).at(-1) ?? null) : null
    },

    holdLap(at) {
      const tap = { at }
      held.add(tap)
      return {
        take() {
          const timing = held.has(tap) ? own() : undefined
          if (timing) takeLaps(timing, heldUntil(at))
        },
        drop: () => void held.delete(tap),
      }
    },

    stop(at, ms) {
      const timing = own()
      if (!timing) return null
      takeHeld(timing, at)
      timing.timer.pause(at)
      const { elapsedMs, needsReview } = timing.timer.snapshot(at)
      const moment = { ms: ms ?? elapsedMs, at: at?.w ?? env.clock.now(), needsReview }
      const result = resultOf(timing.record, moment)
      if (!store.finish(result)) {
        save(timing)
        tell()
        throw new Error('秒表结果保存失败，请核对后重试')
      }
      close()
      last = { key: result.key, ms: result.ms, at: env.clock.monotonic() }
      allOf(
        () => options.onState?.('stop', null),
        () => haptic('stop'),
        () => options.onStop?.(result.ms, null, result),
        () => tell(),
      )
      return result
    },

    discard() {
      own()
      refuse(!store.clear() && '秒表状态清除失败，请重试')
      close()
      allOf(
        () => options.onState?.('discard', null),
        () => tell(),
      )
    },

    archive(kind) {
      const key = store.archive(kind, whose() === kind && owner().scope !== '')
      close()
      tell()
      return key
    },

    running() {
      const found = whose()
      if (found === undefined) return null
      if (found === 'own' && open) return stateOf(open)
      return {
        foreignScope: true,
        unowned: found === 'unowned',
        detached: found === 'detached',
        running: false,
      }
    },
    whose,
    detached() {
      const { scope, formContext } = owner()
      const timing = whose() === 'detached' ? (open?.record ?? store.read(scope)) : undefined
      return timing && { timing, isUnplaced: timing.owner === scope && formContext === '' }
    },
    glance: (at) => open?.timer.snapshot(at),
    elapsed: (at) => own()?.timer.snapshot(at).elapsedMs ?? 0,
    lastResult() {
      const result = store.lastResult()
      return result && belonging(result, owner()) === 'own' ? result : null
    },
    lastStop: () => last,
    canStart() {
      const { scope, formContext } = owner()
      return scope !== '' && formContext !== undefined
    },
    save() {
      if (open && whose() === 'own') save(open)
    },
    unsaved: () => open?.unsaved === true,
  }
}

function stateOf({ record, timer }: Open): OpenTiming {
  return { ...record, ...timer.snapshot(), actions: timer.state.actions }
}

function refuse(message: string | false): void {
  if (message) throw new Error(message)
}

/** Runs every step, also after one that fails, and then reports the first failure. */
function allOf(...steps: (() => unknown)[]): void {
  const failures: unknown[] = []
  for (const step of steps) {
    try {
      step()
    } catch (error) {
      failures.push(error)
    }
  }
  if (failures.length > 0) throw failures[0]
}
