/*
 * Runs a lottery among the pupils: a light moves from one to the next, slows down, and the one it
 * ends on is announced through `tell`. `spin` picks a random start and length, `step` calls itself
 * again through `clock.after`, and `stopAt` closes the round. `spinning` bars a second round while
 * one runs.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { Message } from '../../recording/messages.ts'
import type { Pupil } from './class/roster.ts'

/** Draws a student at random. It records nothing. */
export interface Wheel {
  readonly spinning: ReadonlySignal<boolean>
  /** The uid of the student whom the light is on. */
  readonly lit: ReadonlySignal<string>
  spin(): void
}

interface Deps {
  env: Pick<Env, 'clock' | 'random'>
  pupils: ReadonlySignal<readonly Pupil[]>
  tell(step: Message): void
  refuse(tone: 'warn', text: string): void
}

const FEWEST_STEPS = 26
/**
 * `below` gives 0 to 7, so a round lights 26 to 33 students in turn.
 */
const MORE_STEPS = 8
const FIRST_STEP_MS = 60
/** So much slower it gets every five steps. */
const SLOWING_MS = 26
const DRAWN_MS = 1400

export function createWheel({ env: { clock, random }, pupils, tell, refuse }: Deps): Wheel {
  const spinning = signal(false)
  const lit = signal('')
  const below = (count: number) => Math.floor(random.fraction() * count)

  const stopAt = ({ name, number, uniqueNumber, photo }: Pupil) => {
    spinning.value = false
    tell({
      tone: 'ok',
      text: `抽中：${name}${uniqueNumber ? ` · 学号 ${number}` : photo ? ' · 请看照片卡' : ''}`,
    })
    // A new round may have begun by then, and its light must stay. Even the shortest round takes
    // 3510 ms, so this timer cannot outlast it.
    clock.after(DRAWN_MS, () => {
      if (!spinning.peek()) lit.value = ''
    })
  }
  // `left` counts the steps after this one, and `at` wraps round the end of the list. From 25
  // left, the wait grows from 60 ms to 86 after the first step and reaches 190 for the last five.
  const step = (candidates: readonly Pupil[], at: number, left: number, ms: number) => {
    const pupil = candidates[at % candidates.length]
    if (!pupil) return
    lit.value = pupil.uid
    clock.after(ms, () => {
      if (left === 0) stopAt(pupil)
      else step(candidates, at + 1, left - 1, left % 5 === 0 ? ms + SLOWING_MS : ms)
    })
  }

  return {
    spinning,
    lit,
    spin() {
      if (spinning.peek() || pupils.peek().length === 0) return
      const candidates = pupils.peek().filter(({ hint }) => !hint)
      if (candidates.length === 0)
        return refuse('warn', '同名学生尚无法辨识，请先到电脑端名册核对学号或照片后刷新')
      spinning.value = true
      step(candidates, below(candidates.length), FEWEST_STEPS + below(MORE_STEPS) - 1, FIRST_STEP_MS)
    },
  }
}
