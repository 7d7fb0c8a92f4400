/*
 * Turns a connection, the saved configuration and counts of records into the words of the page.
 * These are pure functions: the caller works out `paired` with `isPaired` and hands it to
 * `statusCard`, while roster and records get their lines separately. `CHECKING`, `UNPROVEN` and
 * `UNREAD` are fixed values for moments without an answer.
 */
import type { Connection, ConnectionMode, HubConfig } from '../../hub/records.ts'
import { rosterStatus } from './records/roster-status.ts'
import type { RecordCounts } from './records/rows.ts'

/** What the page says of the computer. */
export interface StatusCard {
  title: string
  status: string
  connected?: true
  canReconnect?: true
  /** Names what to look at when nobody answers. */
  hint?: true
}

export interface RosterLines {
  text: string
  note: string
  refresh: string
}

export interface PageView {
  card: StatusCard
  paired: boolean
  roster: RosterLines
  records: string
}

export const CHECKING: StatusCard = { title: '教学电脑', status: '正在检查连接…' }

/** Whose the records on this phone are cannot be told yet. */
export const UNPROVEN: StatusCard = {
  title: '连不上教学电脑',
  status: '原电脑资料尚未核对',
  canReconnect: true,
}

export const UNREAD: PageView = {
  card: CHECKING,
  paired: true,
  roster: { text: '尚未连接', note: '', refresh: '刷新电脑名单' },
  records: '正在核对',
}

const TITLES: Partial<Record<ConnectionMode, string>> = {
  auth: '需要重新配对',
  'computer-account': '电脑还没登录教师账号',
}

/** `address`: that of the saved computer, empty without one and in a plain browser. */
export function isPaired({ mode }: Connection, address: string): boolean {
  return mode !== 'local' || address !== ''
}

export function statusCard({ mode, label }: Connection, paired: boolean): StatusCard {
  if (mode === 'connected') {
    return { title: '已连上教学电脑', status: '设备已连接 · 名单和保存结果分别核对', connected: true }
  }
  // Comes after the test for `connected`, so a live connection never reads as unpaired.
  if (!paired) return { title: '还没有连接电脑', status: '连上后可获取电脑名单，登记仍按回执核对' }
  // A mode without an entry in `TITLES` gets the general title. `hint` is left out altogether when
  // the computer is within reach, since its type allows no `false`.
  return {
    title: TITLES[mode] ?? '连不上教学电脑',
    status: label,
    canReconnect: true,
    ...(isOutOfReach(mode) && { hint: true }),
  }
}

export function rosterLines(config: HubConfig | null, mode: ConnectionMode): RosterLines {
  const { text, incomplete, time } = rosterStatus(config)
  const phoneOnly = config?.__local === true
  const lines = [time || '尚未取得可核对的名单']
  if (incomplete) lines.push(phoneOnly ? '先在手机名册添加学生。' : '请在电脑补齐学生名单，再点刷新。')
  const isKept = isOutOfReach(mode) || mode === 'computer-account'
  if (config && isKept) lines.push('当前为上次保留的名单，尚未重新核对。')
  // A sentence that ends in a full stop would be joined as `。；`, so the semicolon is dropped
  // there.
  return {
    text,
    note: lines.join('；').replace('。；', '。'),
    refresh: phoneOnly ? '连接电脑并获取名单' : '刷新电脑名单',
  }
}

export function recordsText({ all, committed, needs, queued, received }: RecordCounts): string {
  // Has to come first: with no records, `committed === all` would hold as 0 === 0.
  if (all === 0) return '暂无记录'
  if (committed === all) return `已入账 ${all} 条`
  // The order of these keys is the order on the page. Needs 1, queued 0 and received 2 give `需处理 1
  // 条 · 待核对 2 条`.
  const open = { 需处理: needs, 待传: queued, 待核对: received }
  return Object.entries(open)
    .filter(([, count]) => count > 0)
    .map(([word, count]) => `${word} ${count} 条`)
    .join(' · ')
}

/** What a teacher has got by pairing. */
export function pairedText({ students }: HubConfig): string {
  const roster = students?.length
    ? '已取得电脑名单，请核对班级和人数。'
    : '尚未取得学生名单，请在电脑补齐后刷新。'
  return `设备已连接。${roster}手机原有记录仍保留在原账号下。`
}

function isOutOfReach(mode: ConnectionMode): boolean {
  return mode === 'offline' || mode === 'cached'
}
