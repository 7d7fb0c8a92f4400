import type { ApiEnvelope } from '../api/envelope.ts'

/** The reply, if it says `success`. Otherwise a failure in the cloud's words, or else in the caller's. */
export function succeeded<Reply extends ApiEnvelope>(reply: Reply, failure: string): Reply {
  if (!reply.success) throw new Error(reply.message || failure)
  return reply
}
