import { type Signal, signal } from '@preact/signals'
import { fieldsOf, isMap, listOf, textOf } from '../../kit/plain-data.ts'
import type { TrainingEnv } from '../training-env.ts'
import { type AppStorage, createAppStorage } from './app-storage.ts'
import type { HostSnapshot } from './host-snapshot.ts'
import { createOfflineSessionStore, type OfflineTrainingSessionStore } from './offline-session.ts'
import type { AppRole, Current, SchoolEntry, TrainingOwner, TrainingUser } from './people.ts'
import { storedTokens, type TokenStorage, tokensInMemory } from './token-storage.ts'

export const NO_OWNER = '请先登录教师账号并选择学校'

/** The teacher as pages show them. It changes when a link is complete; the store offers the same signals. */
export interface SignedIn {
  token: Signal<string | null>
  user: Signal<TrainingUser | null>
  currentSchoolId: Signal<string | null>
  schools: Signal<readonly SchoolEntry[]>
}

/** Who works here. It leans on no other service, and all of them read it. */
export interface Identity {
  readonly appStorage: AppStorage
  readonly tokenStorage: TokenStorage
  readonly offline: OfflineTrainingSessionStore
  readonly signedIn: SignedIn
  /** Counts the identities that links have stored, also those of the same teacher. */
  readonly links: Signal<number>
  /** The newest teacher's token that the cloud has been seen to accept, and when. */
  verified: { token: string; at: number } | undefined
  /** The newest parent's token that a link code has brought, and whom the phone app named at that moment. */
  byCode: { token: string; beside: Promise<HostSnapshot | undefined> } | undefined
  storedUserId(): string
  /** The stored teacher and school, whether or not a token is held. */
  storedTeacher(): TrainingOwner | undefined
  /** The stored parent and school, whether or not a token is held. */
  storedParent(): TrainingOwner | undefined
  /** The stored teacher and school while their token is held. */
  linkedTeacher(): TrainingOwner | undefined
  /** Whose vault may be used: the linked teacher's, or without a token that of a valid offline session. */
  owner(): TrainingOwner | undefined
  /** Take it before a wait: true afterwards while token, person and school are those of this moment. */
  watch(role?: AppRole): Current
}

export function createIdentity(env: Pick<TrainingEnv, 'local' | 'clock' | 'INTEGRATED_TRAINING'>): Identity {
  const appStorage = createAppStorage(env.local)
  const tokenStorage = env.INTEGRATED_TRAINING ? tokensInMemory(env.local) : storedTokens(appStorage)
  const offline = createOfflineSessionStore(env.clock)

  const teacherToken = () => tokenStorage.getStorageSync('authToken')
  const storedUserId = () => textOf(fieldsOf(appStorage.get('authUser'))['id'])

  const ownerOf = (userId: string, schoolId: string | undefined): TrainingOwner | undefined =>
    userId && schoolId ? { userId, schoolId } : undefined

  const storedTeacher = () => ownerOf(storedUserId(), appStorage.text('currentSchoolId'))

  function factsOf(role: AppRole): string {
    return JSON.stringify(
      role === 'teacher'
        ? [teacherToken(), storedUserId(), appStorage.text('currentSchoolId')]
        : [tokenStorage.getStorageSync('parentToken'), appStorage.text('parentSchoolId')],
    )
  }

  return {
    appStorage,
    tokenStorage,
    offline,
    signedIn: signedInAtStart(appStorage, tokenStorage),
    links: signal(0),
    verified: undefined,
    byCode: undefined,
    storedUserId,
    storedTeacher,
    storedParent: () =>
      ownerOf(textOf(fieldsOf(appStorage.get('parentProfile'))['id']), appStorage.text('parentSchoolId')),
    linkedTeacher: () => (teacherToken() ? storedTeacher() : undefined),
    owner: () => (teacherToken() ? storedTeacher() : offline.getOfflineTrainingSession()),
    watch(role = 'teacher') {
      const facts = factsOf(role)
      return () => factsOf(role) === facts
    },
  }
}

function signedInAtStart(storage: AppStorage, tokens: TokenStorage): SignedIn {
  const signedIn: SignedIn = {
    token: signal(null),
    user: signal(null),
    currentSchoolId: signal(null),
    schools: signal([]),
  }
  try {
    const user = storage.get('authUser')
    signedIn.token.value = tokens.getStorageSync('authToken') ?? null
    signedIn.user.value = isMap(user) ? { ...user, id: textOf(user['id']) } : null
    signedIn.currentSchoolId.value = storage.text('currentSchoolId') ?? null
    signedIn.schools.value = listOf(storage.get('authSchools')) as readonly SchoolEntry[]
  } catch (error) {
    console.warn('The stored identity cannot be read:', error)
  }
  return signedIn
}
