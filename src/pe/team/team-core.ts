import { browserEnv } from '../../kit/env/browser-env.ts'
import { publish } from '../../kit/publish.ts'
import { createTeamCore } from './create-team-core.ts'

const env = browserEnv()

/** Sports teams as the teacher's computer keeps them. Phone pages import the few files that they need. */
export const TeamCore = publish(
  'TeamCore',
  createTeamCore({
    ...env,
    // The computer's host loads it without a page.
    local: typeof window === 'undefined' ? undefined : env.local,
    alert: (text) => globalThis.alert?.(text),
  }),
)
