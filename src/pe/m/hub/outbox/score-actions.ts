/*
 * Binds the hub to the actions on handed-over scores, so that a page calls them with just a record
 * number, marks or a change. It holds no state and decides nothing; the work and the refusals lie
 * in the functions it forwards to.
 */
import type { HubServices } from '../hub-services.ts'
import type { MHub } from '../mhub-api.ts'
import { discardClassscore, discardFitness } from './discard.ts'
import { cancelClassscore, retryClassscore } from './refused-classscore.ts'
import { voidClassscore, voidFinal, voidFitness } from './score-voids.ts'

export type ScoreActions = Pick<
  MHub,
  | 'retryFailedClassscore'
  | 'cancelFailedClassscore'
  | 'discardUnsentClassscore'
  | 'discardUnsentFitness'
  | 'voidClassscore'
  | 'voidFitnessRecord'
  | 'voidFinalStudent'
>

/** What a teacher can do about a score that has been handed over. */
export function createScoreActions(hub: HubServices): ScoreActions {
  return {
    retryFailedClassscore: (qid) => retryClassscore(hub, qid),
    cancelFailedClassscore: (qid, data, options) => cancelClassscore(hub, qid, data, options),
    discardUnsentClassscore: (qid) => discardClassscore(hub, qid),
    // Being async, this gives a promise whatever discardFitness returns, and an error thrown there
    // arrives as a rejection.
    discardUnsentFitness: async (qid, studentUid) => discardFitness(hub, qid, studentUid),
    voidClassscore: (qid, change) => voidClassscore(hub, qid, change),
    voidFitnessRecord: (marks, context) => voidFitness(hub, marks, context),
    voidFinalStudent: (marks, context) => voidFinal(hub, marks, context),
  }
}
