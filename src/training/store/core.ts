import { batch, type Signal, signal, untracked } from '@preact/signals'
import { failureText } from '../../kit/text/failure-text.ts'
import { setEventUniverse } from '../catalogue/sub-events.ts'
import type { Identity } from '../identity/identity.ts'
import type { Current } from '../identity/people.ts'
import type { TrainingEnv } from '../training-env.ts'
import { RESET_VALUES, type Signals, type StoreState } from './state.ts'

/** Gives what the promise gives, or ends the action silently when its identity is gone by then. */
export type Wait = <Reply>(call: Promise<Reply>) => Promise<Reply>

export interface ActionPlan<Result> {
  /** What the action gives when it fails, or when its identity is gone. */
  failed: Result
  /** The toast for a failure without words of its own. Without it failures are silent. */
  toast?: string
  /** By default `watchSchool()`. */
  current?: Current
}

/** The store's signals, and the rules that keep a result from landing under another teacher, school or team. */
export interface StoreCore {
  readonly env: TrainingEnv
  readonly identity: Identity
  readonly signals: Signals<StoreState>
  /** The values of this moment; reading them subscribes to nothing. */
  getState(): StoreState
  setState(change: Partial<StoreState>): void
  /** True while the token of this moment is in force. */
  watchAccount(): Current
  /** True while the token and the school of this moment are in force; false from the start without them. */
  watchSchool(): Current
  /** As `watchSchool`, and only until a team is chosen anew. */
  watchTeam(): Current
  beginTeamChoice(): void
  /** Makes everything that is cached or under way worthless. */
  invalidateAccountReads(): void
  act<Result>(plan: ActionPlan<Result>, work: (wait: Wait) => Promise<Result>): Promise<Result>
}

export function createStoreCore(env: TrainingEnv, identity: Identity): StoreCore {
  const currentTeamId = identity.appStorage.text('currentTeamId') ?? null
  const signals = { ...signalsOf({ ...RESET_VALUES, currentTeamId, activeTab: 0 }), ...identity.signedIn }
  const byName: Readonly<Record<string, Signal<unknown>>> = signals
  let accountEpoch = 0
  let teamChoices = 0

  function watchAccount(): Current {
    const epoch = accountEpoch
    const token = signals.token.peek()
    return () => accountEpoch === epoch && signals.token.peek() === token
  }

  function watchSchool(): Current {
    const sameAccount = watchAccount()
    const schoolId = signals.currentSchoolId.peek()
    return () =>
      schoolId !== null &&
      sameAccount() &&
      signals.currentSchoolId.peek() === schoolId &&
      signals.token.peek() !== null &&
      identity.tokenStorage.getStorageSync('authToken') === signals.token.peek()
  }

  return {
    env,
    identity,
    signals,
    watchAccount,
    watchSchool,
    getState: () =>
      Object.fromEntries(
        Object.entries(byName).map(([name, part]) => [name, part.peek()]),
      ) as unknown as StoreState,
    setState(change) {
      batch(() => {
        for (const [name, part] of Object.entries(byName)) {
          if (name in change) part.value = change[name as keyof StoreState]
        }
      })
    },
    watchTeam() {
      const sameSchool = watchSchool()
      const choices = teamChoices
      const teamId = signals.currentTeamId.peek()
      return () => sameSchool() && teamChoices === choices && signals.currentTeamId.peek() === teamId
    },
    beginTeamChoice: () => void teamChoices++,
    invalidateAccountReads() {
      accountEpoch++
      setEventUniverse([])
    },
    async act({ failed, toast, current = watchSchool() }, work) {
      const wait: Wait = async (call) => {
        const reply = await call
        if (!current()) throw new Error('The identity has changed')
        return reply
      }
      try {
        // An action that is started from an effect must not make that effect follow what it reads.
        return current() ? await untracked(() => work(wait)) : failed
      } catch (error) {
        if (toast && current()) env.overlays.toast(failureText(error, toast))
        return failed
      }
    },
  }
}

function signalsOf<State extends object>(state: State): Signals<State> {
  return Object.fromEntries(
    Object.entries(state).map(([name, value]) => [name, signal(value)]),
  ) as Signals<State>
}
