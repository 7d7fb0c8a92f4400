/*
 * Builds the parts that deal with a computer and merges their methods into one object. The device
 * proofs are made once and shared by the hello probe and the computer trust. If two parts had a
 * method of the same name, the later spread would win.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { createLiveConfig } from '../config/live-config.ts'
import type { ComputerTrust, HelloProbe, HubServices, LiveConfig, Requests } from '../hub-services.ts'
import { createComputerTrust } from './computer-trust.ts'
import { createDeviceProofs } from './device-proofs.ts'
import { createHelloProbe } from './hello-probe.ts'
import { createRequests } from './requests.ts'

/** All that takes a computer at the other end, fetched as one. */
export function createComputerLink(
  env: Env,
  hub: HubServices,
): Requests & HelloProbe & ComputerTrust & LiveConfig {
  const proofs = createDeviceProofs(env)
  return {
    ...createRequests(env, hub),
    ...createHelloProbe(env, hub, proofs),
    ...createComputerTrust(env, hub, proofs),
    ...createLiveConfig(env, hub),
  }
}
