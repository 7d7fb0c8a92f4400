import type { ComputerIdentity } from '../../../src/pe/m/hub/records.ts'
import { json, listen, type Place, type Server } from '../../common/server.ts'
import { hubPath } from '../hub-api.ts'
import { impostorOf } from './device.ts'
import { helloReply } from './proofs.ts'

export interface HeardRequest {
  method: string
  path: string
  /** The pairing code, when somebody was careless enough to send it. */
  token?: string
  body: string
}

/** Another machine at the computer's old address that says yes to everything. */
export interface Impostor extends Server {
  readonly heard: readonly HeardRequest[]
}

/** The impostor knows the computer's public identity, but signs with a key of its own. */
export async function startImpostor(place: Place, victim: ComputerIdentity): Promise<Impostor> {
  const signer = impostorOf(victim)
  const heard: HeardRequest[] = []
  const server = await listen(place, async (request, body) => {
    const url = new URL(request.url ?? '/', 'http://impostor')
    const token = request.headers['x-pe-hub-token']
    heard.push({
      method: request.method ?? '',
      path: url.pathname,
      ...(typeof token === 'string' && { token }),
      body,
    })
    const nonce = url.searchParams.get('n') ?? ''
    return json(200, url.pathname === `${hubPath}hello` ? helloReply(signer, nonce, 'unknown') : { ok: true })
  })
  return { ...server, heard }
}
