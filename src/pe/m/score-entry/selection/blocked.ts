import type { IconName } from '../../../../kit/ui/icon-names.ts'
import { connectionUrl, homeUrl } from '../class-scope/links.ts'
import type { BlockedKind, ClassEntry, CurrentClass } from '../class-scope/score-classes.ts'
import { pageLink } from '../page-link.ts'

/** A next step: a link when it has an address, else a button. */
export interface EmptyStateAction {
  label: string
  href?: string | undefined
  /** `pick-class` and `scroll-to` are done by the selection bar; pages bind words of their own. */
  action?: string | undefined
  /** For `scroll-to`: selectors parted by `|`, of which the first that is there counts. */
  target?: string | undefined
  /** Drawn as the main step; unless said, the first one is. */
  primary?: boolean | undefined
  id?: string | undefined
  /** For pages drawn by components; others listen for the click. */
  onPress?: (() => void) | undefined
}

/** What a page shows in place of what it cannot do yet. */
export interface EmptyStateSpec {
  kind: string
  title: string
  message?: string | undefined
  icon?: IconName | undefined
  /** False: read out when there is time, not at once. */
  alert?: boolean | undefined
  actions: EmptyStateAction[]
}

export interface BlockedSpecOptions {
  current?: Partial<CurrentClass> | null | undefined
  /** For the links; empty inside the app. */
  token?: string | undefined
  /** What the class list offers; unless given, it counts as not empty. */
  entries?: readonly ClassEntry[] | undefined
  localMode?: boolean | undefined
  /** What the page does with a class: 登记, 测试, 记录. */
  verb?: string | undefined
}

const pickClass: EmptyStateAction = { label: '去选班级', action: 'pick-class', primary: true }
const importRoster: EmptyStateAction = {
  label: '在手机导入班级名单',
  href: pageLink('local-roster'),
  primary: false,
}

/** The test task of the address cannot be gone on with. */
export const TASK_BLOCKED: EmptyStateSpec = {
  kind: 'task',
  icon: 'assignment',
  title: '任务暂不能继续登记',
  message: '原草稿已保留；请先在原电脑核对该批次原账及提交结果。结果不明时不要重新登记。',
  actions: [{ label: '返回课堂', href: pageLink('index', { tab: 'register' }), primary: false }],
}

/** Why the page cannot go on with its class, and the ways out. */
export function blockedSpec(kind: BlockedKind | string, options: BlockedSpecOptions = {}): EmptyStateSpec {
  const { current, token = '', entries, localMode = false, verb = '登记' } = options
  const empty = entries?.length === 0
  const backHome: EmptyStateAction = { label: '返回课堂', href: homeUrl(current, token), primary: false }
  const connect: EmptyStateAction = { label: '去连接电脑', href: connectionUrl(token), primary: false }
  const getClasses = localMode
    ? [main(importRoster), connect, backHome]
    : [main(connect), importRoster, backHome]
  const pickOrGet = empty ? getClasses : [pickClass, backHome]
  const card = { icon: 'groups', alert: true } as const

  switch (kind) {
    case 'unavailable-class':
      return {
        ...card,
        kind,
        title: '当前班级不可用，请重新选班级',
        message: `当前班级已不在名单中，或班级编号与名称不一致。请从上方选择可用班级后再${verb}。`,
        actions: pickOrGet,
      }
    case 'ambiguous':
      return {
        ...card,
        kind,
        title: '同名班级需要重新选择班级',
        message: `当前班级身份无法唯一核对，请从首页选择正确班级后再${verb}。也可在上方直接选班级。`,
        actions: empty ? [importRoster, backHome] : pickOrGet,
      }
    case 'no-roster':
      return {
        ...card,
        kind,
        title: '请先选好班级和名单',
        message: localMode
          ? '请先在手机建立班级和学生名单，再回来登记。'
          : '这个班还没有学生名单。请在电脑端「学生名册」核对并同步名单，或先在手机导入本机名单。',
        actions: localMode
          ? [main(importRoster), backHome]
          : [main(connect), importRoster, backHome, ...(empty ? [] : [pickClass])],
      }
    default:
      return {
        ...card,
        kind: 'no-class',
        title: empty ? '还没有可用的班级名单' : '还没有选择班级',
        message: empty
          ? '请先连接电脑同步名单，或在手机导入班级名单，再回来登记。'
          : '先选班级，再选项目，然后开始登记成绩。',
        actions: pickOrGet,
      }
  }
}

const main = (action: EmptyStateAction): EmptyStateAction => ({ ...action, primary: true })
