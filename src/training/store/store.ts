import { athleteActions } from './athletes.ts'
import { backupActions } from './backup.ts'
import type { StoreDeps } from './deps.ts'
import { groupActions } from './groups.ts'
import { parentBindingActions } from './parent-bindings.ts'
import { schoolActions } from './schools.ts'
import { settingActions } from './settings.ts'
import { signInActions } from './sign-in.ts'
import { statisticActions } from './statistics.ts'
import { teamActions } from './teams.ts'

/**
 * What all pages share: a signal for each member of `StoreState`, and the actions. An action tells the teacher
 * of its failure itself and gives false, 0 or null; it drops its result when teacher or school changed meanwhile.
 */
export type TrainingStore = ReturnType<typeof createStore>

export function createStore(deps: StoreDeps) {
  const { core, client, api, recordsApi } = deps
  const data = {
    ...athleteActions(core, api),
    ...groupActions(core, api),
    ...teamActions(core, api, client),
    ...settingActions(core, api),
    ...statisticActions(core, api, recordsApi),
    ...parentBindingActions(core, api),
  }
  const schools = schoolActions(deps, data)
  return {
    ...core.signals,
    ...data,
    ...backupActions(core, client, data),
    ...schools,
    ...signInActions(deps, schools.joinByShare),
    getState: core.getState,
    setState: core.setState,
    invalidateAccountReads: core.invalidateAccountReads,
    setActiveTab: (activeTab: number) => core.setState({ activeTab }),
  }
}
