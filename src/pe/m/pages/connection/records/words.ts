import { entryOf } from '../../../../../kit/plain-data.ts'
import type { MessageType, RecordState } from '../../../hub/records.ts'
import { SENT_ON } from '../../../hub/summary/queue-summary.ts'
import { hasContext, type RecordIndexRow } from './rows.ts'

export const STATE_LABELS: Readonly<Record<RecordState, string>> = {
  local: '保存在本机',
  queued: '待传',
  received: '电脑已收到，待核对',
  committed: '已入账',
  needs: '需处理',
}

const TYPE_LABELS = {
  rollcall: '课堂点名',
  queueview: '队列签到',
  fitness: '体质健康',
  classscore: '随堂测试',
  final: '期末成绩',
  final_config: '期末项目',
  entrance: '体育中考',
  points: '课堂积分',
  team: '训练队',
  snap: '随手拍',
  listen: '听课速记',
  todo: '随手待办',
  todo_complete: '待办完成',
}

/** All other types share one heading; these words tell them apart below it. */
const KIND_WORDS: Readonly<Record<Exclude<MessageType, keyof typeof TYPE_LABELS>, string>> = {
  roster: '手机名单',
  avatar: '学生头像',
  leave_close: '销假',
  class_note: '班级记录',
  class_tools: '课堂助手',
  team_attend: '训练考勤',
  team_record: '训练成绩',
  meet_score: '赛事比分',
  perf_result: '赛事成绩',
  santiao_result: '三跳成绩',
  syncsnap: '资料快照',
}

const PROJECT_LABELS: Readonly<Record<string, string>> = {
  run_50m_s: '50米跑',
  rope_skip_1min: '一分钟跳绳',
  situps_1min: '一分钟仰卧起坐',
  standing_long_jump_cm: '立定跳远',
  vital_capacity_ml: '肺活量',
  pull_up: '引体向上',
  sit_and_reach_cm: '坐位体前屈',
  run_800m_ms: '800米跑',
  run_1000m_ms: '1000米跑',
  shuttle_run_50x8_ms: '50×8往返跑',
}

/** The kind of a record in the teacher's words; nothing for kinds without a name of their own. */
export function typeLabel(type: string): string | undefined {
  return entryOf(TYPE_LABELS, type)
}

/** What a record is whose kind has no name of its own. */
export function kindWords(type: string): string | undefined {
  return entryOf(KIND_WORDS, type)
}

/** Says where the link on a record's card leads. */
export function linkLabel(href: string): string {
  if (href.startsWith('rollcall.html')) return '回到本班点名'
  return /[?&]c=/.test(href) ? '回到本班登记' : '回到原页面'
}

/** Fitness items have keys; every other project comes with its name. */
export function projectLabel(project: string): string {
  return (isFitnessItem(project) && PROJECT_LABELS[project]) || project
}

export function isFitnessItem(project: string): boolean {
  return Object.hasOwn(PROJECT_LABELS, project)
}

type Whereabouts = Pick<
  RecordIndexRow,
  'state' | 'status' | 'target' | 'transferable' | 'contextAvailable' | 'retryMode'
>

/** What the teacher can do for a record, or that nothing is left to do. */
export function nextStep(row: Whereabouts): string {
  // First, because a record of another computer may have been confirmed here after a transfer.
  if (row.state === 'committed') return '电脑已返回保存及读回证明。需更正时请使用原项目的改分或补测。'
  if (row.target === 'other') {
    return row.transferable
      ? '请连接原配对电脑核对；需要转送时使用下方旧电脑资料流程。'
      : '请连接原配对电脑核对。'
  }
  if (!hasContext(row)) return '当前账号、学校或电脑无法核对原记录；请回原环境查看，原回执仍保留。'
  if (row.state === 'received' || row.status === SENT_ON) {
    return '无需重复发送。请到原电脑核对接收记录，保存后刷新回执。'
  }
  if (row.state === 'local') return '还只在手机里；连接并核对名单后，使用“送到电脑”流程。'
  if (row.state === 'queued') return '原件已保存在手机；恢复与原电脑的连接后可补传。'
  return row.retryMode === 'classscore'
    ? '电脑明确未保存。先核对失败原因，再用同一记录号重试。'
    : '请到原电脑核对失败原因和学生、项目；手机原件保留，不自动重建或清空。'
}
