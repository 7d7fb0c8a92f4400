import type { Env } from '../../../kit/env/env.ts'
import { escapeText } from '../../../kit/escape-text.ts'
import { guardReturns } from './account/return-guard.ts'
import { guardScreen, noGuardScreen } from './account/return-guard-screen.ts'
import { createTeacherContext } from './account/teacher-context.ts'
import { createChrome } from './chrome/create-chrome.ts'
import { createStatePill } from './chrome/state-pill.ts'
import { createServices } from './create-services.ts'
import { HubError } from './hub-error.ts'
import type { WatchTeacherContext } from './hub-services.ts'
import { lateLists } from './late-lists.ts'
import { lateScoreActions, lateTransfers } from './late-members.ts'
import { parseComputerAddress } from './link/pair-address.ts'
import { stablePair, storagePair } from './link/stable-pair.ts'
import { readLocalRoster, saveLocalRoster } from './local-roster.ts'
import type { MHub } from './mhub-api.ts'
import { committedStudents } from './outbox/committed-students.ts'
import { queueScore } from './outbox/queue-score.ts'
import { ownerIds } from './owner-scope.ts'
import { fixViewport, followNetwork, hidePairingCode } from './page-start.ts'
import { displayName, localDate } from './plain-texts.ts'
import { createSyncLoop } from './sync/sync-loop.ts'

export interface HubOptions {
  /** The page's document; without one nothing is drawn. */
  page?: Document | undefined
}

/** The hub of one page, and what its modules share beside it. */
export function createHub(
  env: Env,
  { page }: HubOptions = {},
): {
  hub: MHub
  /** The one watch over the teacher. */
  watchTeacherContext: WatchTeacherContext
  /** Reads the receipts of a school year in short steps, for a page that is about to list them. */
  loadReceipts(): Promise<void>
  /** Has the lists of records answer from now on, for a page that can't wait for them. */
  bringLists: ReturnType<typeof lateLists>['bringLists']
} {
  const services = createServices(env, (made) => createStatePill(page, made))
  const { epochs, scope, account, pairs, witnesses, connection, config, discovery } = services
  const { locks, outbox, receipts, refresh, submission, flush, changes, log, pairing } = services
  const syncLoop = createSyncLoop(env, services)
  guardReturns(env, services, account, page ? guardScreen(page) : noGuardScreen)
  fixViewport(page)
  hidePairingCode(env, services)
  followNetwork(env, services)

  const { lists, bringLists } = lateLists(env, services)

  const hub: MHub = {
    accountGeneration: () => epochs.accountGeneration,
    accountReturnPending: account.returnPending,
    setAccountScope: account.setAccountScope,
    verifyNativeAccount: account.verifyNativeAccount,
    token: pairs.token,
    navigationToken: pairs.navigationToken,
    verifiedOwner() {
      const owner = ownerIds(scope.required())
      if (!owner) throw new HubError('请在澜跃 APP 中确认教师账号与学校')
      return owner
    },
    ownedKey: scope.ownedKey,
    formScope: scope.formScope,
    localDate: (value) => localDate(env.clock, value),
    displayName,
    escape: escapeText,
    localRoster: () => readLocalRoster(env, services),
    saveLocalRoster: (rows) => saveLocalRoster(env, services, rows),

    parseComputerAddress,
    computerAddress: () => pairs.computer()?.origin ?? '',
    pairOperationSnapshot: epochs.snapshot,
    pairOperationCurrent: epochs.holds,
    storagePairBinding: async () => storagePair(services),
    stablePairBinding: () => stablePair(services),
    hasStorageAlias() {
      if (!epochs.verified) return false
      witnesses.requireReady()
      return pairs.computer()?.storageBinding !== undefined
    },
    connectComputer: pairing.connect,
    resumeSavedComputer: pairing.resume,
    rediscoverComputer: discovery.rediscover,
    discoveryState: discovery.state,
    configureDiscovery: discovery.configure,

    isLoopback: config.isLoopback,
    getConfig: config.getConfig,
    getConfigFast: config.getConfigFast,
    cachedConfig: config.cached,
    homeInitialConfig: config.homeInitial,
    connection: connection.now,
    draftScope: connection.destination,
    queuedText: connection.queuedText,

    submit: submission.submit,
    queueScore: (type, data, meta) => queueScore(submission, type, data, meta),
    submissionBinding: submission.binding,
    withSubmissionDraftLock: (work) => locks.write(() => work(), true),
    queueCount: outbox.waitingCount,
    flushQueue: flush.flushQueue,
    receipt: receipts.get,
    refreshReceipts: refresh.refresh,
    receiptSummary: receipts.all,

    ...lateScoreActions(env, services),
    cancelledClassscore: changes.cancelledClassscore,
    submittedFitnessStudents: (batchId) => committedStudents(env, services).get(batchId) ?? [],

    ...lists,
    ...lateTransfers(env, services, lists),

    syncTick: syncLoop.tick,
    ...createChrome(env, page, services),
    log: log.add,
    weekLog: log.week,
  }
  return {
    hub,
    watchTeacherContext: createTeacherContext(services),
    loadReceipts: receipts.loadAll,
    bringLists,
  }
}
