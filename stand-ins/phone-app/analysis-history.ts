/*
 * Lets a page list the approved computers, read the analysis data of one over the network, and see
 * what is queued for it. Reading and queueing both go through `chosen`, which ties an approved
 * computer to the signed-in teacher. A successful read leaves its address behind for later ones.
 */
import * as v from 'valibot'
import type { Account } from './account.ts'
import { httpCall, type PhoneNetwork, sendRequest } from './http-client.ts'
import { Refusal } from './refusal.ts'
import { registrationQueue } from './registration-queue.ts'

interface HistoryWorld {
  account: Account
  deviceApproval(method: string, params: unknown): object
  network(): PhoneNetwork
}

const approvals = v.object({
  deviceId: v.string(),
  requests: v.array(v.object({ requestId: v.string(), displayId: v.string(), deviceId: v.string() })),
})
/**
 * A missing address becomes the empty text, which makes `read` fall back on the last one that
 * worked.
 */
const choice = v.object({ requestId: v.string(), address: v.optional(v.string(), '') })
const failure = v.object({ error: v.optional(v.string(), '电脑没有给出分析数据') })

/** `peAnalysisHistory`: what approved computers hold, and what the app has registered for them. */
export function createAnalysisHistory({ account, deviceApproval, network }: HistoryWorld) {
  const lastAddresses = new Map<string, string>()
  let abort: (() => void) | undefined

  // Asked anew for every call, so that the current approvals decide.
  const approved = () => v.parse(approvals, deviceApproval('saved', {}))

  // Data flows from the computer to the phone: the source is the device in the approval, the
  // target the phone's own.
  function chosen(params: unknown) {
    const { requestId, address } = v.parse(choice, params)
    const { deviceId, requests } = approved()
    const computer = requests.find((request) => request.requestId === requestId)
    if (!computer) throw new Refusal('APPROVAL_INVALID', '这台电脑还没有批准')
    const { accountId, workspaceId } = account.requireIdentity()
    return {
      address,
      owner: { accountId, workspaceId, sourceDeviceId: computer.deviceId, targetDeviceId: deviceId },
    }
  }

  async function read(params: unknown): Promise<unknown> {
    const { owner, address: entered } = chosen(params)
    const address = entered || lastAddresses.get(owner.sourceDeviceId)
    if (!address) throw new Refusal('TRANSFER_ENDPOINT_INVALID')
    const url = `${address}/analysis/snapshot`
    const call = v.parse(httpCall, {
      url,
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      data: owner,
      connectTimeout: 5000,
    })
    // Whatever goes wrong in sending is reported as a network failure.
    const { status, data } = await sendRequest(call, network()).catch(() => {
      throw new Refusal('NETWORK_UNAVAILABLE', '连不上这台电脑，请核对地址和 Wi-Fi')
    })
    // `Object` turns null or plain text into an object, so a reply without an `error` field still
    // yields the default message.
    if (status !== 200) throw new Refusal('TRANSFER_REFUSED', v.parse(failure, Object(data)).error)
    // Stored only after a 200, so a mistyped address is never remembered. Kept by device, in
    // memory.
    lastAddresses.set(owner.sourceDeviceId, address)
    return data
  }

  const methods: Record<string, (params: unknown) => unknown> = {
    devices: () => ({
      devices: approved().requests.map(({ requestId, displayId }) => ({ requestId, displayId })),
    }),
    read: (params) =>
      new Promise((resolve, reject) => {
        // Cancelling settles the page's promise but does not stop the request. Whatever arrives
        // afterwards is ignored, because a promise settles once; for the same reason a cancel
        // after the end does nothing.
        abort = () => reject(new Refusal('TRANSFER_CANCELLED', '读取已取消'))
        read(params).then(resolve, reject)
      }),
    queueRead: (params) => registrationQueue(chosen(params).owner),
    cancel: () => abort?.(),
  }

  return (method: string, params: unknown): unknown => {
    const run = methods[method]
    if (!run) throw new Error(`peAnalysisHistory has no method ${method}`)
    return run(params)
  }
}
