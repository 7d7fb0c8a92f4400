import type { Signal } from '@preact/signals'
import type { Fields } from '../../kit/plain-data.ts'
import type { AthleteStatus } from '../api/endpoints/athletes.ts'
import type { ParentBinding } from '../api/endpoints/parent-bindings.ts'
import type { SportsUniverse } from '../api/endpoints/sports.ts'
import type { TrainingTeam } from '../api/endpoints/teams.ts'
import { DEFAULT_SCHEDULE, type TrainingSchedule } from '../catalogue/attendance-schedule.ts'
import type { ScoreThresholds } from '../catalogue/scores.ts'
import type { SchoolEntry, TrainingUser } from '../identity/people.ts'

export interface Athlete {
  id: string
  name: string
  className: string
  /** The main event, such as `sprint`. */
  event: string
  initialScore: number
  pb: number | null | undefined
  /** The best score of each item. */
  eventPbs: Record<string, number>
  status: AthleteStatus
  pet: { type: string | undefined; level: number | undefined; exp: number | undefined }
  combo: number | undefined
  facePhotoUrl: string | null
}

export interface Group {
  id: string
  date: string | number
  athleteIds: string[]
  event: string
}

export type LoadStatus = 'idle' | 'loading' | 'ready' | 'error'

export interface TeacherState {
  token: string | null
  user: TrainingUser | null
  currentSchoolId: string | null
  schools: readonly SchoolEntry[]
}

/** What belongs to one school, and goes when the school or the teacher changes. */
export interface SchoolState {
  athletes: readonly Athlete[]
  /** The athletes are being read. */
  loading: boolean
  groups: readonly Group[]
  groupComposite: Fields
  parentBindings: readonly ParentBinding[]
  schedule: TrainingSchedule
  scoreThresholds: ScoreThresholds
  eventUniverse: SportsUniverse | null
  teams: readonly TrainingTeam[]
  teamsStatus: LoadStatus
  sportAthleteCounts: Readonly<Record<string, number>>
  currentTeamId: string | null
  /** The entry of the list, until the detail with its members is read. */
  currentTeam: TrainingTeam | null
  /** The members of the current team, without the former ones. */
  teamMemberIds: readonly string[]
  teamStatus: LoadStatus
  teamError: string
}

export interface StoreState extends TeacherState, SchoolState {
  /** The tab page last shown. */
  activeTab: number
}

export type Signals<State> = { readonly [Name in keyof State]: Signal<State[Name]> }

export const NOBODY: TeacherState = { token: null, user: null, currentSchoolId: null, schools: [] }

export const NO_GROUPS = { groups: [], groupComposite: {} } satisfies Partial<SchoolState>

export const NO_TEAM = {
  currentTeamId: null,
  currentTeam: null,
  teamMemberIds: [],
  teamStatus: 'idle',
  teamError: '',
} satisfies Partial<SchoolState>

export const RESET_VALUES: SchoolState = {
  ...NO_GROUPS,
  ...NO_TEAM,
  athletes: [],
  loading: false,
  parentBindings: [],
  schedule: DEFAULT_SCHEDULE,
  scoreThresholds: {},
  eventUniverse: null,
  teams: [],
  teamsStatus: 'idle',
  sportAthleteCounts: {},
}
