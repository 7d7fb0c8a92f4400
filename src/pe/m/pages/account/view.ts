/*
 * Translates an account snapshot into the texts and switches that the page draws, without touching
 * any state. viewOf() is the entry: it combines the signed-in account, remembered facts, an error
 * or a pending exit, and asks detailOf(), factsOf() and linkOf() for the parts. Three fixed views
 * serve where there is no snapshot to translate.
 */
import { accountErrorText } from '../../../../kit/account/codes.ts'
import { isLinkPhase, phaseLabel } from '../../../../kit/account/phases.ts'
import {
  type AccountIdentity,
  type HostAccountSnapshot,
  signedInAccount,
} from '../../../../kit/account/snapshot.ts'

/** What the page shows of the account. */
export interface AccountView {
  /** Who is signed in. */
  account: AccountIdentity | null
  tone: 'good' | 'error' | 'waiting'
  title: string
  detail: string
  facts: [name: string, value: string][]
  retry: boolean
  /** Nothing where no account can be linked. */
  link: LinkView | undefined
}

/**
 * While pending is true canStart is false, so a second link is not offered during one that is
 * under way.
 */
export interface LinkView {
  code?: string | undefined
  expiry?: string
  hint: string
  canStart: boolean
  pending: boolean
}

/** What the phone remembers of the signed-in account; empty where it knows nothing. */
export interface KnownFacts {
  displayName: string
  schoolName: string
  phoneMask: string
}

export const PERSISTENCE_TEXTS = {
  secure: '账号已安全保存在本机',
  temporary: '账号临时保存在本机',
  none: '账号暂未保存到本机',
}

/**
 * The base that the two views below spread and then override, so a field added here reaches them
 * as well.
 */
export const CHECKING: AccountView = {
  account: null,
  tone: 'waiting',
  title: phaseLabel('booting'),
  detail: '正在读取本机保存的账号。',
  facts: [],
  retry: false,
  link: { hint: '', canStart: true, pending: false },
}

export const UNAVAILABLE: AccountView = {
  ...CHECKING,
  tone: 'error',
  title: '当前环境暂不支持教师账号',
  detail: '当前环境暂不支持教师账号操作。',
  link: { hint: '请在澜跃 APP 中打开本页。', canStart: false, pending: false },
}

export const INVALID: AccountView = {
  ...CHECKING,
  tone: 'error',
  title: phaseLabel(undefined),
  detail: '账号状态暂时无法读取，请重新检查。',
  retry: true,
  link: undefined,
}

/**
 * A signed-in account decides the tone before an error does, while detailOf() puts the error
 * first. An account with an errorCode therefore looks good in tone but carries the error's text.
 * In the storageError phase neither a retry nor a link is offered.
 */
export function viewOf(snapshot: HostAccountSnapshot, known: KnownFacts | null): AccountView {
  const { phase, errorCode, revokePending } = snapshot
  const account = signedInAccount(snapshot)
  const facts = known ? factsOf(known) : []
  if (revokePending) facts.push(['退出状态', '有待完成的退出操作'])
  return {
    account,
    tone: account ? 'good' : errorCode ? 'error' : 'waiting',
    title: account?.role === 'parent' ? '已登录家长账号' : phaseLabel(phase),
    detail: detailOf(snapshot),
    facts,
    retry: errorCode !== null && phase !== 'storageError',
    link: account || phase === 'storageError' ? undefined : linkOf(snapshot),
  }
}

function detailOf(snapshot: HostAccountSnapshot): string {
  if (snapshot.errorCode) return accountErrorText(snapshot.errorCode)
  if (signedInAccount(snapshot)) return PERSISTENCE_TEXTS[snapshot.persistence]
  return isLinkPhase(snapshot.phase) ? '确认完成后，这里会自动更新。' : '首次关联后，本机会记住账号。'
}

/**
 * Empty values are filtered out at the end. The school row survives regardless, since a blank name
 * is replaced by a sentence; a phone mask not shaped like 138****5678 is blanked and so its row
 * disappears.
 */
function factsOf({ displayName, schoolName, phoneMask }: KnownFacts): AccountView['facts'] {
  const facts: AccountView['facts'] = [
    ['显示名称', displayName],
    ['所属学校', schoolName.trim() || '学校名称暂未读取'],
    ['手机号', /^\d{3}\*{4}\d{4}$/.test(phoneMask) ? phoneMask : ''],
  ]
  return facts.filter(([, value]) => value)
}

function linkOf({ phase, code, expiresAt = 0 }: HostAccountSnapshot): LinkView {
  if (phase === 'linking') {
    // toTimeString() gives local time such as "14:05:09 GMT+0800", of which the first five
    // characters, "14:05", are shown.
    const expiry = `请在 ${new Date(expiresAt).toTimeString().slice(0, 5)} 前完成确认`
    return { code, expiry, hint: '在小程序确认后，这里会自动更新。', canStart: false, pending: true }
  }
  if (isLinkPhase(phase)) return { hint: '正在检查关联结果。', canStart: false, pending: true }
  return { hint: phase === 'signedOut' ? '点击按钮生成关联码。' : '', canStart: true, pending: false }
}
