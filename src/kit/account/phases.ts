const LABELS = {
  booting: '正在检查账号状态',
  signedOut: '尚未关联教师账号',
  linking: '等待小程序确认',
  exchanging: '正在确认关联',
  persisting: '正在保存本机状态',
  signedIn: '已关联教师账号',
  offline: '已关联（暂时离线）',
  expired: '关联已过期',
  storageError: '本机安全存储不可用',
  selectingSchool: '请选择学校',
}

/** Where the account that the phone app keeps stands. */
export type AccountPhase = keyof typeof LABELS

export function isPhase(value: unknown): value is AccountPhase {
  return typeof value === 'string' && Object.hasOwn(LABELS, value)
}

export function phaseLabel(phase: unknown): string {
  return isPhase(phase) ? LABELS[phase] : '账号状态暂不可用'
}

/** An account counts, whether or not the cloud can be reached. */
export function isSignedInPhase(phase: unknown): boolean {
  return phase === 'signedIn' || phase === 'offline'
}

/** A sign-in by link code is under way. */
export function isLinkPhase(phase: unknown): boolean {
  return phase === 'linking' || phase === 'exchanging' || phase === 'persisting'
}
