import { onTestFinished } from 'vitest'
import { type Cloud, type CloudOptions, startCloud } from './index.ts'

export type Headers = Record<string, string>

/** A reply's envelope, with its status. */
export interface TestReply<Data> {
  status: number
  data: Data
  [member: string]: unknown
}

export interface TestCloud extends Cloud {
  /** Such as `call('POST /records', { ... })`; as the default owner unless other headers are given. */
  call<Data = unknown>(address: string, body?: object, headers?: Headers): Promise<TestReply<Data>>
}

export const bearer = (token: string): Headers => ({ authorization: `Bearer ${token}` })

/** A new cloud, gone when the test ends. */
export async function testCloud(options?: CloudOptions): Promise<TestCloud> {
  const cloud = await startCloud(options)
  onTestFinished(() => cloud.close())
  const token = cloud.control.tokenFor()
  return {
    ...cloud,
    async call(address, body, headers) {
      const [method = '', path] = address.split(' ')
      const response = await fetch(`${cloud.origin}/api${path}`, {
        method,
        headers: { ...bearer(token), ...headers },
        body: body ? JSON.stringify(body) : null,
      })
      return { status: response.status, ...(await response.json()) }
    },
  }
}
