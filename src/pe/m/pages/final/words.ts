import type { MHub } from '../../hub/mhub-api.ts'

export const PAIR_CHANGED = '电脑配对已变化，请重新打开本页核对原成绩'
export const NOT_UNIQUE = '无法唯一核对这位学生的成绩，请刷新名单并核对编号'
export const NOT_KEPT = '成绩没存到手机，请留在本页重试'
export const PROJECTS_ARRIVED = '电脑成绩册已收到项目，请按电脑最新项目标准逐人登记。'

/** Asks for a yes; `deed` names one that takes something away for good, and `hint` tells what. */
export async function confirms(
  hub: Pick<MHub, 'sheet'>,
  question: string,
  deed?: string,
  hint?: string,
): Promise<boolean> {
  const yes = deed
    ? { k: 'yes', label: deed, tone: 'bad', ...(hint && { hint }) }
    : { k: 'yes', label: '确定保存' }
  return (await hub.sheet(question, [yes])) === yes.k
}
