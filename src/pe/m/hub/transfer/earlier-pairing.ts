/*
 * Checks staging requests for records of an earlier pairing and passes them to the shared staging
 * code. The onward road verifies the confirmation, the target and the offered list here before it
 * calls `stageParts`; the ways back hand the confirmation on to `stageRecovery` as it came.
 * Refusals in the async methods reach the caller as rejected promises.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { MHub } from '../mhub-api.ts'
import { requireOffered } from './earlier-records.ts'
import { identitySummary } from './identity-summary.ts'
import type { TransferLists } from './lists.ts'
import { type RecoveryDeps, stageRecovery } from './original-recovery.ts'
import { stageParts } from './stage-transfer.ts'
import { currentTarget } from './target.ts'

type Deps = RecoveryDeps & Pick<HubServices, 'digests'>

type Members = Pick<
  MHub,
  | 'stageCrossComputerTransfer'
  | 'scoreRecoveryIdentitySummary'
  | 'stagePointsRecovery'
  | 'stageRollcallRecovery'
  | 'stageScoreRecovery'
>

/**
 * Records that were made for an earlier computer go to the one that is paired now, or back to their own after
 * it has lost its pairing. A record is offered on one of the two roads at a time.
 */
export function createEarlierPairing(env: Pick<Env, 'local'>, hub: Deps, lists: TransferLists): Members {
  return {
    async stageCrossComputerTransfer(parts, sources, confirmed) {
      // Takes nothing but `true` itself; a truthy value such as 1 is refused.
      if (confirmed !== true) throw new HubError('请先确认这些记录属于当前账号和学校；原件仍保留')
      const target = currentTarget(hub)
      if (!target.computer || target.destination === 'local') throw new HubError('请先连接要接收的教学电脑')
      if (sources.length === 0) throw new HubError('没有可转送的旧电脑记录，原件仍保留')
      const changed = '旧电脑记录已变化，请重新查看后再转送；原件仍保留'
      // The sources are held against the list as it is now, which may differ from the one they
      // were chosen from.
      requireOffered(sources, lists.crossComputerEntries(), changed)
      return stageParts(env, hub, { parts, sources, target: { ...target, crossComputer: true } })
    },

    scoreRecoveryIdentitySummary: () => identitySummary(hub, lists.scoreRecoveryEntries),
    stagePointsRecovery: (parts, sources, confirmed) =>
      stageRecovery(env, hub, 'points', { parts, sources, confirmed }),
    stageRollcallRecovery: (parts, sources, confirmed) =>
      stageRecovery(env, hub, 'rollcall', { parts, sources, confirmed }),
    async stageScoreRecovery(parts, sources, confirmed) {
      // The set leaves one entry per type: two `fitness` records leave `second` undefined and
      // pass, `fitness` together with `final` is refused, and an empty list fails for want of a
      // `type`.
      const [type, second] = new Set(sources.map((source) => source.type))
      if (!type || second || !['fitness', 'final', 'entrance'].includes(type)) {
        throw new HubError('一次只送同一类成绩原件，原件仍保留')
      }
      return stageRecovery(env, hub, type, { parts, sources, confirmed })
    },
  }
}
