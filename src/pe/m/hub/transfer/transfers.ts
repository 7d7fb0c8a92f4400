import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import { createEarlierPairing } from './earlier-pairing.ts'
import { createLegacyClaim } from './legacy-claim.ts'
import { createStaging } from './stage-transfer.ts'
import type { TransferLists } from './transfer-lists.ts'
import { createTransferReceipts } from './transfer-receipts.ts'

/** Every road of earlier records and of those that a teacher looks through first, fetched as one. */
export const createTransfers = (env: Env, hub: HubServices, lists: TransferLists) => ({
  ...createStaging(env, hub),
  ...createEarlierPairing(env, hub, lists),
  ...createTransferReceipts(env, hub),
  ...createLegacyClaim(env, hub),
})
