/*
 * Assembles the object through which a page reaches the hub, and the few functions that the page's
 * modules use beside it. The services are made first, then the guard, viewport and network helpers
 * are attached to them, and last the members are laid over the services. Some members are a
 * service's own methods, passed on as they are and so called without that service as `this`.
 * Others are small functions that add the environment, the service table or a fallback value.
 */
import type { Env } from '../../../kit/env/env.ts'
import { escapeText } from '../../../kit/text/escape-text.ts'
import { localDate } from '../../../kit/time/local-date.ts'
import { ownerIds } from './account/owner-scope.ts'
import { guardReturns } from './account/return-guard.ts'
import { guardScreen, noGuardScreen } from './account/return-guard-screen.ts'
import type { WatchTeacherContext } from './account/teacher-context.ts'
import { createTeacherContext } from './account/teacher-context.ts'
import { createChrome } from './chrome/create-chrome.ts'
import { fixViewport, followNetwork, hidePairingCode } from './chrome/page-start.ts'
import { createStatePill } from './chrome/state-pill.ts'
import { displayName } from './config/display-name.ts'
import { readLocalRoster, saveLocalRoster } from './config/local-roster.ts'
import { readScores } from './config/scores-reader.ts'
import { createServices } from './create-services.ts'
import { HubError } from './hub-error.ts'
import { parseComputerAddress } from './link/pair-address.ts'
import { stablePair, storagePair } from './link/stable-pair.ts'
import type { MHub } from './mhub-api.ts'
import { discardClassscore, discardEntrance, discardFitness } from './outbox/discard.ts'
import { committedStudents } from './outbox/receipts/committed-students.ts'
import { queueScore } from './outbox/scores/queue-score.ts'
import { cancelClassscore, retryClassscore } from './outbox/scores/refused-classscore.ts'
import { voidClassscore, voidFinal, voidFitness } from './outbox/scores/voids.ts'
import { lockedStorage, type WithOutboxStorage } from './outbox/storage/locked-storage.ts'
import { refreshFinalConfigReceipt } from './summary/final-config-receipt.ts'
import { findFinalConfigSubmission } from './summary/final-config-request.ts'
import { queueSummary } from './summary/queue-summary.ts'
import { createReceiptRecordSummary } from './summary/receipt-record-summary.ts'
import { todoCompletionStatus } from './summary/todo-completion.ts'
import { createSyncLoop } from './sync/sync-loop.ts'
import { createEarlierPairing } from './transfer/earlier-pairing.ts'
import { createLegacyClaim } from './transfer/legacy/claim.ts'
import { createTransferLists } from './transfer/lists.ts'
import { createTransferReceipts } from './transfer/receipts.ts'
import { createStaging } from './transfer/stage-transfer.ts'

