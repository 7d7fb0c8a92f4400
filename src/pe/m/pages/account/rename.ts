/*
 * Runs the edit of a teacher's display name through four signals: whether the row is open, the
 * typed text, busy and a hint. begin() fills the row with the current name, save() checks the text
 * and sends it, and outcomeOf() turns the reply into the hint while also updating the stored name.
 * The teacher is captured when saving starts and compared again when the reply comes, so a name is
 * not recorded for someone who signed in meanwhile.
 */
import { signal } from '@preact/signals'
import { accountErrorText } from '../../../../kit/account/codes.ts'
import { type AccountIdentity, signedInAccount } from '../../../../kit/account/snapshot.ts'
import { entryOf, type Fields, fieldsOf, textOf } from '../../../../kit/plain-data.ts'
import { type Account, isSameAccount } from './account.ts'
import { bad, type Message, ok } from './message.ts'

export const LONGEST_NAME = 64

const NO_NETWORK = '网络暂不可用，请稍后重试'

const FAILURES = {
  INPUT_INVALID: '请输入 1-64 个字符的名称',
  AUTH_REQUIRED: '登录已失效，请重新登录',
  SESSION_IDLE_EXPIRED: accountErrorText('SESSION_IDLE_EXPIRED'),
  NETWORK_ERROR: NO_NETWORK,
  NETWORK_UNAVAILABLE: NO_NETWORK,
  TRANSPORT_UNAVAILABLE: NO_NETWORK,
  BUSY: '账号正在处理另一项操作，请稍后重试',
  CANCELLED: '页面已切换，请回到此页后重试',
  ACCOUNT_CHANGED: '当前账号或学校已切换，请核对后重试',
  TIMEOUT: '保存结果暂未确认，请检查网络后重试',
  BRIDGE_UNAVAILABLE: '请在澜跃 APP 中打开本页',
}

export type Rename = ReturnType<typeof createRename>

/** The row in which a teacher changes the name that the pages call them by. */
export function createRename(account: Account) {
  const open = signal(false)
  const typed = signal('')
  const busy = signal(false)
  const hint = signal<Message>()

  const signedIn = () => signedInAccount(account.snapshot.value)

  // A save counts only if there is no error and the reply repeats the role, the action and a
  // non-empty name. Otherwise the wording is sought in order: the transport error or reply code in
  // FAILURES, the reply's own message, then a general sentence.
  function outcomeOf(teacher: AccountIdentity, auth: Fields, error: string): Message {
    const { role, action, outcome, name, code, message } = auth
    const saved = !error && role === teacher.role && action === 'name' && outcome === 'success'
    if (!saved || typeof name !== 'string' || !name) {
      const known = entryOf(FAILURES, error || textOf(code))
      return bad(known ?? (textOf(message) || '显示名称修改失败，请稍后重试'))
    }
    // This test must precede the lines below, which write the name into the field and into the
    // account.
    if (!isSameAccount(signedIn(), teacher)) return bad(FAILURES.ACCOUNT_CHANGED)
    typed.value = name
    const kept = account.renamed(teacher, name)
    return kept ? ok('显示名称已更新') : bad('服务器已保存名称，但本机未能记住；请检查存储设置。')
  }

  return {
    open,
    typed,
    busy,
    hint,
    begin(): void {
      typed.value = account.displayName()
      hint.value = undefined
      open.value = true
    },
    close(): void {
      // The row cannot be closed while a save is out, so its result still has a place to appear.
      if (!busy.value) open.value = false
    },
    save(): void {
      if (busy.value) return
      const name = typed.value.trim()
      const teacher = signedIn()
      // The length is that of the trimmed text in UTF-16 units, so an emoji outside the basic
      // plane counts as two.
      if (!name || name.length > LONGEST_NAME) hint.value = bad(FAILURES.INPUT_INVALID)
      else if (teacher?.role !== 'teacher') hint.value = bad('请先登录教师账号')
      else {
        busy.value = true
        hint.value = { text: '正在保存…' }
        account.password({ role: teacher.role, action: 'name', name }, (snapshot, error) => {
          busy.value = false
          hint.value = outcomeOf(teacher, fieldsOf(snapshot?.auth), error)
        })
      }
    },
  }
}
