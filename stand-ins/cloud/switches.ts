import { Refusal } from '../common/refusal.ts'
import type { Answer } from '../common/server.ts'
import { createTrouble } from '../common/trouble.ts'
import { failureAnswer, noSuchRoute } from './ground/api.ts'

/** What can be made to go wrong. A `path` lies below `/api`; without one, the next request is meant. */
export interface Switches {
  /** Requests stay unanswered, and are not carried out, until the silence ends. */
  goSilent(silent: boolean): void
  delayReplies(ms: number): void
  /** It is carried out, but its reply gets lost. */
  dropNextReply(path?: string): void
  /** It is not carried out, and gets this status. */
  failNext(status: number, path?: string): void
  /** A cloud from before the paths that end in `-v2`. */
  actOlder(older: boolean): void
}

export interface Switchboard {
  switches: Switches
  state(): object
  /** The answer to a request, as the switches stand. */
  pass(path: string, answer: () => Answer): Promise<Answer | 'hang up'>
}

const ANY_PATH = '*'

export function createSwitchboard(): Switchboard {
  const trouble = createTrouble()
  let failure: { status: number; path: string } | undefined
  let older = false

  function refusalOf(path: string): Refusal | undefined {
    if (older && path.endsWith('-v2')) return noSuchRoute()
    if (!failure || (failure.path !== ANY_PATH && failure.path !== path)) return undefined
    const { status } = failure
    failure = undefined
    return new Refusal(status, `HTTP_${status}`, `云端这次没有处理（${status}）`)
  }

  return {
    switches: {
      goSilent: trouble.silence,
      delayReplies: trouble.delay,
      dropNextReply: (path = ANY_PATH) => trouble.dropNext(path),
      failNext(status, path = ANY_PATH) {
        failure = { status, path }
      },
      actOlder(wanted) {
        older = wanted
      },
    },
    state: () => ({ ...trouble.state, failNext: failure?.status ?? null, older }),
    async pass(path, answer) {
      if ((await trouble.before()) === 'hang up') return 'hang up'
      const refusal = refusalOf(path)
      const reply = refusal ? failureAnswer(refusal) : answer()
      const name = trouble.state.dropNext === ANY_PATH ? ANY_PATH : path
      return (await trouble.after(name)) === 'hang up' ? 'hang up' : reply
    },
  }
}
