import { type ReadonlySignal, signal } from '@preact/signals'
import type { Clock, Stop } from '../../../kit/env/env.ts'

export type Tone = 'ok' | 'warn' | 'bad'

export interface Message {
  /** Without one: good to know. */
  tone?: Tone | undefined
  text: string
  /** A way on, as a button beside it. */
  action?: { label: string; press(): void } | undefined
}

/** Shows a message in place of the last one; for good unless it, or its line, is given a time. */
export type Say = (tone: Tone, text: string, more?: { ms?: number; action?: Message['action'] }) => void

/** The page's one line for what was kept and what to do next. With `fadesMs`, only a message with a button stays. */
export function createMessages(
  { after }: Pick<Clock, 'after'>,
  fadesMs?: number,
): {
  message: ReadonlySignal<Message | undefined>
  say: Say
  /** Takes away what was said. */
  hush(): void
} {
  const message = signal<Message | undefined>(undefined)
  let fading: Stop | undefined
  const hush = () => {
    fading?.()
    message.value = undefined
  }
  return {
    message,
    hush,
    say(tone, text, { action, ms = action ? undefined : fadesMs } = {}) {
      hush()
      message.value = { tone, text, action }
      if (ms) fading = after(ms, hush)
    },
  }
}
