/*
 * Founds and joins schools and manages their members. Creating a school and both ways of joining
 * one answer with the same `SchoolReply`, so a caller can handle the school it gets back alike.
 * The invite and member calls take the school's id as an argument, so they are not tied to one
 * chosen school.
 */
import type { SchoolEntry, SchoolRole } from '../../identity/people.ts'
import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { apiPath } from '../paths.ts'

export interface SchoolMember {
  id: string
  name: string
  role: SchoolRole
}

export type SchoolReply = ApiEnvelope<{ school: { id: string; name?: string } }>

export function createSchoolsApi(client: TrainingApiClient) {
  return {
    create: (name: string) => client.post<SchoolReply>('/schools', { name }),
    mine: () => client.get<ApiEnvelope<SchoolEntry[]>>('/schools/mine'),
    join: (code: string) => client.post<SchoolReply>('/schools/join', { code }),
    /** A success with a `message` means that the teacher was a member already. */
    joinByShare: (code: string, schoolId?: string) =>
      client.post<SchoolReply>('/schools/join-share', { code, schoolId }),
    invite: (schoolId: string) =>
      client.post<ApiEnvelope<{ code: string }>>(apiPath`/schools/${schoolId}/invite`),
    members: (schoolId: string) =>
      client.get<ApiEnvelope<SchoolMember[]>>(apiPath`/schools/${schoolId}/members`),
    removeMember: (schoolId: string, userId: string) =>
      client.delete(apiPath`/schools/${schoolId}/members/${userId}`),
    // Uses the same path as `removeMember`; only the HTTP method tells a change of role from a
    // removal.
    changeRole: (schoolId: string, userId: string, role: SchoolRole) =>
      client.post(apiPath`/schools/${schoolId}/members/${userId}`, { role }),
  }
}
