import { errorText } from '../../../../../kit/text/error-text.ts'
import { clockTime } from '../../../../../kit/time/local-date.ts'
import type { ConnectionMode } from '../../../hub/records.ts'
import { PageEnded } from '../../../recording/page-life.ts'
import type { Desk } from '../desk.ts'

/** How the phone stands with the computer. */
export interface SyncView {
  text: string
  /** There is no computer to send to. */
  unpaired: boolean
  hint: string
}

const LAST_SYNC_KEY = 'pe-m-last-sync-ok.v1'
const OUT_OF_REACH = '暂时连不上电脑，稍后会自动重试'
const HOTSPOT_HINT =
  '和电脑不在同一网络？打开手机热点、让电脑连上热点，回到本页点『立即同步』即可（无需扫码，首次配对过的电脑会自动重连）。'

export function syncView(mode: ConnectionMode, waiting: number, lastSync: string): SyncView {
  const last = lastSync && `上次成功 ${lastSync}`
  if (mode === 'local' || mode === 'auth') {
    return {
      text: ['未连接电脑', waiting > 0 && `手机里有 ${waiting} 条`, last].filter(Boolean).join(' · '),
      unpaired: true,
      hint:
        mode === 'auth'
          ? '电脑连接已失效，登记原件仍在手机。请重新连接原来的电脑后再传送。'
          : '可先在手机记录。需传送到电脑时，请先点“去连接电脑”，按提示完成配对。',
    }
  }
  const away = mode === 'offline' || mode === 'cached'
  return {
    text: waiting > 0 ? `待同步 ${waiting} 条` : last || (away ? '当前离线' : '暂无待同步记录'),
    unpaired: false,
    hint: away && waiting > 0 ? HOTSPOT_HINT : '',
  }
}

/** The time of the last transfer that succeeded, with its day unless that is today; empty when none is known. */
export function lastSyncText({ env, hub }: Pick<Desk, 'env' | 'hub'>): string {
  const at = new Date(env.local.get(LAST_SYNC_KEY) ?? '')
  if (Number.isNaN(at.getTime())) return ''
  const time = clockTime(at)
  return hub.localDate(at) === hub.localDate() ? time : `${at.getMonth() + 1}月${at.getDate()}日 ${time}`
}

export function markLastSync({ env, life }: Pick<Desk, 'env' | 'life'>): void {
  try {
    if (life.holds()) env.local.set(LAST_SYNC_KEY, new Date(env.clock.now()).toISOString())
  } catch {
    // The bar then names an earlier time.
  }
}

/** Sends what waits, and says how that went. */
export async function syncNow(desk: Desk): Promise<void> {
  const { hub, life, flash, refuse } = desk
  const before = hub.queueCount()
  try {
    const sent = await life.wait(hub.flushQueue())
    if (sent > 0 || (before > 0 && hub.queueCount() === 0)) {
      markLastSync(desk)
      flash('电脑已收到，等待确认保存')
    } else if (before === 0) flash('没有待同步的登记')
    else refuse(OUT_OF_REACH)
  } catch (error) {
    if (!(error instanceof PageEnded)) refuse(errorText(error, OUT_OF_REACH))
  }
}
