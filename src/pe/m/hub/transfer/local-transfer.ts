import { publish } from '../../../../kit/publish.ts'
import { createDigests } from '../link/proof/text-digest.ts'
import { createLocalTransfer } from './envelope.ts'

/** Needs no page around it: the teacher's computer loads it too. */
export const PE_M_LOCAL_TRANSFER = publish(
  'PE_M_LOCAL_TRANSFER',
  createLocalTransfer(createDigests({ subtle: globalThis.crypto?.subtle })),
)
