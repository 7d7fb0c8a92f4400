import { trimmed } from '../../kit/plain-data.ts'
import { namesOf } from './called.ts'
import type { ClassPointsAction, ConfirmCard, QuickAction, QuickCommand, StudentAction } from './command.ts'
import type { QuickRosterEntry } from './roster.ts'
import { projectIn, reasonIn } from './sentences.ts'

/** The action with the card that says what it will do. With `today`, the card names the day of what was said earlier. */
export function commandOf(action: QuickAction, today?: string): QuickCommand {
  return { ...action, confirm: confirmOf(action, today) }
}

/** A parked command with the student whom the teacher picked. Its dates stay those of the day it was said. */
export function attachStudent(
  cmd: QuickCommand | null | undefined,
  student: QuickRosterEntry | null | undefined,
  today?: string,
): { ok: true; cmd: QuickCommand } | { ok: false; error: string } {
  if (!cmd || !student) return { ok: false, error: '缺少学生' }
  const completed = { ...withDetail(cmd, student), student: { status: 'ok', student } as const }
  return { ok: true, cmd: commandOf(completed, today) }
}

/** What points or progress were for can be told from the name only once it is known whose that is. */
function withDetail(cmd: QuickCommand, student: QuickRosterEntry): QuickCommand {
  if (cmd.type !== 'behavior' && cmd.type !== 'growth') return cmd
  const said = cmd.student?.status === 'ok' ? '' : trimmed(cmd.student?.raw)
  const name = namesOf(student).find((one) => said.startsWith(one))
  if (!name) return cmd
  const words = said.slice(name.length)
  return cmd.type === 'behavior'
    ? { ...cmd, reason: cmd.reason || reasonIn(words) }
    : { ...cmd, project: cmd.project || projectIn(words) }
}

function confirmOf(action: QuickAction, today?: string): ConfirmCard {
  const saidOn = 'date' in action ? action.date : undefined
  const earlierDay = today && saidOn !== today ? saidOn : undefined
  switch (action.type) {
    case 'leave':
      return studentCard('登记请假', action, [
        `动作：请假 ${action.days} 天（${action.date} ~ ${action.endDate}）`,
        `提交：只登记该学生请假，其他学生不变；返校日期 ${action.endDate}`,
      ])
    case 'attendance':
      return studentCard(earlierDay ? '记当日状态' : '记今日状态', action, [
        `动作：${earlierDay ?? '今天'}「${action.status}」${action.reason ? `（${action.reason}）` : ''}`,
        `提交：只登记该学生为「${action.status}」，其他学生不变`,
      ])
    case 'behavior':
      return studentCard('行为加减分', action, [
        `动作：${action.delta > 0 ? '+' : ''}${action.delta} 分（${action.reason}）`,
        '通道：课堂积分 → 行为量化/成长时间线',
      ])
    case 'growth':
      return studentCard('成长观察', action, [
        `动作：${action.dir} · ${action.project}（不加减分）`,
        '通道：0 分流水进成长时间线',
      ])
    case 'peadapt':
      return studentCard('见习/不适', action, [
        `动作：${earlierDay ? `${earlierDay} ` : '今天'}见习/不适（${action.word}）`,
        `通道：当天请假回流${earlierDay ? '' : ' → 今日关注可见'}`,
      ])
    case 'classpoints':
      return classCard(action)
    case 'timer':
      return { title: '打开计时', lines: [`动作：打开 ${action.label}`, `入口：${action.href}`] }
    default:
      return { title: '确认执行', lines: [] }
  }
}

function studentCard(title: string, { student: slot }: StudentAction, lines: string[]): ConfirmCard {
  const who =
    slot.status === 'ok'
      ? `${trimmed(slot.student.name)}（${trimmed(slot.student.className)}）`
      : '（待指定学生）'
  return { title, lines: [`学生：${who}`, ...lines] }
}

/** Says again and again that everyone is meant: it must not pass for the card of one student. */
function classCard({ className, classId, headcount, delta }: ClassPointsAction): ConfirmCard {
  return {
    title: '班级加减分（整班操作）',
    lines: [
      `班级：${className}${classId && ` · 编号 ${classId}`}（${headcount} 人）`,
      `范围：整班——该班 ${headcount} 名学生每人都 ${delta > 0 ? '加' : '减'} ${Math.abs(delta)} 分，不是单人操作`,
      `通道：课堂积分（全班 ${headcount} 条流水，逐人一条可追溯）`,
    ],
  }
}
