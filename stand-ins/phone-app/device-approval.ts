/*
 * Keeps the computers that ask to be connected and moves them from `pending` over `targetApproved`
 * to `approved`. `respond` takes the first step and the next `refresh` the second; from then on
 * `saved` lists the computer and `open` accepts it. The returned function lets only a signed-in
 * teacher through to the methods, which share one list and one flag.
 */
import { randomUUID } from 'node:crypto'
import * as v from 'valibot'
import type { Account } from './account.ts'
import { Refusal } from './refusal.ts'

interface ComputerRequest {
  requestId: string
  /** The computer's short number as its own screen shows it. */
  displayId: string
  status: 'pending' | 'targetApproved' | 'approved'
  deviceId: string
}

const answer = v.strictObject({ requestId: v.string(), decision: v.picklist(['approve', 'reject']) })
const revocation = v.strictObject({ deviceId: v.string() })
const choice = v.strictObject({ requestId: v.string() })
const nothing = v.strictObject({})

/** The computers that ask to be connected through the teacher's account: one waits from the start. */
export function createDeviceApproval(account: Account): (method: string, params: unknown) => object {
  const phoneId = randomUUID()
  let requests: ComputerRequest[] = [
    { requestId: randomUUID(), displayId: '4821-73', status: 'pending', deviceId: randomUUID() },
  ]
  let revocationPending = false

  const state = (): object => ({ deviceId: phoneId, revocationPending, requests })

  // The status is part of the match, so answering the same request twice fails with
  // `APPROVAL_INVALID`.
  function find(requestId: string, status: ComputerRequest['status']): ComputerRequest {
    const request = requests.find((one) => one.requestId === requestId && one.status === status)
    if (!request) throw new Refusal('APPROVAL_INVALID')
    return request
  }

  const methods: Record<string, (params: unknown) => object> = {
    refresh(params) {
      v.parse(nothing, params)
      account.requireCloud()
      revocationPending = false
      // `state()` hands out the live requests, so the copy has to be made before the loop. The
      // phone thus sees `targetApproved` once, and `approved` at the next refresh.
      const shown = structuredClone(state())
      // The person at the computer confirms while the phone shows that it waits.
      for (const request of requests) if (request.status === 'targetApproved') request.status = 'approved'
      return shown
    },

    saved(params) {
      v.parse(nothing, params)
      return { ...state(), requests: requests.filter(({ status }) => status === 'approved') }
    },

    respond(params) {
      const { requestId, decision } = v.parse(answer, params)
      account.requireCloud()
      const request = find(requestId, 'pending')
      if (decision === 'approve') request.status = 'targetApproved'
      else requests = requests.filter((one) => one !== request)
      return state()
    },

    revoke(params) {
      const { deviceId } = v.parse(revocation, params)
      requests = requests.filter((one) => one.deviceId !== deviceId)
      // The computer is already gone from the list here. The flag stays set until a `refresh` gets
      // past `requireCloud`.
      if (account.state() === 'offline') {
        revocationPending = true
        throw new Refusal('NETWORK_UNAVAILABLE', 'NETWORK_UNAVAILABLE', { revocationPending })
      }
      return state()
    },

    open(params) {
      find(v.parse(choice, params).requestId, 'approved')
      return {}
    },
  }

  return (method, params) => {
    const run = methods[method]
    if (!run) throw new Error(`peDeviceApproval has no method ${method}`)
    if (account.identity()?.role !== 'teacher') throw new Refusal('DEVICE_UNAVAILABLE')
    return run(params)
  }
}

/** Goes through the steps that the teacher and the person at the computer would. */
export function approveWaiting(call: ReturnType<typeof createDeviceApproval>): void {
  // The list is a copy, so `respond` can change the requests during the loop. The waiting computer
  // goes from `pending` to `targetApproved` there, and the last `refresh` makes it `approved`.
  const { requests } = call('refresh', {}) as { requests: ComputerRequest[] }
  for (const { requestId, status } of requests) {
    if (status === 'pending') call('respond', { requestId, decision: 'approve' })
  }
  call('refresh', {})
}
