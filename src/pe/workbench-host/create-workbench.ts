/*
 * Gives a framed page access to the workbench around it: its summary, account, phone connection
 * and module pages. The host is looked up anew at each call rather than kept, so the answer
 * follows what is there at that moment. Opening a module needs no host, as it goes through the
 * page's own window.
 */
import type { KeyStore, Stop } from '../../kit/env/env.ts'
import { entryOf } from '../../kit/plain-data.ts'
import { findHost } from './host-window.ts'
import { readSummary, type WorkbenchSummary } from './summary.ts'

/** The desktop workbench, as a page that it frames may use it. */
export interface MyWorkbench {
  available(): boolean
  read(): Promise<WorkbenchSummary>
  openAccount(): Promise<unknown>
  openModule(key: string): Promise<Opened>
  openSettings(): Promise<Opened>
  backup(): Promise<Opened>
  /** Opens the workbench's connection to phones. */
  connect(): Promise<Opened>
  onAccountExit(listener: () => void): Stop
  /** Whether the signed-in account may use the operator's console. Never rejects. */
  adminAllowed(): Promise<boolean>
}

interface Opened {
  opened: true
}

const MODULES = {
  roster: '体育模块/学生综合档案.html',
  attendance: '体育模块/班级体育课.html#rollcall',
  settings: '体育模块/设置中心.html',
  backup: '体育模块/设置中心.html#disk-heading',
}

export function createWorkbench(
  own: Window & { PE_TABS?: { open(path: string): unknown } },
  local: KeyStore,
): MyWorkbench {
  const account = () => findHost(own)?.peTeacherAccount

  async function openModule(key: string): Promise<Opened> {
    const target = entryOf(MODULES, key)
    if (!target) throw new Error('入口暂不可用，请重新打开工作台。')
    // Tabs take the path as it is; without them this page itself navigates, one folder up first.
    if (own.PE_TABS) own.PE_TABS.open(target)
    else own.location.assign(`../${target}`)
    // Says that the opening was asked for, not that the page has loaded.
    return { opened: true }
  }

  return {
    available: () => findHost(own) !== undefined,
    read: () => readSummary(findHost(own), local),
    // Without an account bridge the caller gets a rejected promise, not an exception.
    openAccount: () => account()?.open() ?? Promise.reject(new Error('请在桌面客户端管理账号。')),
    openModule,
    openSettings: () => openModule('settings'),
    backup: () => openModule('backup'),
    async connect() {
      const button = findHost(own)?.document.getElementById('pe-hub-btn')
      if (!button) throw new Error('手机连接入口尚未准备好，请稍后重试。')
      button.click()
      return { opened: true }
    },
    onAccountExit(listener) {
      const stop = account()?.subscribeExit?.(listener)
      // The caller can call the result in any case, even when nothing was subscribed.
      return typeof stop === 'function' ? stop : () => undefined
    },
    async adminAllowed() {
      try {
        // Only a strict true grants access; a missing host or method gives false, and the await
        // brings a rejection into the catch.
        return (await account()?.adminAccess?.()) === true
      } catch {
        return false
      }
    },
  }
}
