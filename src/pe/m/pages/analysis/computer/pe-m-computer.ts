import { browserEnv } from '../../../../../kit/env/browser-env.ts'
import { publish, published } from '../../../../../kit/publish.ts'
import { PE_M_NATIVE_QUEUE } from '../../../../analysis/native-queue/pe-m-native-queue.ts'
import { standardSnapshotKey } from '../../../../entrance/scoring/identity.ts'
import { resolveStandardSnapshot } from '../../../../entrance/scoring/snapshots.ts'
import { PE_M_IDENTITY } from '../identity/pe-m-identity.ts'
import { createComputerReader, type HistoryBridge } from './computer.ts'

/** The page's only road to an approved computer's snapshot, and to the app's own registration queue. */
export const PE_M_COMPUTER = publish(
  'PE_M_COMPUTER',
  createComputerReader({
    bridge: published<HistoryBridge>('peAnalysisHistory'),
    identity: PE_M_IDENTITY,
    queue: PE_M_NATIVE_QUEUE,
    entranceCore: { standardSnapshotKey, resolveStandardSnapshot },
    now: browserEnv().clock.now,
  }),
)
