/*
 * Tests `sendRequest` against a real server on this machine, which the network map places at a
 * local address. The path chooses how the server behaves: redirect, garbled bytes, silence, or a
 * 409 that echoes the host header.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { sendRequest } from './http-client.ts'

const server = createServer((request, response) => {
  if (request.url === '/moved') response.writeHead(302, { Location: '/' }).end()
  else if (request.url === '/garbled') request.socket.end('this is no HTTP\r\n\r\n')
  else if (request.url !== '/silent')
    response.writeHead(409).end(JSON.stringify({ host: request.headers.host }))
})
/**
 * Known only after listening on port 0, which lets the system choose a free one.
 */
let port = 0

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  port = (server.address() as AddressInfo).port
})
afterAll(() => {
  server.closeAllConnections()
  server.close()
})

const network = { addresses: ['192.168.1.23'], hosts: { '192.168.1.50': '127.0.0.1' } }
const call = { method: 'GET', headers: {}, connectTimeout: 5000, readTimeout: 5000 }
/**
 * Keeps the two timeout cases down to about 100 ms each.
 */
const hurried = { ...call, connectTimeout: 100, readTimeout: 100 }

test('reaches a computer at its place in the network and hands over any status', async () => {
  expect(await sendRequest({ ...call, url: `http://192.168.1.50:${port}/` }, network)).toEqual({
    status: 409,
    data: { host: `192.168.1.50:${port}` },
  })
})

test.each([
  ['a redirect', '192.168.1.50', '/moved', { code: 'HUB_REDIRECT_REJECTED' }],
  ['an answer that is no HTTP', '192.168.1.50', '/garbled', { code: 'HUB_RESPONSE_INVALID' }],
  ['a public address', '8.8.8.8', '/', { code: 'HUB_REQUEST_INVALID' }],
  ['a computer that never answers', '192.168.1.50', '/silent', { message: 'read timeout' }],
  ['an address without a computer', '192.168.1.51', '/', { message: 'connect timeout' }],
])('refuses or gives up on %s', async (_case, host, path, failure) => {
  const sending = sendRequest({ ...hurried, url: `http://${host}:${port}${path}` }, network)
  await expect(sending).rejects.toMatchObject(failure)
})
