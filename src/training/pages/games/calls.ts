import { failureText } from '../../../kit/text/failure-text.ts'
import type { ApiEnvelope } from '../../api/envelope.ts'
import type { Current } from '../../identity/people.ts'
import { succeeded } from '../../page-kit/replies.ts'
import type { Overlays } from '../../runtime/overlays/overlays.ts'

/** Calls to the cloud whose failure is a toast: in the cloud's words, or else in those of `failure`. */
export interface Calls {
  /** For a load slot: the reply's data, or a failure that the coach has been told of. */
  read<Data>(call: Promise<ApiEnvelope<Data>>, failure: string): Promise<Data | undefined>
  /** The reply; nothing after a failure, and when the page has moved on. */
  send<Data>(call: Promise<ApiEnvelope<Data>>, failure: string): Promise<ApiEnvelope<Data> | undefined>
}

export function toldCalls(overlays: Pick<Overlays, 'toast'>, current: Current): Calls {
  async function told<Data>(call: Promise<ApiEnvelope<Data>>, failure: string): Promise<ApiEnvelope<Data>> {
    try {
      return succeeded(await call, failure)
    } catch (error) {
      if (current()) overlays.toast(failureText(error, failure))
      throw error
    }
  }

  return {
    read: async (call, failure) => (await told(call, failure)).data,
    send: (call, failure) =>
      told(call, failure).then(
        (reply) => (current() ? reply : undefined),
        () => undefined,
      ),
  }
}
