/*
 * Wires one client into the endpoint factories of this folder and hands the results out as a
 * single object. The removal reader is made first, because the athletes' endpoints take it as an
 * argument and its `classifyMissingAthletes` is handed out as well. The type of the whole is
 * inferred from the factory, so a new area appears in it without a second declaration.
 */
import type { ClientDeps, TrainingApiClient } from '../client.ts'
import type { OperationIdStore } from '../operation-ids.ts'
import { createAppLinkApi } from './app-link.ts'
import { createAthletesApi } from './athletes.ts'
import { createAttendanceApi } from './attendance.ts'
import { createAuthApi } from './auth.ts'
import { createClassesApi } from './classes.ts'
import { createGroupsApi } from './groups.ts'
import { createLeaveRequestsApi } from './leave-requests.ts'
import { createMatchesApi } from './matches.ts'
import { createParentApi } from './parent.ts'
import { createParentBindingsApi } from './parent-bindings.ts'
import { createPhoneLinkApi } from './phone-link.ts'
import { createPlansApi } from './plans.ts'
import { createRemovedAthletes } from './removed-athletes.ts'
import { createSchoolsApi } from './schools.ts'
import { createSettingsApi } from './settings.ts'
import { createShotsApi } from './shots.ts'
import { createSportsApi } from './sports.ts'
import { createTacticsApi } from './tactics.ts'
import { createTeamsApi } from './teams.ts'

/** The cloud's endpoints, one object an area. `recordsApi` writes through the outbox and lies in `records/`. */
export type TrainingApiIndex = ReturnType<typeof createEndpoints>

/**
 * `deps` comes without `onUnauthorized`, so the type keeps the code here from calling it.
 */
export function createEndpoints(
  client: TrainingApiClient,
  operationIds: OperationIdStore,
  deps: Omit<ClientDeps, 'onUnauthorized'>,
) {
  // One reader goes to the athletes' endpoints and also supplies `classifyMissingAthletes`, so
  // both work on the same stored watermark.
  const removed = createRemovedAthletes(client, operationIds, deps.identity.appStorage)
  // `classifyMissingAthletes` can be passed on as a bare function because it closes over what it
  // needs and does not use `this`.
  return {
    appLinkApi: createAppLinkApi(deps.env),
    athletesApi: createAthletesApi(client, operationIds, removed),
    attendanceApi: createAttendanceApi(client),
    authApi: createAuthApi(client, deps),
    classesApi: createClassesApi(client),
    groupsApi: createGroupsApi(client),
    leaveRequestsApi: createLeaveRequestsApi(client),
    matchesApi: createMatchesApi(client),
    parentApi: createParentApi(client),
    parentBindingsApi: createParentBindingsApi(client),
    phoneLinkApi: createPhoneLinkApi(client),
    plansApi: createPlansApi(client),
    schoolsApi: createSchoolsApi(client),
    settingsApi: createSettingsApi(client),
    shotsApi: createShotsApi(client),
    sportsApi: createSportsApi(client),
    tacticsApi: createTacticsApi(client),
    teamsApi: createTeamsApi(client),
    classifyMissingAthletes: removed.classifyMissingAthletes,
  }
}
