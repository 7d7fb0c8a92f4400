/*
 * Wires two preset engines, one for the timer default and one for the rule reference, to the app's
 * storage, request transport and clock. The engines share everything except endpoint, kind,
 * storage prefix and whitelist. Both ask settingsIdentity anew for each operation, so a login or
 * logout takes effect without building them again.
 */
import { fieldsOf } from '../../kit/plain-data.ts'
import { sendRequest } from '../api/transport.ts'
import type { Identity } from '../identity/identity.ts'
import type { TrainingEnv } from '../training-env.ts'
import { createSyncEngine, type PresetSync, type SettingsIdentity } from './sync-engine.ts'
import type { Whitelist } from './sync-state.ts'
import { type RuleTemplateReference, ruleTemplateOf, type TimerPreset, timerPresetOf } from './whitelists.ts'

export interface Presets {
  /**
   * The type hides value, so callers reach the timer's preset through pull; the object itself
   * still carries the method.
   */
  timerPresetSync: Omit<PresetSync<TimerPreset>, 'value'>
  rulePresetSync: PresetSync<RuleTemplateReference>
  /** Whose presets are meant; null for a parent and while nobody is linked. */
  settingsIdentity(): SettingsIdentity | null
}

export function createPresets(
  env: Pick<TrainingEnv, 'fetch' | 'clock' | 'API_BASE'>,
  identity: Identity,
): Presets {
  const { appStorage, tokenStorage } = identity

  // A read that throws counts as nobody being signed in, so the engines skip the cloud instead of
  // failing. The token is included because the engine also compares it when it checks who is
  // signed in.
  function settingsIdentity(): SettingsIdentity | null {
    try {
      const teacher = identity.storedTeacher()
      const token = tokenStorage.getStorageSync('authToken')
      if (!teacher || !token || fieldsOf(appStorage.get('authUser'))['role'] === 'parent') return null
      return { accountId: teacher.userId, schoolId: teacher.schoolId, token }
    } catch {
      return null
    }
  }

  function createPresetSync<Preset>(
    endpointKind: string,
    kind: string,
    storagePrefix: string,
    whitelistPreset: Whitelist<Preset>,
  ): PresetSync<Preset> {
    return createSyncEngine({
      endpoint: `${env.API_BASE}/api/sync/work/${endpointKind}`,
      kind,
      storagePrefix,
      whitelistPreset,
      readIdentity: settingsIdentity,
      readStorage: appStorage.get,
      writeStorage: appStorage.set,
      request: (request) => sendRequest(env, request),
      now: () => env.clock.now(),
    })
  }

  return {
    timerPresetSync: createPresetSync(
      'timer-default',
      'timer-preset',
      'timer-preset-sync-v2:',
      timerPresetOf,
    ),
    rulePresetSync: createPresetSync(
      'rule-default',
      'rule-template-reference',
      'rule-preset-sync-v1:',
      ruleTemplateOf,
    ),
    settingsIdentity,
  }
}
