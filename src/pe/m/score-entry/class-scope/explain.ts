import type { ClassScope } from './resolve.ts'

export interface ScopeContext {
  /** The class that the teacher selected; empty when none. */
  className?: string | undefined
  classId?: string | undefined
  /** The page works from the phone's own roster. */
  local?: boolean | undefined
  /** What the check keeps the teacher from, such as 点名签到. */
  label?: string | undefined
}

export interface ScopeExplanation {
  kind: 'noclass' | 'removed' | 'local' | 'unknown' | 'inactive'
  title: string
  reason: string
  next: string
  /** Reason and next step in one. */
  text: string
}

/** Why records of this class cannot be taken, and what the teacher does next. */
export function explainScope(scope: ClassScope | null | undefined, context: ScopeContext): ScopeExplanation {
  const explanation = find(
    scope?.state,
    context.className ?? '',
    context.label || '这个功能',
    !!context.local,
  )
  return { ...explanation, text: explanation.reason + explanation.next }
}

/** The explanation in one text, also for a page that knows no class name. */
export function blockedMessage(scope: ClassScope | null | undefined, context: ScopeContext = {}): string {
  return explainScope(scope, { ...context, className: context.className || '本班' }).text
}

function find(
  state: ClassScope['state'] | undefined,
  className: string,
  label: string,
  local: boolean,
): Omit<ScopeExplanation, 'text'> {
  if (!className) {
    return {
      kind: 'noclass',
      title: '请先选择班级',
      reason: '还没有选定要上课的班级。',
      next: `先回到课堂页，在「当前班级」里选好班，再进入${label}。`,
    }
  }
  if (state === 'removed') {
    return {
      kind: 'removed',
      title: '这个班已从体育课移出',
      reason: `电脑「班级体育课」里已把 ${className} 移出。`,
      next: '请在电脑上恢复本班，回到这里点「刷新名单」；已有草稿和待发记录仍保留。',
    }
  }
  if (local) {
    return {
      kind: 'local',
      title: '还没连接电脑',
      reason: `${label}的记录要归到电脑上的体育课班级，本机模式（未连接电脑）无法核对。`,
      next: '先连接电脑；点名签到、随堂测试在本机模式下可以直接用。',
    }
  }
  if (state === 'unknown') {
    return {
      kind: 'unknown',
      title: '电脑还没同步体育课班级',
      reason: '手机还没收到电脑上的体育课班级。',
      next: '请在电脑「班级体育课」里加入本班并保持电脑端开着，再点「刷新名单」。',
    }
  }
  return {
    kind: 'inactive',
    title: `${className} 还没加入体育课`,
    reason: `电脑「班级体育课」里没有 ${className}，记录无法归到班级。`,
    next: '可改选下面已加入体育课的班，或在电脑里加入本班后点「刷新名单」。',
  }
}
