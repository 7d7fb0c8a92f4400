import type { Env } from '../../../kit/env/env.ts'
import type { HubServices } from './hub-services.ts'
import { AFTER_OPENING_MS, later } from './later.ts'
import type { MHub, ScoresQuery } from './mhub-api.ts'
import type { ScoreActions } from './outbox/score-actions.ts'
import type { TransferLists } from './transfer/transfer-lists.ts'

/** Taking scores back must work on a playground out of reach of whoever serves the page. */
export function lateScoreActions(env: Pick<Env, 'clock'>, hub: HubServices): ScoreActions {
  const load = () => import('./outbox/score-actions.ts').then((module) => module.createScoreActions(hub))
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
  return {
    ...later(
      async () => (await import('./transfer/stage-transfer.ts')).createStaging(env, hub),
      'stageLocalTransferParts',
      'stageFinalBatchParts',
    ),
    ...later(
      async () => (await import('./transfer/earlier-pairing.ts')).createEarlierPairing(env, hub, lists),
      'stageCrossComputerTransfer',
      'scoreRecoveryIdentitySummary',
      'stagePointsRecovery',
      'stageRollcallRecovery',
      'stageScoreRecovery',
    ),
    ...later(
      async () => (await import('./transfer/transfer-receipts.ts')).createTransferReceipts(env, hub),
      'refreshLocalTransferReceipts',
    ),
    ...later(
      async () => (await import('./transfer/legacy-claim.ts')).createLegacyClaim(env, hub),
      'legacyPreview',
      'claimLegacy',
    ),
    ...later(async () => {
      const { refreshFinalConfigReceipt: refresh } = await import('./summary/final-config-receipt.ts')
      type Asked = Parameters<MHub['refreshFinalConfigReceipt']>
      return { refreshFinalConfigReceipt: (...asked: Asked) => refresh(hub, ...asked) }
    }, 'refreshFinalConfigReceipt'),
    ...later(async () => {
      const { readScores } = await import('./config/scores-reader.ts')
      return { getScores: (query: ScoresQuery) => readScores(hub, query) }
    }, 'getScores'),
  }
}
