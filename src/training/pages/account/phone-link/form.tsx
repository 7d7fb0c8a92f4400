/*
 * Draws the form that binds a phone number, with a code and a password, to the platform. It keeps
 * no state: fields show `linking.view`, typing goes back through `linking.type`, and the buttons
 * call the linking object, which does the checking and reports through `error`. While a request
 * runs the inputs are locked, so the number cannot change between asking for a code and receiving
 * its challenge.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { TickBox } from '../../../../kit/ui/controls/tick-box.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { PhoneLinking } from './session.ts'
import '../../../../kit/ui/controls/field.css'
import './phone-link.css'

/**
 * The keys must be names of text values in the view, because `Field` uses them both to read a
 * value and to report a change. The limits for phone and code, 11 and 6, equal the lengths the
 * session accepts.
 */
const FIELDS = {
  phone: { label: '用于澜跃同步的手机号', placeholder: '填写本人使用的手机号', most: 11, fill: 'tel' },
  code: { label: '短信验证码', placeholder: '6 位验证码', most: 6, fill: 'one-time-code' },
  password: {
    label: '澜跃登录密码',
    placeholder: '已有澜跃账号填原密码，首次使用请设置密码',
    most: 128,
    fill: 'current-password',
  },
} as const

export function PhoneLinkForm({ linking }: { linking: PhoneLinking }) {
  const { noticeVersion, cooldown, consent, error } = linking.view.value
  const busy = linking.busy.value
  // Binding has to send the notice version, so until a status is read both the code and bind
  // buttons are off and a button to read again appears. A missing consent does not disable
  // binding; the session answers it with a message.
  const unread = noticeVersion === undefined
  return (
    <>
      <Field linking={linking} name="phone" />
      <div class="phone-link-code-row">
        <Field linking={linking} name="code" />
        <Button look="small ghost" disabled={busy || cooldown > 0 || unread} onPress={linking.askForCode}>
          {cooldown > 0 ? `${cooldown} 秒后重发` : '获取验证码'}
        </Button>
      </div>
      <Field linking={linking} name="password" />
      <p class="m-muted">首次设置至少 10 个字符。已有账号需验证原密码，关联不会替换原密码或覆盖原记录。</p>
      <TickBox
        value="preserve"
        ticked={consent}
        disabled={busy}
        onTick={(ticked) => linking.type({ consent: ticked })}
      >
        确认关联澜跃平台，保留双方原记录，按原学校权限访问资料。
      </TickBox>
      {error && <Notice tone="bad">{error}</Notice>}
      {unread && (
        <Button look="ghost" onPress={linking.readStatus}>
          重新读取关联状态
        </Button>
      )}
      <Button busy={busy} disabled={busy || unread} onPress={linking.bind}>
        验证并关联
      </Button>
      <p class="m-muted">关联失败或断网不会删除原资料。手机号更换、旧账号冲突请先完成账号核验。</p>
    </>
  )
}

/**
 * The name also ends the CSS class, so renaming a field means changing the stylesheet.
 */
function Field({ linking, name }: { linking: PhoneLinking; name: keyof typeof FIELDS }) {
  const { label, placeholder, most, fill } = FIELDS[name]
  // The numeric mode only suggests a keypad; letters can still be typed or pasted, so the session
  // tests the digits itself.
  const kind = name === 'password' ? ({ type: 'password' } as const) : ({ inputMode: 'numeric' } as const)
  return (
    <label class="m-block">
      <b>{label}</b>
      <input
        {...kind}
        class={`m-input phone-link-${name}`}
        placeholder={placeholder}
        maxLength={most}
        autocomplete={fill}
        value={linking.view.value[name]}
        disabled={linking.busy.value}
        onInput={({ currentTarget }) => linking.type({ [name]: currentTarget.value })}
      />
    </label>
  )
}
