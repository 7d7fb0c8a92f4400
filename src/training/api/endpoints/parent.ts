/*
 * Makes the calls of a parent, whose token is passed to each method that needs it and is not kept
 * here. A parent asks for a child by name or by code; `children` then gives the bound children
 * and, apart from them, the requests still waiting. Reading a report, sending leave and unbinding
 * all name the child by athlete id.
 */
import type { HalfDay } from '../../../kit/time/cloud-days.ts'
import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { apiPath } from '../paths.ts'
import type { ChildGrowthReport } from './child-report.ts'
import type { LeaveRequest } from './leave-requests.ts'

/** A child that the parent has asked for by name, until a coach decides. */
export interface PendingBinding {
  id: string
  name: string
  className?: string | null
}

export interface BoundChild extends PendingBinding {
  today?: { status: string; checkInTime?: number | null } | null
  weekStats?: { attended: number; scheduled: number } | null
  coachComment?: string | null
}

/**
 * `valid` has to be tested first: only then does the compiler allow `schoolId` on the one branch
 * and `reason` on the other.
 */
type ResolvedCode = { valid: true; schoolId: string; schoolName?: string } | { valid: false; reason?: string }

/** The options of every call that a parent makes. */
export const asParent = (token: string) => ({ headers: { 'X-Parent-Token': token } })

export function createParentApi(client: TrainingApiClient) {
  return {
    subscribeConfig: () => client.get<ApiEnvelope<{ templateIds?: string[] }>>('/parent/subscribe-config'),
    /** With `status` `approved` the child is bound at once; else the request waits for a coach. */
    bind: (token: string, name: string, className = '') =>
      client.post<ApiEnvelope & { status?: string }>(
        '/parent/bind',
        { name, className: className || undefined },
        asParent(token),
      ),
    unbind: (token: string, athleteId: string) =>
      client.post('/parent/unbind', { athleteId }, asParent(token)),
    // `pending` lies beside `data` in the envelope, so a caller that passes on `data` alone loses
    // the waiting requests.
    children: (token: string) =>
      client.get<ApiEnvelope<BoundChild[]> & { pending?: PendingBinding[] }>(
        '/parent/children',
        asParent(token),
      ),
    // Each top-level part of the report may be absent here, even those that `ChildGrowthReport`
    // itself requires.
    child: (token: string, athleteId: string) =>
      client.get<ApiEnvelope<Partial<ChildGrowthReport>>>(
        apiPath`/parent/child/${athleteId}`,
        asParent(token),
      ),
    // The day goes out as text, while a `LeaveRequest` read back through `myLeaves` holds it as a
    // number. An empty reason is handed on as `undefined`.
    submitLeave: (token: string, athleteId: string, date: string, session: HalfDay | 'full', reason = '') =>
      client.post(
        '/parent/leaves',
        { athleteId, date, session, reason: reason || undefined },
        asParent(token),
      ),
    myLeaves: (token: string) => client.get<ApiEnvelope<LeaveRequest[]>>('/parent/leaves', asParent(token)),
    // Takes no token, so a code can be looked up before the parent has one.
    resolveCode: (code: string) => client.post<ApiEnvelope<ResolvedCode>>('/parent/resolve-code', { code }),
    bindByCode: (token: string, code: string) =>
      client.post('/parent/bind-by-code', { code }, asParent(token)),
  }
}