/**
 * An explicit undefined counts the same as leaving the page out.
 */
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
  /** Those among them that still say something of a record, for a page that asks how far its own have come. */
  loadLiveReceipts(): Promise<void>
  withOutboxStorage: WithOutboxStorage
} {
  // The pill needs both the document, known here, and the service table, which is still being
  // filled; hence a callback that createServices calls with the table.
  const services = createServices(env, (made) => createStatePill(page, made))
  // The table is full by now, so its services can be taken out once; the members below keep these
  // same ones for as long as the hub lives.
  const { epochs, scope, account, pairs, witnesses, connection, config, discovery } = services
  const { locks, outbox, receipts, refresh, submission, flush, changes, log, pairing } = services
  // Made once and used twice: its members are spread into the hub, and createEarlierPairing works
  // with the same object.
  const transferLists = createTransferLists(env, services)
  const syncLoop = createSyncLoop(env, services)
  guardReturns(env, services, account, page ? guardScreen(page) : noGuardScreen)
  fixViewport(page)
  hidePairingCode(env, services)
  followNetwork(env, services)

  // In this literal a spread wins over what stands above it, so a name that two of the spreads
  // share would come from the lower one.
  const hub: MHub = {
    // A function and not a copied number: the generation moves on, and a copy would stay at its
    // value from when the hub was built.
    accountGeneration: () => epochs.accountGeneration,
    accountReturnPending: account.returnPending,
    setAccountScope: account.setAccountScope,
    verifyNativeAccount: account.verifyNativeAccount,
    token: pairs.token,
    navigationToken: pairs.navigationToken,
    // Throws where no owner can be read from the scope, so a caller that gets an answer can use it
    // without a check for null.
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
    // Without a paired computer this is '', so callers can treat the address as a string in either
    // case.
    computerAddress: () => pairs.computer()?.origin ?? '',
    pairOperationSnapshot: epochs.snapshot,
    pairOperationCurrent: epochs.holds,
    // The async wrapper turns a throw from storagePair into a rejected promise, so callers need
    // only one way of catching failures.
    storagePairBinding: async () => storagePair(services),
    stablePairBinding: () => stablePair(services),
    // The order matters: without a verified account the answer is false before the witnesses are
    // asked at all. The result of requireReady is not used, so it can stop the answer only by
    // throwing. No computer and a computer without a storageBinding both give false.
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
    // Goes through the same submission service as `submit`, so both ways of handing in a record
    // share its state.
    queueScore: (type, data, meta) => queueScore(submission, type, data, meta),
    submissionBinding: submission.binding,
    // The work is called without arguments, so whatever the lock may hand to its callback stays
    // out of the page's reach.
    withSubmissionDraftLock: (work) => locks.write(() => work(), true),
    queueCount: outbox.waitingCount,
    flushQueue: flush.flushQueue,
    receipt: receipts.get,
    refreshReceipts: refresh.refresh,
    receiptSummary: receipts.all,

    retryFailedClassscore: (qid) => retryClassscore(services, qid),
    cancelFailedClassscore: (qid, data, options) => cancelClassscore(services, qid, data, options),
    discardUnsentClassscore: (qid) => discardClassscore(services, qid),
    // Being async, this reports a throw from discardFitness as a rejection, not at the call
    // itself; the entrance member below does likewise.
    discardUnsentFitness: async (qid, studentUid) => discardFitness(services, qid, studentUid),
    discardRefusedEntrance: async (qid) => discardEntrance(services, qid),
    voidClassscore: (qid, change) => voidClassscore(services, qid, change),
    voidFitnessRecord: (marks, context) => voidFitness(services, marks, context),
    voidFinalStudent: (marks, context) => voidFinal(services, marks, context),
    cancelledClassscore: changes.cancelledClassscore,
    // Asks for the committed students at each call, so the answer is not fixed when the hub is
    // built. A batch without an entry gives an empty list, which callers can loop over without a
    // check.
    submittedFitnessStudents: (batchId) => committedStudents(env, services).get(batchId) ?? [],

    queueSummary: () => queueSummary(services),
    receiptRecordSummary: createReceiptRecordSummary(services),
    todoCompletionStatus: (id, version) => todoCompletionStatus(services, id, version),
    findFinalConfigSubmission: (batch) => findFinalConfigSubmission(services, batch),
    refreshFinalConfigReceipt: (qid, batch, binding) =>
      refreshFinalConfigReceipt(services, qid, batch, binding),
    // The whole table is passed, but readScores declares the eight services it uses, so its type
    // shows what it depends on.
    getScores: (query) => readScores(services, query),

    ...transferLists,
    ...createStaging(env, services),
    ...createEarlierPairing(env, services, transferLists),
    ...createTransferReceipts(env, services),
    ...createLegacyClaim(env, services),

    syncTick: syncLoop.tick,
    ...createChrome(env, page, services),
    log: log.add,
    weekLog: log.week,
  }
  // Only `hub` is published for the page as MHUB; the rest goes to modules that import it from the
  // entry. Mind the two loaders: loadReceipts is the store's `loadAll`, while loadLiveReceipts is
  // its plain `load`.
  return {
    hub,
    watchTeacherContext: createTeacherContext(services),
    loadReceipts: receipts.loadAll,
    loadLiveReceipts: receipts.load,
    withOutboxStorage: lockedStorage(env, services),
  }
}
