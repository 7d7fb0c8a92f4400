/*
 * Keeps the page's counters and marks, and lets a long step find out whether its teacher or
 * pairing changed meanwhile. The step takes a snapshot before it waits and holds it against a
 * fresh one afterwards. The account gate writes the counters and the verified mark directly, so
 * its changes make older snapshots fail here.
 */
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { PairOperation } from '../records.ts'
import type { Epochs } from './services.ts'

const PAIR_CHANGED = '电脑连接或账号已切换，配对状态已变化，旧操作已停止，原件仍保留'

type Deps = Pick<HubServices, 'surroundings' | 'scope' | 'pairs' | 'account'>

/** The page's counters start at 0 with every load. */
export function createEpochs(hub: Deps): Epochs {
  let verified = false
  const pairNow = () => (hub.surroundings.insideApp() ? hub.pairs.rawText() : hub.pairs.token())
  const epochs: Epochs = {
    get verified() {
      return verified || !hub.surroundings.insideApp()
    },
    set verified(value) {
      verified = value
    },
    accountGeneration: 0,
    pairGeneration: 0,
    storageGeneration: 0,
    connecting: false,
    snapshot: () => ({
      scope: hub.scope.required(),
      accountGeneration: epochs.accountGeneration,
      pairGeneration: epochs.pairGeneration,
      storageGeneration: epochs.storageGeneration,
      pair: pairNow(),
      connecting: epochs.connecting,
    }),
    holds(operation) {
      try {
        // Taking the fresh snapshot throws while no owner is verified, which counts as not
        // holding. A snapshot taken during pairing never holds.
        return operation !== undefined && !operation.connecting && sameOperation(operation, epochs.snapshot())
      } catch {
        return false
      }
    },
    require(operation) {
      if (!epochs.holds(operation)) throw new HubError(PAIR_CHANGED, { pairChanged: true })
    },
    async confirm(operation) {
      // Masking clears the verified mark and raises the account generation, so judging before the
      // return check ends would refuse the same teacher too.
      await hub.account.settled()
      epochs.require(operation)
    },
  }
  return epochs
}

function sameOperation(one: PairOperation, other: PairOperation): boolean {
  return (Object.keys(one) as (keyof PairOperation)[]).every((member) => one[member] === other[member])
}
