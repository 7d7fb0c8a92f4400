/*
 * Pairs each reason for refusing or ending a search with its message. `Obstacle` is derived from
 * the table, so a reason added there is at once accepted by `refusal`.
 */
import type { DiscoveryResult } from '../../mhub-api.ts'

export const NOT_FOUND =
  '没有在当前网络找到已配对的电脑。请确认手机和电脑连接同一热点/WiFi、电脑已开启“手机登记”；仍不行请重新扫码配对。'

const REFUSALS = {
  account: '账号状态无法确认，请返回工作台重新检查',
  'not-paired': '尚未配对电脑，请扫码配对',
  'pair-changing': '正在更新电脑配对，请稍后再寻找',
  'not-saved': NOT_FOUND,
  'no-identity': '这台电脑的配对记录没有设备身份，无法自动寻找，请重新扫码配对',
  loopback: '本机地址无需寻找',
  'not-found': NOT_FOUND,
  'queue-recovery': '已找到原电脑，但旧待传核对未完成；手机原件保留，请重试',
} as const

export type Obstacle = keyof typeof REFUSALS

export function refusal(reason: Obstacle): DiscoveryResult {
  return { ok: false, reason, message: REFUSALS[reason] }
}
