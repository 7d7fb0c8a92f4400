import { browserEnv } from '../../../kit/env/browser-env.ts'
import { calculateBoundFitness } from '../rules/bound-calculator.ts'
import { verifyRulePackage } from '../rules/package.ts'
import type { StoreWorld } from './world.ts'

/** The page's own world, reached for only when it is used: the core also loads where there is no page. */
export const pageWorld: StoreWorld = {
  get local() {
    return browserEnv().local
  },
  get databases() {
    return browserEnv().databases
  },
  get locks() {
    return browserEnv().locks
  },
  get clock() {
    return browserEnv().clock
  },
  get random() {
    return browserEnv().random
  },
  verifier: verifyRulePackage,
  calculator: calculateBoundFitness,
  alert: (text) => window.alert(text),
}
