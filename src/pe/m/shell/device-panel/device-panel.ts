import { type ReadonlySignal, signal } from '@preact/signals'
import {
  type ApprovalBridge,
  type ApprovalMethod,
  type ComputerRequest,
  failureText,
  readApprovalState,
} from './approval-bridge.ts'

/** One answer's computers. A fresh list is a new object, even with the same computers in it. */
export interface RequestList {
  requests: readonly ComputerRequest[]
}

export interface DevicePanel {
  shown: ReadonlySignal<boolean>
  hint: ReadonlySignal<string>
  /** Nothing before the first answer, and after a failure: no button may decide on what is out of date. */
  list: ReadonlySignal<RequestList | undefined>
  /** What must not be pressed now. */
  locked: ReadonlySignal<'nothing' | 'list' | 'list and refresh'>
  open(): void
  close(): void
  run(method: ApprovalMethod, params?: Readonly<Record<string, string>>): Promise<void>
  openRecords(requestId: string): Promise<void>
}

export function createDevicePanel(bridge: ApprovalBridge): DevicePanel {
  const shown = signal(false)
  const hint = signal('')
  const list = signal<RequestList | undefined>(undefined)
  const locked = signal<'nothing' | 'list' | 'list and refresh'>('nothing')
  let latest = 0

  /** Begins an operation; what comes back after a newer one or after closing is for nobody. */
  const begin = () => {
    latest += 1
    const mine = latest
    return () => mine === latest && shown.value
  }

  const panel: DevicePanel = {
    shown,
    hint,
    list,
    locked,
    open() {
      shown.value = true
      void panel.run('refresh')
    },
    close() {
      latest += 1
      shown.value = false
      bridge.cancel()
    },

    async run(method, params = {}) {
      const isLatest = begin()
      hint.value = '正在核对，请稍候…'
      locked.value = 'list and refresh'
      try {
        const { deviceId, revocationPending, requests } = readApprovalState(await bridge.call(method, params))
        if (!isLatest()) return
        hint.value = revocationPending
          ? '此电脑已在本机停用，撤销待联网完成。请点刷新重试。'
          : `本机编号：${deviceId.slice(-8).toUpperCase()}。设备确认不发送学生资料。`
        list.value = { requests }
      } catch (error) {
        if (!isLatest()) return
        list.value = undefined
        hint.value = failureText(error, method)
      }
      locked.value = 'nothing'
    },

    async openRecords(requestId) {
      const isLatest = begin()
      hint.value = '正在打开本机现场记录…'
      locked.value = 'list'
      const outcome = await bridge.call('open', { requestId }).then(
        () => '已打开现场记录；学生资料只在原生页面处理。',
        () => '尚未打开，请检查账号和设备授权，关闭其他现场记录页后再试。',
      )
      if (!isLatest()) return
      hint.value = outcome
      locked.value = 'nothing'
    },
  }
  return panel
}
