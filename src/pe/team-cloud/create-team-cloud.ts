/*
 * Builds the client object through which a page signs in, reads from the cloud and writes to it.
 * One session store is made first and shared by the requests, the sign-ins and the loads, so a
 * session set by one is seen by the others. Reads and writes go through the same requests, and the
 * loads reuse those reads.
 */
import { cloudDay, dayBoundsOf, halfDayAt, normalizeAttendanceSession } from '../../kit/time/cloud-days.ts'
import { createAppSignIn } from './app-sign-in.ts'
import { cloudEventOf, cloudEventUsable, EVENT_MAP } from './events.ts'
import { createLoads } from './loads.ts'
import { createPasswordSignIn } from './password-sign-in.ts'
import { createReads } from './reads.ts'
import { renameProfile } from './rename.ts'
import { createRequests } from './requests.ts'
import { createSessions } from './sessions.ts'
import { adaptConfig, matchTeamKey } from './team-config.ts'
import type { CloudWorld } from './world.ts'
import { createWrites } from './writes.ts'

export interface CloudHost {
  /** For a host whose session must not meet that of the phone pages. */
  sessionStoreKey?: string | undefined
  /** The cloud has refused the session, which is removed by now. */
  onExpired?: () => void
}

/**
 * Taken from the returned object, so a member added or removed below changes this type as well.
 */
export type TeamCloud = ReturnType<typeof createTeamCloud>

export function createTeamCloud(world: CloudWorld, host: CloudHost = {}) {
  const sessions = createSessions(world, host.sessionStoreKey)
  // The callback is looked up when a session expires, so a host may set or replace it after the
  // client is made.
  const requests = createRequests(world, sessions, () => host.onExpired?.())
  const reads = createReads(requests)
  return {
    version: '1.5.0',

    getSession: sessions.get,
    setSession: sessions.set,
    clearSession: sessions.clear,
    hasCloudSession: () => sessions.get() !== null,
    nativeAccountBridge: () => world.bridge('peAccount') ?? null,
    ...createAppSignIn(world, sessions),
    ...createPasswordSignIn(world, sessions),
    // The session is taken at the moment of the call, not when the client is made.
    renameProfile: (name: unknown) => renameProfile(world, sessions.get(), name),

    _apiFetch: requests.apiFetch,
    _makeOpId: requests.makeOpId,
    ...reads,
    ...createWrites(requests),
    ...createLoads({ world, sessions, requests, reads }),

    EVENT_MAP,
    cloudEventOf,
    cloudEventUsable,
    matchTeamKey,
    adaptConfig,

    todayStr: () => cloudDay(world.clock.now()),
    dayBoundsOf,
    // A finite number is used as the time, 0 included; a missing one or NaN falls back to the
    // clock.
    currentAttendanceSession: (now?: number) =>
      halfDayAt(Number.isFinite(now) ? Number(now) : world.clock.now()),
    normalizeAttendanceSession,
  }
}
