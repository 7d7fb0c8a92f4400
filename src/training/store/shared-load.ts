import type { Current } from '../identity/people.ts'
import type { StoreCore } from './core.ts'

/** A read that callers share while it runs, and spare for a while after it succeeded. */
export interface SharedLoad {
  run(force?: boolean): Promise<void>
  /** What was read, or is being read, is out of date. */
  forget(): void
}

/** `load` says whether it succeeded, and changes nothing once `current` is false. */
export function createSharedLoad(
  { env, watchSchool }: StoreCore,
  freshMs: number,
  load: (current: Current) => Promise<boolean>,
): SharedLoad {
  let newest: { sameSchool: Current; running?: Promise<void> | undefined; readAt?: number } | undefined

  return {
    async run(force = false) {
      if (newest?.sameSchool()) {
        if (newest.running) return newest.running
        if (!force && newest.readAt !== undefined && env.clock.now() - newest.readAt < freshMs) return
      }
      const own: typeof newest = { sameSchool: watchSchool() }
      newest = own
      own.running = load(() => newest === own && own.sameSchool()).then((succeeded) => {
        own.running = undefined
        if (succeeded) own.readAt = env.clock.now()
      })
      return own.running
    },
    forget() {
      newest = undefined
    },
  }
}
