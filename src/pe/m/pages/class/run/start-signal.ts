import { type ReadonlySignal, signal } from '@preact/signals'
import { browserEnv } from '../../../../../kit/env/browser-env.ts'
import type { PageWorld } from '../../../../../kit/env/env.ts'
import { type Sound, soundOnDemand } from '../../../../../kit/on-demand.ts'
import { playRecording, type Recording } from '../../../timing/rope-cue/recording.ts'
import { minuteRopeSound } from '../../../timing/rope-cue/sound.ts'
import rope3min from './audio/rope-3min-long.mp3?url'
import rope30s from './audio/rope-30s-double.mp3?url'
import kick90s from './audio/rope-90s-kick.mp3?url'

/** A recorded start with its time and its stop. */
export interface Broadcast {
  sound: Sound
  label: string
  seconds: number
}

const recorded = (address: string) => soundOnDemand(browserEnv(), address)

/** The first line whose words stand in an item's name counts. */
const BROADCAST_RULES: readonly (Broadcast & { words: readonly string[] })[] = [
  { words: ['长绳'], sound: recorded(rope3min), label: '3 分钟长绳', seconds: 187 },
  { words: ['双摇', '一带一跳'], sound: recorded(rope30s), label: '30 秒 双摇/一带一跳', seconds: 37 },
  { words: ['踢毽'], sound: recorded(kick90s), label: '90 秒单踢毽', seconds: 97 },
  { words: ['跳绳', '单摇'], sound: minuteRopeSound, label: '1 分钟个人单摇', seconds: 67 },
]

export const broadcastFor = (name: string): Broadcast | undefined =>
  BROADCAST_RULES.find(({ words }) => words.some((word) => name.includes(word)))

/** All of them: the teacher may name another item on the playground. */
export function fetchBroadcasts(): void {
  for (const { sound } of BROADCAST_RULES) sound.fetchAhead()
}

/** Plays the start signal of an item. It never goes on by itself after an interruption. */
export interface StartSignal {
  readonly playing: ReadonlySignal<boolean>
  /** Why it could not be heard. */
  readonly trouble: ReadonlySignal<string>
  /** From its beginning; nothing for an item without a recording. */
  play(name: string): void
  stop(): void
}

export function createStartSignal(page: Pick<PageWorld, 'on' | 'visible'>): StartSignal {
  const playing = signal(false)
  const trouble = signal('')
  let recording: Recording | undefined
  const end = (why = '') => {
    recording?.release()
    recording = undefined
    playing.value = false
    trouble.value = why
  }
  page.on('pagehide', () => end())
  page.on('visibilitychange', () => {
    if (!page.visible()) end()
  })
  return {
    playing,
    trouble,
    play(name) {
      const broadcast = broadcastFor(name)
      end()
      if (!broadcast) return
      playing.value = true
      recording = playRecording(new Audio(broadcast.sound.address()), {
        failed: () => end('广播无法播放，请改人工发令并用页面秒表计时；本次不会自动重播。'),
        ended: () => end(),
      })
    },
    stop: () => end(),
  }
}
