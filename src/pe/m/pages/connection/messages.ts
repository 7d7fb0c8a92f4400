import { type ReadonlySignal, signal } from '@preact/signals'

export interface Message {
  text: string
  /** Without one, something is under way. */
  tone?: 'ok' | 'bad'
}

/** The one strip that says what came of the teacher's last step. */
export interface Messages {
  readonly shown: ReadonlySignal<Message | undefined>
  progress(text: string): void
  ok(text: string): void
  bad(text: string): void
  /** The computer could not be reached. */
  unreached(text: string): void
  /** The computer answers: takes back that it was out of reach or being looked for, and no other message. */
  reached(): void
}

export function createMessages(): Messages {
  const shown = signal<Message>()
  let endsWithAnswer = false
  const say = (message: Message, endsWhenReached = false) => {
    endsWithAnswer = endsWhenReached
    shown.value = message
  }
  return {
    shown,
    progress: (text) => say({ text }, true),
    ok: (text) => say({ text, tone: 'ok' }),
    bad: (text) => say({ text, tone: 'bad' }),
    unreached: (text) => say({ text, tone: 'bad' }, true),
    reached() {
      if (endsWithAnswer) {
        say({ text: '已重新连接教学电脑；有未确认的登记，请到电脑查看保存结果。', tone: 'ok' })
      }
    },
  }
}
