import { readScores } from '../config/scores-reader.ts'
import type { HubServices } from '../hub-services.ts'
import type { MHub } from '../mhub-api.ts'
import { refreshFinalConfigReceipt } from './final-config-receipt.ts'

/** What pages ask the computer for now and then, fetched as one. */
export const createQuestions = (hub: HubServices): Pick<MHub, 'getScores' | 'refreshFinalConfigReceipt'> => ({
  getScores: (query) => readScores(hub, query),
  refreshFinalConfigReceipt: (qid, batch, binding) => refreshFinalConfigReceipt(hub, qid, batch, binding),
})
