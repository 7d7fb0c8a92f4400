/*
 * Puts members in place whose modules are fetched when first called, so each of them returns a
 * promise. They fall into three groups, for score actions, transfers and questions, and a group
 * shares one loader and one created object. Only the score actions are also fetched ahead of use.
 */
import type { Env } from '../../../kit/env/env.ts'
import type { HubServices } from './hub-services.ts'
import { AFTER_OPENING_MS, later } from './later.ts'
import type { MHub } from './mhub-api.ts'
import type { ScoreActions } from './outbox/score-actions.ts'
import type { TransferLists } from './transfer/transfer-lists.ts'

/** Taking scores back must work on a playground out of reach of whoever serves the page. */
export function lateScoreActions(env: Pick<Env, 'clock'>, hub: HubServices): ScoreActions {
  // Called from two places. The timer's call only brings the module in, and the actions it creates
  // are dropped; `later` creates and keeps its own.
  const load = () => import('./outbox/score-actions.ts').then((module) => module.createScoreActions(hub))
  // Nobody waits for this promise, so the catch keeps a failed fetch from becoming an unhandled
  // rejection.
  env.clock.after(AFTER_OPENING_MS, () => void load().catch(() => undefined))
  return later(
    load,
    'retryFailedClassscore',
    'cancelFailedClassscore',
    'discardUnsentClassscore',
    'discardUnsentFitness',
    'voidClassscore',
    'voidFitnessRecord',
    'voidFinalStudent',
  )
}

/**
 * A name added here must also be given to one of the `later` calls below, or the return type no
 * longer fits.
 */
type LateTransfers = Pick<
  MHub,
  | 'stageLocalTransferParts'
  | 'stageFinalBatchParts'
  | 'stageCrossComputerTransfer'
  | 'scoreRecoveryIdentitySummary'
  | 'stagePointsRecovery'
  | 'stageRollcallRecovery'
  | 'stageScoreRecovery'
  | 'refreshLocalTransferReceipts'
  | 'legacyPreview'
  | 'claimLegacy'
  | 'refreshFinalConfigReceipt'
  | 'getScores'
>

/** What only works while the computer answers, or on the connection page alone. */
export function lateTransfers(env: Env, hub: HubServices, lists: TransferLists): LateTransfers {
  // Two loaders, so that asking for scores does not fetch the transfer code.
  return {
    ...later(
      async () => (await import('./transfer/transfers.ts')).createTransfers(env, hub, lists),
      'stageLocalTransferParts',
      'stageFinalBatchParts',
      'stageCrossComputerTransfer',
      'scoreRecoveryIdentitySummary',
      'stagePointsRecovery',
      'stageRollcallRecovery',
      'stageScoreRecovery',
      'refreshLocalTransferReceipts',
      'legacyPreview',
      'claimLegacy',
    ),
    ...later(
      async () => (await import('./summary/questions.ts')).createQuestions(hub),
      'refreshFinalConfigReceipt',
      'getScores',
    ),
  }
}
