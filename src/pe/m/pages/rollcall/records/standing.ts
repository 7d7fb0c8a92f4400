import type { MHub } from '../../../hub/mhub-api.ts'
import type { Message } from '../../../recording/messages.ts'
import type { Verdict } from '../../../recording/receipts.ts'

/**
 * Where the roll call on the screen is: being taken; on the phone without having reached the outbox; on its way
 * to the computer; a lesson's, and in the computer's books; or left behind by an earlier version.
 */
export type Phase = 'marking' | 'unsent' | Verdict | 'confirmed' | 'legacy'

interface Situation {
  said: Message | undefined
  /** Why nothing can be added to this page any more. */
  blocked: string
  phase: Phase
  hub: Pick<MHub, 'queuedText' | 'connection'>
  reload: Message['action']
  /** Missing where a lesson has only one roll call. */
  callAgain: Message['action']
}

/** The message above the main button: what was just said, or else how things stand. */
export function standing({ said, blocked, phase, hub, reload, callAgain }: Situation): Message | undefined {
  if (blocked) return { tone: 'warn', text: blocked, action: reload }
  if (said && phase === 'marking') return said
  switch (phase) {
    case 'local':
    case 'queued':
      return { tone: 'warn', text: said?.text ?? keptText(hub, phase), action: callAgain }
    case 'received':
      return {
        tone: said?.tone,
        text: said?.text ?? '点名已发到电脑，电脑保存好后这里会显示；不用重新提交',
        action: callAgain,
      }
    case 'unknown':
      return {
        tone: 'warn',
        text: '电脑保存的点名和手机里的不一样，请在电脑上看一下；手机里的点名还在',
        action: callAgain,
      }
    default:
      return said
  }
}

/** Where the phone says that it keeps the roll call, and whether anybody has to do something for it. */
function keptText(hub: Situation['hub'], phase: Phase): string {
  const text = hub.queuedText('点名')
  const refused = ['auth', 'computer-account'].includes(hub.connection().mode)
  return phase === 'local' || refused ? text : `${text}；连上电脑后会自动发送`
}

/** The line under the counts. */
export function phaseText(phase: Phase): string {
  switch (phase) {
    case 'confirmed':
      return '电脑已确认'
    case 'marking':
    case 'legacy':
      return '待提交 · 默认到齐，尚未确认'
    case 'unsent':
    case 'local':
    case 'queued':
      return '已存手机 · 待电脑确认'
    default:
      return '已发出 · 待电脑确认'
  }
}

/** How a lesson's roll call stands. */
export function lessonText(phase: Phase, allPresent = false): string {
  switch (phase) {
    case 'confirmed':
      return allPresent ? '本节已确认全到。' : '本节点名已由电脑确认。'
    case 'marking':
    case 'legacy':
      return '本节尚未提交点名；默认到齐只是待确认名单。'
    case 'unsent':
    case 'local':
    case 'queued':
      return '点名已存手机，待电脑按原请求确认。'
    default:
      return '点名已发出，待电脑按原请求确认。'
  }
}

/** What the main button says, and what stands under it. */
export function buttonText(phase: Phase, count: number): { label: string; hint: string } {
  const words = (label: string, hint: string) => ({ label, hint: `${count} 人 · ${hint}` })
  switch (phase) {
    case 'confirmed':
      return words('本节点名已确认', '电脑已确认')
    case 'legacy':
      return words('有一份旧点名待处理', '还没提交')
    case 'marking':
      return words('提交点名', '还没提交')
    case 'unsent':
      return words('重新发送', '上次没发出去')
    case 'local':
    case 'queued':
      return words('查看电脑是否保存', '已存手机，等电脑保存')
    default:
      return words('查看电脑是否保存', '已发送，等电脑保存')
  }
}
