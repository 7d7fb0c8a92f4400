/*
 * Draws the password form in all its modes, from login and registration to recovery, binding and
 * closing an account. The mode and role in the form's state pick a layout, and the layout supplies
 * heading, notes, fields and submit label, so one component serves them all. Typing goes straight
 * into that state, and the links and tabs below ask the password object for another mode. No check
 * of what was typed is made here.
 */
import { useRef } from 'preact/hooks'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import '../../../../../kit/ui/controls/chip.css'
import { TickBox } from '../../../../../kit/ui/controls/tick-box.tsx'
import type { PasswordAuth } from '../password/auth.ts'
import type { PasswordFormMode } from '../password/checks.ts'
import type { Form as PasswordForm } from '../password/form.ts'
import { type FieldLayout, LAYOUTS } from '../password/layouts.ts'
import { Agreement } from './agreement.tsx'
import { Form, MessageLine, useReveal } from './pieces.tsx'

type Way = [label: string, to: PasswordFormMode]

const BACK: Way = ['返回登录', 'login']

/**
 * The text links under the form. A mode without a row, such as close, gets none of them.
 */
const WAYS: Partial<Record<PasswordFormMode, Way[]>> = {
  login: [
    ['注册账号', 'register'],
    ['找回密码', 'recover-hub'],
  ],
  register: [['已有账号？去登录', 'login']],
  'recover-hub': [BACK],
  reset: [BACK],
  recover: [BACK],
  bind: [BACK],
}

/**
 * Besides drawing the tab bar, this list decides where the link to the other role appears: just in
 * these three modes. A tab added here brings that link along.
 */
const TABS: Way[] = [
  ['登录', 'login'],
  ['新注册', 'register'],
  ['找回/换号', 'recover-hub'],
]

/** `overAccount`: it was opened from the card of a signed-in account, further down the page. */
export function EntryCard({ password, overAccount }: { password: PasswordAuth; overAccount: boolean }) {
  const { form, navigate } = password
  const { mode, role, ticked, busy, message } = form.state.value
  // A layout without a heading gets the welcome text, and one without a submit label gets no
  // submit button.
  const { heading = password.welcome(), notes = [], fields, submit } = LAYOUTS[mode](role)
  // Remembers the mode that the card opened with, so that a freshly loaded page does not scroll by
  // itself.
  const firstMode = useRef<string | undefined>(mode)
  // Once cleared it stays cleared. Opened on login, nothing scrolls; going to register does, and
  // so does coming back to login, though that was the first mode. Over an account it is cleared at
  // the first render, so the card is brought into view at once.
  if (overAccount || mode !== firstMode.current) firstMode.current = undefined
  const place = useReveal<HTMLElement>(!firstMode.current && mode, 'start')
  // The form inside is keyed by mode and role, so a change of either builds new inputs instead of
  // reusing old ones with their focus. What was typed lives in the form's state, not in the
  // inputs.
  return (
    <section class="m-block" id="pw-entry" ref={place}>
      <h2 class="m-bigtitle">
        {heading}
        <small>
          {role === 'parent' ? '家长' : '教师'}
          {mode === 'login' ? '登录 · 请用手机号与密码登录' : '账号 · 请按页面提示完成操作'}
        </small>
      </h2>
      <Form key={`${mode} ${role}`} onSubmit={form.submit}>
        {notes.map((note) => (
          <p key={note} class="m-muted">
            {note}
          </p>
        ))}
        {mode === 'recover-hub' && <RecoveryWays navigate={navigate} />}
        {fields.map((field) => (
          <Field key={field.name} field={field} form={form} />
        ))}
        {mode === 'register' && <Agreement ticked={ticked} onTick={form.tick} />}
        {mode === 'close' && (
          <TickBox ticked={ticked} onTick={form.tick}>
            我已了解上述影响，确认注销当前账号
          </TickBox>
        )}
        {submit && (
          <button
            type="submit"
            class={mode === 'close' ? 'm-btn bad' : 'm-btn'}
            disabled={busy}
            aria-busy={busy}
          >
            {submit}
          </button>
        )}
        <MessageLine id="pw-message" message={message} />
      </Form>
      <OtherWays password={password} />
    </section>
  )
}

