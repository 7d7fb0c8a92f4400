import http from 'node:http'
import https from 'node:https'
import { BlockList } from 'node:net'
import { networkInterfaces } from 'node:os'
import * as v from 'valibot'
import { Refusal } from './refusal.ts'

/** The local network as the phone sees it. */
export interface PhoneNetwork {
  /** The phone's own addresses. */
  addresses: string[]
  /**
   * Who answers: the address or `.local` name that the phone calls, and the host on this machine behind it.
   * Everything else stays silent. Without it the phone is in this machine's own network.
   */
  hosts?: Record<string, string>
}

export const httpCall = v.object({
  url: v.pipe(v.string(), v.url()),
  method: v.optional(v.string(), 'GET'),
  headers: v.optional(v.record(v.string(), v.string()), {}),
  data: v.optional(v.unknown()),
  connectTimeout: v.optional(v.number(), 60_000),
  readTimeout: v.optional(v.number(), 60_000),
})
export type HttpCall = v.InferOutput<typeof httpCall>

const MAX_REPLY_BYTES = 16 * 1024 * 1024

/** This machine's own place in its networks. */
export function ownNetwork(): PhoneNetwork {
  const faces = Object.values(networkInterfaces()).flatMap((face) => face ?? [])
  return {
    addresses: faces.filter(({ family, internal }) => family === 'IPv4' && !internal).map((it) => it.address),
  }
}

/**
 * Sends one request the way the app does for its pages: no web rules in between, only to the local network,
 * and never along a redirect. Fails with a `Refusal` where the app has a code for it.
 */
export async function sendRequest(
  call: HttpCall,
  network?: PhoneNetwork,
): Promise<{ status: number; data: unknown }> {
  const url = new URL(call.url)
  if (!isLocal(url)) throw new Refusal('HUB_REQUEST_INVALID', `${url.host} is not in the local network`)
  const host = network?.hosts ? network.hosts[url.hostname] : url.hostname
  if (host === undefined) {
    await new Promise((resolve) => setTimeout(resolve, call.connectTimeout))
    throw new Error('connect timeout')
  }
  const { status, text } = await exchange(url, host, call)
  if (status >= 300 && status < 400) throw new Refusal('HUB_REDIRECT_REJECTED')
  return { status, data: parsed(text) }
}

function exchange(url: URL, host: string, call: HttpCall): Promise<{ status: number; text: string }> {
  return new Promise((resolve, reject) => {
    const request = (url.protocol === 'https:' ? https : http).request(url, {
      hostname: host,
      method: call.method,
      headers: { host: url.host, ...call.headers },
      agent: false,
    })
    const connecting = setTimeout(() => request.destroy(new Error('connect timeout')), call.connectTimeout)
    request.once('socket', (socket) => socket.once('connect', () => clearTimeout(connecting)))
    request.setTimeout(call.readTimeout, () => request.destroy(new Error('read timeout')))
    request.once('close', () => clearTimeout(connecting))
    request.on('error', (error) => reject(isGarbled(error) ? new Refusal('HUB_RESPONSE_INVALID') : error))
    request.once('response', (response) => {
      const chunks: Buffer[] = []
      let size = 0
      response.on('data', (chunk: Buffer) => {
        size += chunk.length
        if (size > MAX_REPLY_BYTES) response.destroy(new Refusal('HUB_RESPONSE_TOO_LARGE'))
        else chunks.push(chunk)
      })
      response.on('error', reject)
      response.once('end', () => {
        resolve({ status: response.statusCode ?? 0, text: Buffer.concat(chunks).toString() })
      })
    })
    request.end(call.data === undefined ? undefined : JSON.stringify(call.data))
  })
}

const localAddresses = new BlockList()
localAddresses.addSubnet('10.0.0.0', 8)
localAddresses.addSubnet('127.0.0.0', 8)
localAddresses.addSubnet('172.16.0.0', 12)
localAddresses.addSubnet('192.168.0.0', 16)

function isLocal({ protocol, hostname }: URL): boolean {
  if (protocol !== 'http:' && protocol !== 'https:') return false
  return hostname === 'localhost' || hostname.endsWith('.local') || localAddresses.check(hostname)
}

function isGarbled(error: Error): boolean {
  return 'code' in error && String(error.code).startsWith('HPE_')
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
