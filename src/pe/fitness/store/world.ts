import type { Env, KeyStore } from '../../../kit/env/env.ts'
import type { calculateBoundFitness } from '../rules/bound-calculator.ts'
import type { verifyRulePackage } from '../rules/package.ts'

/** What the store is handed. It touches none of it before the first operation. */
export interface StoreWorld extends Pick<Env, 'clock' | 'random' | 'databases' | 'locks'> {
  readonly local: KeyStore
  /** Without these two, results from other devices are only answered from earlier receipts. */
  readonly verifier?: typeof verifyRulePackage | undefined
  readonly calculator?: typeof calculateBoundFitness | undefined
  /** Tells the teacher, and waits until it is read. */
  alert(text: string): void
}

/** The present moment as stored rows write it. */
export function timeStamp({ clock }: Pick<StoreWorld, 'clock'>): string {
  return new Date(clock.now()).toISOString()
}
