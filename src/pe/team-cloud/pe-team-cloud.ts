import { browserEnv } from '../../kit/env/browser-env.ts'
import { publish } from '../../kit/publish.ts'
import { createTeamCloud } from './create-team-cloud.ts'

const host = globalThis as {
  PE_TEAM_CLOUD_OPTS?: { sessionStoreKey?: unknown }
  PE_TEAM_CLOUD_ON_EXPIRED?: () => void
}
const storeKey = host.PE_TEAM_CLOUD_OPTS?.sessionStoreKey
const env = browserEnv()

/** The client of the cloud's team-training API: session, requests, endpoints, and teams as the phone has them. */
export const PE_TEAM_CLOUD = publish(
  'PE_TEAM_CLOUD',
  createTeamCloud(
    { ...env, fetch: typeof fetch === 'function' ? env.fetch : undefined },
    {
      sessionStoreKey: typeof storeKey === 'string' && storeKey ? storeKey : undefined,
      onExpired: () => host.PE_TEAM_CLOUD_ON_EXPIRED?.(),
    },
  ),
)
