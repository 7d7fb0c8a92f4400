import type { Env } from '../../../../kit/env/env.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { MHub, TransferSource } from '../mhub-api.ts'
import type { QueueItem } from '../records.ts'
import { earlierItems, recoveryEntries, requireOffered } from './earlier-records.ts'
import { identitySummary } from './identity-summary.ts'
import { type RecoveryDeps, stageRecovery } from './original-recovery.ts'
import { stageParts } from './stage-transfer.ts'
import { isMarkedFor, readMarker } from './transfer-marks.ts'
import { currentTarget } from './transfer-target.ts'

/** Term-end results are taken by their first computer alone. */
const CROSS_COMPUTER_TYPES: readonly string[] = ['rollcall', 'classscore', 'fitness', 'entrance']

type Deps = RecoveryDeps & Pick<HubServices, 'digests'>

type Members = Pick<
  MHub,
  | 'crossComputerEntries'
  | 'crossComputerSentCount'
  | 'crossComputerSent'
  | 'stageCrossComputerTransfer'
  | 'pointsRecoveryEntries'
  | 'rollcallRecoveryEntries'
  | 'scoreRecoveryEntries'
  | 'scoreRecoveryIdentitySummary'
  | 'stagePointsRecovery'
  | 'stageRollcallRecovery'
  | 'stageScoreRecovery'
>

/**
 * Records that were made for an earlier computer go to the one that is paired now, or back to their own after
 * it has lost its pairing. A record is offered on one of the two roads at a time.
 */
export function createEarlierPairing(env: Pick<Env, 'local'>, hub: Deps): Members {
  const crossMarked = ({ qid }: Pick<QueueItem, 'qid'>) =>
    hub.transfers.crossComputerMarked({ qid }, hub.scope.required(), hub.connection.destination())

  const crossComputerEntries = (): TransferSource[] => {
    const scope = hub.scope.required()
    const current = hub.connection.destination()
    if (current === 'local') return []
    const sentForRecovery = ({ qid }: QueueItem) => {
      const marker = readMarker(env, qid)
      return marker !== undefined && marker.crossComputer !== true && isMarkedFor(marker, scope, current)
    }
    return earlierItems(hub)
      .filter((item) => CROSS_COMPUTER_TYPES.includes(item.type) && !sentForRecovery(item))
      .map(({ qid, type, data, at }) => ({ qid, type, data, at }))
  }

  const scoreRecoveryEntries = () =>
    ['fitness', 'final', 'entrance'].flatMap((type) => recoveryEntries(hub, type))

  return {
    crossComputerEntries,
    crossComputerSentCount: () => crossComputerEntries().filter(crossMarked).length,
    crossComputerSent(qid) {
      try {
        return hub.connection.destination() !== 'local' && crossMarked({ qid })
      } catch {
        return false
      }
    },

    async stageCrossComputerTransfer(parts, sources, confirmed) {
      if (confirmed !== true) throw new HubError('请先确认这些记录属于当前账号和学校；原件仍保留')
      const target = currentTarget(hub)
      if (!target.computer || target.destination === 'local') throw new HubError('请先连接要接收的教学电脑')
      if (sources.length === 0) throw new HubError('没有可转送的旧电脑记录，原件仍保留')
      const changed = '旧电脑记录已变化，请重新查看后再转送；原件仍保留'
      requireOffered(sources, crossComputerEntries(), changed)
      return stageParts(env, hub, { parts, sources, target: { ...target, crossComputer: true } })
    },

    pointsRecoveryEntries: () => recoveryEntries(hub, 'points'),
    rollcallRecoveryEntries: () => recoveryEntries(hub, 'rollcall'),
    scoreRecoveryEntries,
    scoreRecoveryIdentitySummary: () => identitySummary(hub, scoreRecoveryEntries),
    stagePointsRecovery: (parts, sources, confirmed) =>
      stageRecovery(env, hub, 'points', { parts, sources, confirmed }),
    stageRollcallRecovery: (parts, sources, confirmed) =>
      stageRecovery(env, hub, 'rollcall', { parts, sources, confirmed }),
    async stageScoreRecovery(parts, sources, confirmed) {
      const [type, second] = new Set(sources.map((source) => source.type))
      if (!type || second || !['fitness', 'final', 'entrance'].includes(type)) {
        throw new HubError('一次只送同一类成绩原件，原件仍保留')
      }
      return stageRecovery(env, hub, type, { parts, sources, confirmed })
    },
  }
}
