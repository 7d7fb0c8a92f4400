import type { ReadonlySignal } from '@preact/signals'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Message, Say, Tone } from '../../../recording/messages.ts'
import type { Attempt } from '../work/state.ts'
import type { Standing } from './standing.ts'

/** Tells in the message strip how far the latest typed result has come. It never talks over another message. */
export interface ReceiptWatch {
  follow(attempt: Attempt): void
  /** After a stored receipt may have changed. */
  look(): void
}

interface Deps {
  hub: Pick<MHub, 'queuedText'>
  standing: Standing
  message: ReadonlySignal<Message | undefined>
  say: Say
}

const SUCCESS_MS = 2200

export function createReceiptWatch({ hub, standing, message, say }: Deps): ReceiptWatch {
  let watched: { attempt: Attempt; banner: string } | undefined
  const tell = (attempt: Attempt, tone: Tone, banner: string) => {
    if (banner !== message.peek()?.text) say(tone, banner, tone === 'ok' ? { ms: SUCCESS_MS } : {})
    watched = tone === 'warn' ? { attempt, banner } : undefined
  }

  return {
    follow(attempt) {
      const { record, qid, destination } = attempt
      tell(attempt, 'warn', hub.queuedText(`${record.name}的成绩`, { queued: true, qid, destination }))
    },
    look() {
      if (!watched || !standing.attempts.peek().includes(watched.attempt)) return
      const { attempt, banner } = watched
      const { name } = attempt.record
      const said = message.peek()?.text
      const verdict = standing.verdict(attempt)
      // A refusal is worth a word also after the banner has faded.
      if (verdict === 'failed' && (said ?? banner) === banner) {
        tell(attempt, 'bad', `电脑未能保存${name}的成绩：${standing.reasonOf(attempt.qid)}；手机原件已保留`)
      }
      if (said !== banner) return
      if (verdict === 'committed') tell(attempt, 'ok', `${name}的成绩已由电脑保存`)
      if (verdict === 'received') tell(attempt, 'warn', `电脑已接收${name}的成绩，正在保存`)
    },
  }
}
