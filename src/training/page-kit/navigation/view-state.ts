import { type Fields, fieldsOf, parseJson } from '../../../kit/plain-data.ts'
import type { Training } from '../../create-training.ts'
import { vaultKey } from '../../vault/keys.ts'

/** Where the coach was when they last left the application. */
export interface TrainingView {
  route?: string | undefined
  scroll?: number | undefined
  teamId?: string | undefined
}

/** Its other members are the affair of today's page. */
export interface ActiveTrainingSession {
  id: string
  teamId: string | null
}

/** Kept in the vault for each coach and school. While that is closed nothing is read, and nothing written. */
export interface ViewState {
  /** A vault key of the linked coach; none without one, so none in an offline session. */
  trainingScopedKey(family: 'draft' | 'view', name: string): string | undefined
  readTrainingView(): TrainingView
  writeTrainingView(route: string, scroll: number): void
  rememberTrainingTeam(teamId: string): void
  /** Fails while the vault is closed. */
  forgetTrainingTeam(): void
  /** That of the current team. */
  readActiveTrainingSession(): (ActiveTrainingSession & Fields) | undefined
  /** False when it was not stored, as for another team than the current one. */
  setActiveTrainingSession<Session extends ActiveTrainingSession>(session: Session): boolean
}

const VIEW = 'navigation'

export function createViewState({ vault, store }: Pick<Training, 'vault' | 'store'>): ViewState {
  const sessionName = () => `active-session:${JSON.stringify(store.currentTeamId.peek())}`

  function trainingScopedKey(family: 'draft' | 'view', name: string): string | undefined {
    const userId = store.user.peek()?.id
    const schoolId = store.currentSchoolId.peek()
    return userId && schoolId ? vaultKey(`pe-training-${family}`, { userId, schoolId }, name) : undefined
  }

  const usableKey = (name: string) =>
    vault.trainingStorageReady() ? trainingScopedKey('view', name) : undefined

  function read(name: string): Fields {
    const key = usableKey(name)
    try {
      return key ? fieldsOf(parseJson(vault.trainingStorage.getItem(key))) : {}
    } catch {
      return {}
    }
  }

  function write(name: string, value: object): boolean {
    const key = usableKey(name)
    if (key) vault.trainingStorage.setItem(key, JSON.stringify(value))
    return key !== undefined
  }

  function readTrainingView(): TrainingView {
    const { route, scroll, teamId } = read(VIEW)
    return {
      route: typeof route === 'string' ? route : undefined,
      scroll: typeof scroll === 'number' ? scroll : undefined,
      teamId: typeof teamId === 'string' ? teamId : undefined,
    }
  }

  return {
    trainingScopedKey,
    readTrainingView,
    writeTrainingView(route, scroll) {
      const teamId =
        store.teamStatus.peek() === 'ready' ? store.currentTeamId.peek() : readTrainingView().teamId
      write(VIEW, { route, scroll, teamId: teamId || undefined })
    },
    rememberTrainingTeam(teamId) {
      const view = readTrainingView()
      if (teamId && view.teamId !== teamId) write(VIEW, { ...view, teamId })
    },
    forgetTrainingTeam() {
      if (!usableKey(VIEW)) throw new Error('训练记录尚未就绪')
      const { teamId, ...rest } = readTrainingView()
      if (teamId) write(VIEW, rest)
    },
    readActiveTrainingSession() {
      const stored = read(sessionName())
      const { id } = stored
      const teamId = store.currentTeamId.peek()
      return typeof id === 'string' && id && stored['teamId'] === teamId
        ? { ...stored, id, teamId }
        : undefined
    },
    setActiveTrainingSession(session) {
      try {
        return session.teamId === store.currentTeamId.peek() && write(sessionName(), session)
      } catch {
        return false
      }
    },
  }
}
