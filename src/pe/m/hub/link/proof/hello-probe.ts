/*
 * Sends a fresh nonce to an address and decides from the reply whether the computer with the given
 * identity is there. The reply must pass in turn its form, the echoed names, the hint, the
 * signature and, when a pair token is given, a code keyed with that token. Network errors,
 * timeouts and unreadable replies also give false, so the caller cannot tell an absent computer
 * from a different one.
 */
import type { Env } from '../../../../../kit/env/env.ts'
import type { HubServices } from '../../hub-services.ts'
import type { ComputerIdentity } from '../../records.ts'
import type { HelloProbe } from '../services.ts'
import { identityKey } from './computer-identity.ts'
import type { DeviceProofs } from './device-proofs.ts'
import { proofMessage } from './device-proofs.ts'

const HEX_64 = /^[0-9a-f]{64}$/

type Deps = Pick<HubServices, 'digests'>

/** The first question to an address: it carries no token, and only the computer with the saved key can answer it. */
export function createHelloProbe(
  env: Pick<Env, 'app' | 'fetch' | 'clock'>,
  hub: Deps,
  proofs: DeviceProofs,
): HelloProbe {
  return {
    async probe(origin, identity, timeoutMs, pairToken) {
      try {
        const nonce = proofs.nonce()
        // pair=1 merely asks for the pair proof; the token stays here and serves as the HMAC key
        // below.
        const query = `proof=1&n=${nonce}${pairToken === undefined ? '' : '&pair=1'}`
        const reply = readReply(await ask(env, `${origin}/__pe/hub/hello?${query}`, timeoutMs))
        if (!reply || !namesIdentity(reply, identity, nonce)) return false
        const { deviceId, publicKeySpki } = identity
        const hint = proofMessage('lanyue/hub-hello/v1', deviceId, publicKeySpki, nonce)
        // The hint is a digest of values that are not secret. It shows that the other side knows
        // the public key; holding the private one is shown by the signature.
        if ((await hub.digests.text(hint)) !== reply.hint) return false
        const proven = proofMessage('lanyue/hub-hello-proof/v1', deviceId, nonce)
        await proofs.verifySignature(identity, reply.proof.signature, proven)
        if (pairToken === undefined) return true
        const pairing = proofMessage('lanyue/hub-pair-proof/v1', identityKey(identity), nonce)
        return (
          HEX_64.test(String(reply.pairProof)) && (await proofs.hmac(pairToken, pairing)) === reply.pairProof
        )
      } catch {
        return false
      }
    },
  }
}

interface HelloReply {
  ok: true
  hint: string
  proof: { nonce: unknown; deviceId: unknown; algorithm: unknown; signature: string }
  pairProof?: unknown
}

async function ask(
  env: Pick<Env, 'app' | 'fetch' | 'clock'>,
  url: string,
  timeoutMs: number,
): Promise<unknown> {
  const http = env.app()?.plugins.PeHttp
  if (http) {
    // Connecting and reading have separate limits: with timeoutMs 1000, up to 1000 ms and then
    // 2000 ms. The fetch below has one limit for both.
    const { status, data } = await http.request({
      url,
      method: 'GET',
      headers: {},
      responseType: 'json',
      connectTimeout: timeoutMs,
      readTimeout: 2 * timeoutMs,
      disableRedirects: true,
    })
    return status === 200 ? data : undefined
  }
  const abort = new AbortController()
  const late = env.clock.after(timeoutMs, () => abort.abort())
  try {
    const reply = await env.fetch(url, {
      credentials: 'omit',
      cache: 'no-store',
      redirect: 'error',
      signal: abort.signal,
    })
    // The await keeps the timer running while the body is read; without it, finally would cancel
    // the timer first.
    return reply.status === 200 ? await reply.text() : undefined
  } finally {
    late()
  }
}

function readReply(body: unknown): HelloReply | undefined {
  // Text that is not JSON throws here, and probe turns that into false.
  const reply = (typeof body === 'string' ? JSON.parse(body) : body) as Partial<HelloReply> | undefined
  const complete =
    reply?.ok === true && HEX_64.test(String(reply.hint)) && typeof reply.proof?.signature === 'string'
  return complete ? (reply as HelloReply) : undefined
}

function namesIdentity({ proof }: HelloReply, identity: ComputerIdentity, nonce: string): boolean {
  return (
    proof.nonce === nonce && proof.deviceId === identity.deviceId && proof.algorithm === identity.algorithm
  )
}
