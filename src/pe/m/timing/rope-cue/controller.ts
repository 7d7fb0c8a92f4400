import type { ClockReading, Timer, TimerOptions } from '../timer/timer.ts'
import { PE_TIMING } from '../timing-core.ts'
import { playRecording, type Recording } from './recording.ts'
import { localTone } from './tone.ts'
import { createSpeaker, type Speech, type Timers } from './words.ts'

export interface RopeCueOptions extends Partial<Timers> {
  timing?: { createTimer(options: TimerOptions): Timer }
  now?: () => Required<ClockReading>
  /** Names the test that the page is at. Another answer in the middle of a minute ends it. */
  context?: () => string
  sound?: () => Promise<unknown>
  speech?: Speech | undefined
  onChange?: (snapshot: RopeCueSnapshot) => void
  /** The minute is over. */
  onFinish?: (() => void) | undefined
  /** A new player with the recorded start signal; without it the words are spoken. */
  broadcast?: (() => HTMLAudioElement) | undefined
}

export type RopeCuePhase =
  'ready' | 'preparing' | 'manual' | 'running' | 'finished' | 'interrupted' | 'destroyed'

export interface RopeCueSnapshot {
  phase: RopeCuePhase
  /** For the teacher. */
  message: string
  remainingMs: number
  /** The minute is over, and the recording is just saying so. */
  broadcastPending: boolean
}

/** Gives a group one start and one stop, a minute apart. It never counts jumps. */
export interface RopeCueController {
  prepare(): void
  manualStart(): void
  stop(): void
  abort(reason?: string): void
  reset(): void
  /** To be called every 100 ms while something goes on. */
  tick(): void
  destroy(): void
  snapshot(): RopeCueSnapshot
}

const MINUTE = { mode: 'countdown', durationMs: 60_000 } as const
/** Where the recording gives the start. */
const BROADCAST_START_MS = 6550
const BROADCAST_DRIFT_MS = 750
const STALL_MS = 5000

const OVER = '计时结束，请手工填写实际次数。'
const STOP_UNHEARD = `${OVER}停止口令未确认，请人工提醒。`

