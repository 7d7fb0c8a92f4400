import { browserEnv } from '../../../kit/env/browser-env.ts'
import { publish } from '../../../kit/publish.ts'
import type { IdentityLease } from '../lease.ts'
import { project } from './project.ts'

/** Reads what was registered in the app itself. */
export const PE_M_NATIVE_QUEUE = publish(
  'PE_M_NATIVE_QUEUE',
  Object.freeze({
    project: (input: unknown, lease: IdentityLease) => project(input, lease, browserEnv().clock),
  }),
)
