import { type Fields, scalarText } from '../../../../kit/plain-data.ts'

/** The app's own side of connecting computers through the teacher's account. */
export interface ApprovalBridge {
  call(method: ApprovalMethod | 'open', params: Readonly<Record<string, string>>): Promise<unknown>
  /** The dialog was closed. */
  cancel(): void
  /** Allowed computers can be listed without a network. */
  canReadSaved?: boolean
  /** The app can show the field records of an allowed computer. */
  canOpenRecords?: boolean
}

export type ApprovalMethod = 'refresh' | 'saved' | 'respond' | 'revoke'

export interface ComputerRequest {
  requestId: string
  /** The computer's short number, as its own screen shows it. */
  displayId: string
  status: string
  deviceId: string
}

export interface ApprovalState {
  /** This phone's own number. */
  deviceId: string
  /** A computer is disabled here, and the service does not know it yet. */
  revocationPending: boolean
  requests: ComputerRequest[]
}

/** Reads the app's answer; fails when it is none. */
export function readApprovalState(answer: unknown): ApprovalState {
  const { deviceId, revocationPending, requests } = (answer ?? {}) as Fields
  if (!Array.isArray(requests)) throw new Error('The app gave no list of computers')
  return {
    deviceId: scalarText(deviceId),
    revocationPending: revocationPending === true,
    requests: requests.map((request: Fields) => ({
      requestId: scalarText(request['requestId']),
      displayId: scalarText(request['displayId']),
      status: scalarText(request['status']),
      deviceId: scalarText(request['deviceId']),
    })),
  }
}

const FAILURES: Readonly<Record<string, string>> = {
  NETWORK_UNAVAILABLE: '网络暂不可用，请联网后刷新。',
  TRANSPORT_RATE_LIMITED: '操作较频繁，请稍后刷新。',
  BUSY: '上一项操作还在处理，请稍后刷新。',
  STORAGE_UNAVAILABLE: '本机保存失败，操作未确认完成。请解锁设备后刷新重试。',
  DEVICE_UNAVAILABLE: '账号或设备暂不可用，请返回检查登录状态，再重新打开。',
  APPROVAL_INVALID: '设备信息未通过核对，请刷新；仍失败时，请在电脑重新发起请求。',
}

export function failureText(error: unknown, method: ApprovalMethod): string {
  const { message, revocationPending } = (error ?? {}) as { message?: unknown; revocationPending?: unknown }
  const code = scalarText(message)
  const text = (Object.hasOwn(FAILURES, code) && FAILURES[code]) || '操作尚未完成，请刷新核对结果。'
  const halfDone = method === 'revoke' && revocationPending === true
  return halfDone ? `${text} 此电脑已在本机停用，服务端撤销仍需联网完成。` : text
}
