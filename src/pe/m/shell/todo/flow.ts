import { publish } from '../../../../kit/publish.ts'
import { type FollowUpRow, splitByWho } from './split.ts'

const LABELS: ReadonlyMap<unknown, string> = new Map([
  ['rollcall', '课堂点名'],
  ['classscore', '随堂测试'],
  ['fitness', '体质健康'],
  ['final', '期末成绩'],
  ['entrance', '体育中考'],
  ['points', '积分'],
  ['queueview', '队列签到'],
  ['todo', '随手待办'],
  ['todo_complete', '待办完成'],
  ['snap', '随手拍'],
  ['team_attend', '训练出勤'],
  ['team_record', '训练成绩'],
  ['roster', '本机名册'],
  ['class_note', '课堂记录'],
  ['class_tools', '课堂工具'],
  ['final_config', '期末项目设置'],
  ['leave_close', '请假销假'],
  ['listen', '课堂语音记录'],
  ['syncsnap', '资料快照'],
  ['avatar', '形象资料'],
])

const REASONS: ReadonlyMap<unknown, string> = new Map([
  ['received', '电脑已收到，等待业务入账读回'],
  ['queued', '等待向原目标电脑补传'],
  ['local', '本机记录待核对原电脑及传送去向'],
])

/** Sorts the records that the phone still holds by who has to do something about them. */
export const PE_M_TODO_FLOW = publish('PE_M_TODO_FLOW', {
  /** `teacher` must look at them; `background` are on their way and need nobody. */
  split: splitByWho,

  title: ({ type }: FollowUpRow): string => LABELS.get(type) ?? '手机登记',

  /** The class and project that the record is for. */
  context(row: FollowUpRow | null | undefined): string {
    if (row?.contextAvailable !== true) return '归属需在连接页核对'
    const { className, projectLabel, projects } = row
    const project = projectLabel || (Array.isArray(projects) ? projects.join('、') : '')
    return [className, project].filter(Boolean).join(' · ') || '未关联班级或项目'
  },

  /** Why the record is listed. */
  reason: ({ state, status }: FollowUpRow): string =>
    REASONS.get(state) ?? String(status || '目标电脑或回执需老师核对'),

  /** Where the teacher can look into it. */
  href: (row: FollowUpRow | null | undefined): string => recordPage(row?.qid),
})

/** The connection page, opened at this record where its number can stand in an address. */
export function recordPage(qid: unknown): string {
  const known = typeof qid === 'string' && /^[\w-]{1,160}$/.test(qid)
  return known ? `connection.html?qid=${encodeURIComponent(qid)}#records` : 'connection.html'
}
