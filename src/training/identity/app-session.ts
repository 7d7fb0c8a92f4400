import { batch } from '@preact/signals'
import { listOf, textOf } from '../../kit/plain-data.ts'
import { pause } from '../../kit/time/pause.ts'
import type { TrainingApiIndex } from '../api/endpoints/index.ts'
import type { StoreCore } from '../store/core.ts'
import { NOBODY, RESET_VALUES } from '../store/state.ts'
import type { TrainingEnv } from '../training-env.ts'
import type { TrainingVault } from '../vault/vault.ts'
import type { Identity } from './identity.ts'
import type { AppRole, Current, TeacherExchange } from './people.ts'

/** Writes a linked identity into storage and store, and takes all of it away again. */
export interface AppSessionStore {
  /** `schoolsWarning`: the teacher is linked, but their schools could not be read. */
  persistTeacherExchange(exchange: TeacherExchange, current?: Current): Promise<{ schoolsWarning: boolean }>
  persistParentExchange(exchange: TeacherExchange): void
  /** Fails, and clears nothing, while the vault holds unsaved records. */
  clearAppSession(): void
  /** The cloud has ended the teacher's session. */
  dropTeacher(): void
}

interface SessionDeps {
  env: TrainingEnv
  identity: Identity
  vault: TrainingVault
  api: Pick<TrainingApiIndex, 'schoolsApi'>
  store: StoreCore
}

/** The phone pages read it as a plain text. */
export const ACTIVE_ROLE_KEY = 'pe-app-active-role'
export const PARENT_KEYS = ['parentSchoolId', 'parentProfile']
const CHANGED = '账号已改变'

/** So long may the vault keep pages from learning who is linked. A large one opens beside their reads. */
const LONGEST_OPENING_MS = 300

export const TEACHER_KEYS = [
  'authUser',
  'authSchools',
  'currentSchoolId',
  'currentTeamId',
  'coachProfile',
  'pendingInvite',
]

export function createAppSession({ env, identity, vault, api, store }: SessionDeps): AppSessionStore {
  const { appStorage, tokenStorage } = identity

  function clearAppSession(): void {
    if (env.INTEGRATED_TRAINING) vault.lockTrainingStorage()
    batch(() => {
      identity.offline.clearOfflineTrainingSession()
      store.invalidateAccountReads()
      tokenStorage.removeStorageSync('authToken')
      tokenStorage.removeStorageSync('parentToken')
      appStorage.remove(...TEACHER_KEYS, ...PARENT_KEYS, 'appLinkedRole')
      store.setState({ ...NOBODY, ...RESET_VALUES })
      if (env.INTEGRATED_TRAINING) env.local.remove(ACTIVE_ROLE_KEY)
    })
  }

  function storeRole(role: AppRole): void {
    appStorage.set('appLinkedRole', role)
    if (env.INTEGRATED_TRAINING) env.local.set(ACTIVE_ROLE_KEY, role)
  }

  return {
    clearAppSession,
    async persistTeacherExchange({ user: told, sessionToken: token, schoolId }, current = () => true) {
      if (!told) throw new Error('教师身份未核实')
      if (!current()) throw new Error(CHANGED)
      const user = {
        ...told,
        id: textOf(told.id),
        avatarUrl: told.avatarUrl ?? null,
        openid: '',
        phone: null,
      }
      const known = identity.storedTeacher()
      if (known?.userId !== user.id || known.schoolId !== schoolId) clearAppSession()
      tokenStorage.removeStorageSync('parentToken')
      appStorage.remove(...PARENT_KEYS)
      tokenStorage.setStorageSync('authToken', token)
      appStorage.set('currentSchoolId', schoolId)
      appStorage.set('authUser', user)
      // The vault opens meanwhile.
      identity.links.value++

      const confirm = () => {
        if (!current() || tokenStorage.getStorageSync('authToken') !== token) throw new Error(CHANGED)
      }
      const reply = await api.schoolsApi.mine().catch(() => undefined)
      confirm()
      if (reply?.success) identity.verified = { token, at: env.clock.now() }
      const schools = listOf(reply?.data)
      appStorage.set('authSchools', schools)
      storeRole('teacher')
      // Pages that learn of the teacher and of the open vault at once are drawn once.
      await Promise.race([vault.settled(), pause(env.clock, LONGEST_OPENING_MS)])
      confirm()
      // They are this school's: for another one the session was cleared above.
      const { schedule, scoreThresholds, sportAthleteCounts } = store.getState()
      batch(() => {
        store.invalidateAccountReads()
        store.setState({ ...RESET_VALUES, schedule, scoreThresholds, sportAthleteCounts })
        store.setState({ token, user, currentSchoolId: schoolId, schools })
      })
      return { schoolsWarning: !reply?.success }
    },
    persistParentExchange({ role, parent, schoolId, sessionToken }) {
      if (role !== 'parent' || !parent || !schoolId || !sessionToken) throw new Error('家长身份无效')
      clearAppSession()
      tokenStorage.setStorageSync('parentToken', sessionToken)
      appStorage.set('parentSchoolId', schoolId)
      appStorage.set('parentProfile', parent)
      storeRole('parent')
      identity.links.value++
    },
    dropTeacher() {
      tokenStorage.removeStorageSync('authToken')
      appStorage.remove('currentSchoolId')
      store.setState(NOBODY)
    },
  }
}
