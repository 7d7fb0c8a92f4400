/*
 * Draws a bar of controls above one frame and puts on `window` the objects that framed pages call.
 * Two signals decide what is seen: `tab` picks the frame or the notice in its place, and `account`
 * picks the selected teacher. A new sign-in goes to the server first and comes back through
 * `status()`, which fills `account` and tells subscribed pages.
 */
import { signal } from '@preact/signals'
import { render } from 'preact'
import { defaultOwner, type Owner, otherSchool, otherTeacher } from '../../owners.ts'
import { account, accountAnswers, computerAnswers, isOperator, status } from './host-objects.ts'

/**
 * Each value serves as the frame's source and, behind the origin, as the address that
 * `PE_TABS.close` compares.
 */
const TABS = { 训练: '/training/index.html', 管理员台: '/pe/m/admin.html' }
const OWNERS = [defaultOwner, otherSchool, otherTeacher]

/** The address in the frame; none while the account page stands in its place. */
const tab = signal<string | undefined>(TABS.训练)

function show(address: string | undefined): void {
  tab.value = address
}

/** An open tab that has not subscribed to exits has to find out by itself. */
async function signIn(owner: Owner | undefined): Promise<void> {
  // The option for nobody has the value -1, and `OWNERS[-1]` is undefined, so `args` then goes out
  // as `[null]`.
  await fetch('/desk/do', {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ name: 'signIn', args: [owner ?? null] }),
  })
  // Has to wait for the post: asked earlier, the server could still name the previous account.
  await status()
}

// Done before the first render, so that a framed page finds the objects as soon as it loads.
Object.assign(window, {
  ...computerAnswers,
  peTeacherAccount: {
    ...accountAnswers,
    trainingTicket: async () => (await fetch('/workbench/training-ticket', { method: 'POST' })).json(),
    open: async () => show(undefined),
  },
  PE_TABS: {
    // Takes the full address, origin included. Any address but that of the open tab is ignored.
    close(address: string) {
      if (address === location.origin + tab.peek()) show(undefined)
    },
  },
})

function Workbench() {
  // -1 when nobody matches, which selects the option for nobody. Both ids count, since a1 appears
  // at s1 and at s2: a1 with s2 gives 1.
  const signedIn = OWNERS.findIndex(
    ({ accountId, workspaceId }) =>
      accountId === account.value?.accountId && workspaceId === account.value.workspaceId,
  )
  return (
    <>
      <header>
        <b>电脑工作台（替身）</b>
        {Object.entries(TABS).map(([name, address]) => (
          <button key={name} type="button" disabled={address === tab.value} onClick={() => show(address)}>
            {name}
          </button>
        ))}
        <button type="button" id="pe-hub-btn" onClick={() => open('/desk/')}>
          手机登记
        </button>
        <label>
          <input
            type="checkbox"
            checked={isOperator.value}
            onChange={({ currentTarget }) => {
              isOperator.value = currentTarget.checked
            }}
          />
          管理员权限
        </label>
        <label>
          账号{' '}
          <select
            value={signedIn}
            onChange={({ currentTarget }) => signIn(OWNERS[Number(currentTarget.value)])}
          >
            {OWNERS.map(({ teacherName, schoolName }, at) => (
              <option key={at} value={at}>
                {teacherName} · {schoolName}
              </option>
            ))}
            <option value={-1}>未登录</option>
          </select>
        </label>
      </header>
      {tab.value ? (
        <iframe key={tab.value} title="工作台标签" src={tab.value} />
      ) : (
        <p>没有打开的标签。账号在右上角切换。</p>
      )}
    </>
  )
}

// Awaited so that the first render already knows the account.
await status()
render(<Workbench />, document.body)
