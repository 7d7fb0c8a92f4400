/*
 * Builds the training services of one page load and wires them to one another. The order of the
 * calls follows their needs: `env` leads to the identity, these two to the vault and the client,
 * and from there to the outbox, the session, the host bridge and the store. Services that need an
 * identity, a vault or a client are handed the same one, so they act on shared state. Two circles,
 * client with host and store with host, are broken by a late callback and by a separate store
 * core.
 */
import { createClient, type TrainingApiClient } from './api/client.ts'
import { createEndpoints, type TrainingApiIndex } from './api/endpoints/index.ts'
import { createOperationIds, type OperationIdStore } from './api/operation-ids.ts'
import { type AppLinkGuard, createAppLinkGuard } from './identity/app-link-guard.ts'
import { type AppSessionStore, createAppSession } from './identity/app-session.ts'
import { createDesktopLink, type DesktopTrainingLink } from './identity/desktop-link.ts'
import { createHostAccountBridge, type HostAccountBridge } from './identity/host-account-bridge.ts'
import { createIdentity, type Identity } from './identity/identity.ts'
import { createPresets, type Presets } from './presets/presets.ts'
import { createOutbox, type RecordIntentOutbox } from './records/outbox.ts'
import { createRecordsApi, type RecordsApi } from './records/records-api.ts'
import { type ScoreAttempts, trackScoreAttempts } from './records/score-attempts.ts'
import { createStopwatchRounds, type StopwatchRoundStore } from './records/stopwatch-rounds.ts'
import { createStoreCore } from './store/core.ts'
import { createStore, type TrainingStore } from './store/store.ts'
import type { TrainingEnv } from './training-env.ts'
import { createStorageGate, type StorageGate } from './vault/gate.ts'
import { createVault, type TrainingVault } from './vault/vault.ts'

/** The services without a screen. A page's `session.ts` names what it needs: `Pick<Training, 'store' | 'teamsApi'>`. */
export interface Training extends TrainingApiIndex {
  env: TrainingEnv
  /** `appStorage`, `tokenStorage`, the `offline` session, and whose work this is. */
  identity: Identity
  client: TrainingApiClient
  operationIds: OperationIdStore
  recordsApi: RecordsApi
  /** Goes on with the client record ids of a saved snapshot; fails when that cannot be trusted. */
  createScoreAttempts(saved?: unknown): ScoreAttempts
  store: TrainingStore
  vault: TrainingVault
  /** Keeps the vault open for whoever is linked; `TrainingStorageGate` draws it. */
  gate: StorageGate
  /**
   * The same outbox that `recordsApi` and `host` were given.
   */
  outbox: RecordIntentOutbox
  stopwatches: StopwatchRoundStore
  presets: Presets
  session: AppSessionStore
  host: HostAccountBridge
  desktop: DesktopTrainingLink
  appLink: AppLinkGuard
}

/** The services of one page load. Nothing is linked or sent until somebody asks. */
export function createTraining(env: TrainingEnv): Training {
  const identity = createIdentity(env)
  const desktop = createDesktopLink(env)
  const appLink = createAppLinkGuard(env)
  const operationIds = createOperationIds(env, identity)
  const vault = createVault(env, identity)

  const client: TrainingApiClient = createClient({
    env,
    identity,
    desktop,
    // `host` needs `api`, which needs this client, so it can only be made further down. The arrow
    // looks `host` up when it is called; naming `host.handle401For` directly would throw here,
    // because the constant has no value yet. No step above `host` may therefore set off this
    // callback.
    onUnauthorized: (role, current) => host.handle401For(role, current),
  })
  const api = createEndpoints(client, operationIds, { env, identity, desktop })
  const outbox = createOutbox({ env, identity, vault, client })
  const recordsApi = createRecordsApi(client, outbox, env.clock)

  // The full store takes `host`, and `host` takes the session, so the session cannot wait for that
  // store. It gets the core instead, and `createStore` is given the same core at the end.
  const core = createStoreCore(env, identity)
  const session = createAppSession({ env, identity, vault, api, store: core })
  const host = createHostAccountBridge({
    env,
    identity,
    vault,
    outbox,
    session,
    desktop,
    appLink,
    api,
  })

  // The endpoints are spread first, so a service named below wins over an endpoint group of the
  // same name.
  return {
    ...api,
    env,
    identity,
    client,
    operationIds,
    recordsApi,
    // Handed over as a bare function, so `newClientRecordId` must work without `this`.
    createScoreAttempts: (saved) => trackScoreAttempts(operationIds.newClientRecordId, saved),
    store: createStore({ core, client, api, recordsApi, host, desktop, appLink }),
    vault,
    gate: createStorageGate({ env, identity, vault, host }),
    outbox,
    stopwatches: createStopwatchRounds(env, vault),
    presets: createPresets(env, identity),
    session,
    host,
    desktop,
    appLink,
  }
}
