import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Refusal } from './refusal.ts'

/** More than any batch of records with photos. */
const bodyLimit = 64 * 1024 * 1024

export interface Answer {
  status: number
  type: string
  body: string | Uint8Array
  headers?: Record<string, string>
}

/** Where a server listens: without an address on all of the machine's. */
export interface Place {
  port: number
  address?: string | undefined
}

export interface Server {
  readonly place: Place
  /** Frees the port at once; answers that are under way still arrive. */
  leave(): void
  close(): Promise<void>
}

export type Answerer = (request: IncomingMessage, body: string, bytes: Buffer) => Promise<Answer | 'hang up'>

/**
 * Each connection ends with its answer: a browser repeats a post by itself when a connection that it kept
 * open breaks, and a lost answer could never be seen.
 */
export async function listen({ port, address }: Place, answer: Answerer): Promise<Server> {
  const server = createServer(async (request, response) => {
    try {
      const bytes = await readBody(request)
      const reply = await answer(request, bytes.toString(), bytes)
      if (reply === 'hang up') {
        request.socket.destroy()
        return
      }
      response.writeHead(reply.status, {
        'content-type': reply.type,
        'cache-control': 'no-cache',
        connection: 'close',
        ...reply.headers,
      })
      response.end(reply.body)
    } catch (error) {
      if (!request.socket.destroyed) console.error(error)
      request.socket.destroy()
    }
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen({ port, host: address }, resolve)
  })
  return {
    place: { port: (server.address() as AddressInfo).port, address },
    leave: () => server.close(),
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}

/** The value as JSON, or the refusal that came instead. */
export async function answerOrRefusal(work: () => unknown): Promise<Answer> {
  try {
    return json(200, await work())
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return json(error.status, { ok: false, code: error.code, error: error.message })
  }
}

export function json(status: number, value: unknown): Answer {
  return { status, type: 'application/json; charset=utf-8', body: JSON.stringify(value) }
}

export function parseBody(body: string): unknown {
  try {
    return body && JSON.parse(body)
  } catch {
    throw new Refusal(400, 'BODY_INVALID', '请求内容读不出来')
  }
}

export function plain(status: number, text: string): Answer {
  return { status, type: 'text/plain; charset=utf-8', body: text }
}

export function redirect(location: string): Answer {
  return { ...plain(302, ''), headers: { location } }
}

/** The request comes from a page of this very origin: another site's page cannot send this type unasked. */
export function isAskedByOwnPage({ headers }: IncomingMessage): boolean {
  return headers['content-type'] === 'application/json'
}

/** The request comes from a browser on this very machine. */
export function isFromHere({ socket }: IncomingMessage): boolean {
  return socket.remoteAddress === socket.localAddress
}

async function readBody(request: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > bodyLimit) throw new Error(`${request.url}: the body is longer than ${bodyLimit} bytes`)
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}