export function createController(options: RopeCueOptions = {}): RopeCueController {
  const {
    timing = PE_TIMING,
    now = () => ({ m: performance.now(), w: Date.now() }),
    context = () => '',
    sound = localTone,
    onChange = () => {},
    onFinish = () => {},
    broadcast,
  } = options
  if (typeof timing.createTimer !== 'function') throw new Error('PE_TIMING is required')
  const timer = timing.createTimer(MINUTE)
  const speaker = createSpeaker(options.speech, {
    setTimeout: options.setTimeout ?? ((run, ms) => setTimeout(run, ms)),
    clearTimeout: options.clearTimeout ?? ((started) => clearTimeout(started as number)),
  })
  let phase: RopeCuePhase = 'ready'
  let message = '点击“开始准备”进入口令辅助。'
  let test = ''
  let recording: Recording | undefined
  let progress = { ms: 0, at: 0 }
  let stopPending = false
  /** Tells a late tone that its minute is gone. */
  let generation = 0

  const snapshot = (): RopeCueSnapshot => ({
    phase,
    message,
    remainingMs:
      phase === 'running' || phase === 'finished' ? timer.snapshot(now()).remainingMs : MINUTE.durationMs,
    broadcastPending: phase === 'finished' && recording !== undefined,
  })

  function change(next: RopeCuePhase, text: string): void {
    phase = next
    message = text
    onChange(snapshot())
  }

  function silence(): void {
    generation++
    speaker.hush()
    recording?.release()
    recording = undefined
  }

  function currentTest(): string {
    try {
      return context()
    } catch {
      return ''
    }
  }

  function sameTest(): boolean {
    if (currentTest() === test) return true
    abort('测试信息已变化')
    return false
  }

  async function beep(): Promise<void> {
    const started = generation
    try {
      await sound()
    } catch {
      const heardBy = phase === 'manual' || phase === 'running' || phase === 'finished'
      if (generation === started && heardBy) change(phase, `${message} 提示音不可用，请看屏幕并人工核对。`)
    }
  }

  function abort(reason = '操作中止'): void {
    if (phase === 'finished' && stopPending) {
      silence()
      stopPending = false
      change('finished', STOP_UNHEARD)
    }
    if (phase !== 'preparing' && phase !== 'manual' && phase !== 'running') return
    silence()
    timer.pause(now())
    change('interrupted', `本轮中断（${reason}），请重来；次数仍需手工填写。`)
  }

  /** No signal that can be relied on: before the start the teacher gives it, after it the minute is lost. */
  function loseSignal(reason: string): void {
    if (phase === 'preparing') {
      silence()
      change(
        'manual',
        `准备完成，预备。${reason}。请看屏幕，点击“教师开始”后计满 60 秒；中文语音播出未确认。`,
      )
      void beep()
    } else abort(reason)
  }

  function start(text: string, lateBy = 0): void {
    if (!sameTest()) return
    const { m, w } = now()
    timer.start({ m: m - lateBy, w: w - lateBy })
    change('running', text)
  }

  function speak(): void {
    const say = (word: string, next: () => void) =>
      speaker.say(word, {
        start: () => sameTest() && change('preparing', word),
        end: () => sameTest() && next(),
        fail: () => loseSignal(`${word}口令失败`),
      })
    const begin = () =>
      speaker.say('开始', {
        start: () => start('“开始”语音已触发，计时中；听见与否请教师现场核对。'),
        end: () => {},
        fail: () => loseSignal(phase === 'running' ? '开始口令未完整播出' : '开始口令失败'),
      })
    if (speaker.findVoice()) say('准备', () => say('预备', begin))
    else loseSignal('没有可确认的本地中文语音')
  }

  function play(create: () => HTMLAudioElement): void {
    progress = { ms: 0, at: now().m }
    try {
      recording = playRecording(create(), { failed: loseSignal, ended: recordingEnded })
    } catch {
      loseSignal('发令广播无法播放')
    }
  }

  function recordingEnded(): void {
    tick()
    if (phase === 'finished') {
      silence()
      stopPending = false
      change(phase, message)
    } else loseSignal('发令广播提前结束')
  }

  /** What is wrong with the recording at this position. */
  function faultAt(playedMs: number, { m, w }: Required<ClockReading>): string | undefined {
    if (playedMs > progress.ms) progress = { ms: playedMs, at: m }
    else if (m - progress.at >= STALL_MS) return '发令广播播放中断'
    const sinceStart = playedMs - BROADCAST_START_MS
    if (phase === 'preparing' && sinceStart > BROADCAST_DRIFT_MS) return '起跳口令未能与计时对齐'
    const apart = Math.abs(sinceStart - timer.snapshot({ m, w }).elapsedMs)
    return phase === 'running' && apart > BROADCAST_DRIFT_MS ? '发令广播与计时失去同步' : undefined
  }

  function tick(): void {
    const active = phase === 'preparing' || phase === 'manual' || phase === 'running' || phase === 'finished'
    if (!active || !sameTest()) return
    const at = now()
    const playedMs = recording?.positionMs() ?? 0
    const fault = recording && faultAt(playedMs, at)
    if (fault) loseSignal(fault)
    else if (phase === 'preparing' && playedMs >= BROADCAST_START_MS) {
      start('发令广播已到起跳口令，计时中。', playedMs - BROADCAST_START_MS)
    } else if (phase === 'running') {
      if (timer.advance(at).ended) finish()
      else change(phase, message)
    }
  }

  function finish(): void {
    stopPending = true
    change('finished', OVER)
    try {
      onFinish()
    } catch {
      // The minute is over all the same.
    }
    if (recording) return
    const unheard = () => {
      stopPending = false
      change('finished', STOP_UNHEARD)
      void beep()
    }
    const heard = () => {
      stopPending = false
    }
    speaker.say('停', { end: heard, fail: unheard })
  }

  return {
    prepare() {
      if (phase !== 'ready') return
      test = currentTest()
      if (!test) return change('ready', '当前测试信息不可用，请先确认班级和项目。')
      timer.reset(MINUTE)
      change('preparing', broadcast ? '准备中，请等待发令广播。' : '准备中，请等待口令或使用教师开始。')
      if (broadcast) play(broadcast)
      else speak()
    },
    manualStart() {
      if (phase !== 'manual') return
      start('开始：教师已主动开始计时；中文口令未确认。')
      void beep()
    },
    stop: () => abort('教师已停止'),
    abort,
    reset() {
      silence()
      stopPending = false
      test = ''
      timer.reset(MINUTE)
      change('ready', '已重来。点击“开始准备”进入口令辅助。')
    },
    tick,
    destroy() {
      silence()
      timer.pause(now())
      stopPending = false
      phase = 'destroyed'
    },
    snapshot,
  }
}