function Field({
  field: { name, label, hint, longest, holds },
  form,
}: {
  field: FieldLayout
  form: PasswordForm
}) {
  // The wait is 0 when a code may be asked for, 'reply' while the request is out, and otherwise
  // the seconds left. With 42 the button is disabled and counts down; with 'reply' it is disabled
  // too but keeps its usual label.
  const { typed, codeWait } = form.state.value
  const input = {
    class: 'm-input',
    id: `pw-${name}`,
    autocomplete: holds ?? 'off',
    maxLength: longest,
    placeholder: hint,
    value: typed[name] ?? '',
    onInput: (event: { currentTarget: HTMLInputElement }) => form.type(name, event.currentTarget.value),
  }
  // The numeric input mode merely suggests a keypad. Letters can still be typed or pasted into the
  // phone and code fields, so their form has to be checked on submit.
  return (
    <div class="account-field">
      <label for={input.id}>{label}</label>
      <div class="m-row">
        {name === 'password' ? (
          <input {...input} type="password" />
        ) : (
          <input {...input} inputMode={name === 'phone' || name === 'code' ? 'numeric' : 'text'} />
        )}
        {name === 'code' && (
          <Button look="small ghost" disabled={codeWait !== 0} onPress={form.requestCode}>
            {codeWait === 0 || codeWait === 'reply' ? '获取验证码' : `${codeWait} 秒后重发`}
          </Button>
        )}
      </div>
    </div>
  )
}

/**
 * Stands above the recovery mode's own fields, if its layout has any. The first way leads to the
 * reset mode, the second to recover, and each has its own layout.
 */
const RecoveryWays = ({ navigate }: Pick<PasswordAuth, 'navigate'>) => (
  <>
    <div class="m-card">
      <p>手机号还能收到短信 → 用短信重置密码。</p>
      <Button onPress={() => navigate('reset')}>短信重置密码</Button>
    </div>
    <div class="m-card">
      <p class="m-muted">
        收不到短信、或手机号已停用？改用人工核验恢复：联系平台工作人员核验身份后，会给你一个一次性恢复凭证，再在下方换绑新手机号。原账号、学校与孩子关系保持不变。
      </p>
      <Button look="ghost" onPress={() => navigate('recover')}>
        收不到短信？申请人工恢复
      </Button>
    </div>
  </>
)

function OtherWays({ password }: { password: PasswordAuth }) {
  const { mode, role } = password.form.state.value
  // Reset and recover are reached from the recovery page and have no tab of their own, so its tab
  // stays lit for them. The click compares with the mode itself: on reset, the lit tab still leads
  // back to the recovery page. In bind and close no tab is lit.
  const tab = mode === 'reset' || mode === 'recover' ? 'recover-hub' : mode
  return (
    <>
      {mode === 'close' && (
        <Button look="ghost" onPress={password.giveUp}>
          取消，保留账号
        </Button>
      )}
      <div class="account-links">
        {WAYS[mode]?.map(([label, to]) => (
          <TextButton key={to} onPress={() => password.navigate(to)}>
            {label}
          </TextButton>
        ))}
        {TABS.some(([, to]) => to === mode) && (
          <TextButton onPress={password.switchRole}>
            {role === 'teacher' ? '我是家长，去家长登录 »' : '我是老师，去老师登录 »'}
          </TextButton>
        )}
      </div>
      {mode !== 'login' && (
        <div class="m-switch" role="tablist">
          {TABS.map(([label, to]) => (
            <button
              key={to}
              type="button"
              role="tab"
              class={to === tab ? 'on' : undefined}
              aria-selected={to === tab}
              onClick={() => to !== mode && password.navigate(to)}
            >
              {label}
            </button>
          ))}
        </div>
      )}
      <p class="m-muted">
        已有澜跃账号，请直接登录；忘记密码可在下方找回。
        {mode !== 'login' && '平时打开自动登录；连续 60 天未使用后需重新输入密码。'}
      </p>
    </>
  )
}
