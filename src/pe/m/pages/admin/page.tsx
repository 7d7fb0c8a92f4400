/*
 * Draws the admin page: a key form while admin.loggedIn is false, and otherwise three tabs with
 * one panel each. Page owns the chosen tab and the page number of the users list, TabBar only
 * reports a choice, and Panel decides when its content first mounts. Login hands the typed key to
 * the console, whose signals bring about the switch between form and tabs.
 */
import type { ComponentChildren } from 'preact'
import { useEffect, useRef, useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { PageHeader } from '../../../../kit/ui/layout/page-header.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import '../../../../kit/ui/controls/field.css'
import './admin.css'
import type { Console } from './console.ts'
import { Feedback } from './feedback.tsx'
import { Standards } from './standards.tsx'
import { Users } from './users.tsx'

/**
 * The keys serve as tab state, in the test that shows each panel and in the buttons' element ids,
 * so a renamed key must change in Page as well.
 */
const TABS = { users: '👥 用户总览', feedback: '💬 用户反馈', standards: '📋 标准审核' }

/** The tab and the page of users outlast a login; what was loaded does not. */
export function Page({ admin }: { admin: Console }) {
  // Both states sit here, above the branch on loggedIn, because everything inside that branch is
  // unmounted at logout. After a new login only the chosen tab mounts and loads at once.
  const [tab, setTab] = useState('users')
  const [usersPage, setUsersPage] = useState(0)
  return (
    <>
      <PageHeader
        title="管理员台"
        subtitle="澜跃体育 · 用户/反馈/标准审核"
        back={{ href: 'index.html?tab=me', label: '返回我的' }}
      />
      {admin.loggedIn.value ? (
        <main class="m-main">
          <div class="admin-spread" id="admin-session">
            <b>澜跃体育 · 管理端</b>
            <TextButton onPress={admin.logout}>🔒 退出登录</TextButton>
          </div>
          <TabBar chosen={tab} onChoose={setTab} />
          <Panel shown={tab === 'users'}>
            <Users admin={admin} page={usersPage} onTurn={setUsersPage} />
          </Panel>
          <Panel shown={tab === 'feedback'}>
            <Feedback admin={admin} />
          </Panel>
          <Panel shown={tab === 'standards'}>
            <Standards admin={admin} />
          </Panel>
        </main>
      ) : (
        <Login admin={admin} />
      )}
    </>
  )
}

const TabBar = ({ chosen, onChoose }: { chosen: string; onChoose: (tab: string) => void }) => (
  <div class="m-switch admin-tabs" role="tablist" aria-label="管理员台分区">
    {Object.entries(TABS).map(([key, label]) => (
      <button
        key={key}
        type="button"
        role="tab"
        id={`admin-tab-${key}`}
        class={key === chosen ? 'on' : undefined}
        aria-selected={key === chosen}
        onClick={() => onChoose(key)}
      >
        {label}
      </button>
    ))}
  </div>
)

/** Loads when it is first shown, and keeps what it has from then on. */
function Panel({ shown, children }: { shown: boolean; children: ComponentChildren }) {
  // A ref is enough, since it changes only during a render that shown itself has caused. With
  // "users" first, feedback is not mounted; choosing it sets seen to true, and going back merely
  // hides it, so its list and filter survive and no new request is made.
  const seen = useRef(false)
  seen.current ||= shown
  return (
    <div class="m-block" role="tabpanel" hidden={!shown}>
      {seen.current && children}
    </div>
  )
}

/**
 * Mounted anew after each logout, so the field starts empty and takes the focus again.
 */
function Login({ admin }: { admin: Console }) {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => field.current?.focus(), [])
  // The key is read from the element when it is needed and is not copied into component state.
  // Enter can come while a check is running, although the button is disabled then; the console's
  // login() ignores such a second call.
  const login = () => admin.login(field.current?.value ?? '')
  const checking = admin.checking.value
  return (
    <main class="m-main">
      <section class="m-card">
        <h2>请输入管理员密钥</h2>
        <p class="m-muted">即服务器环境变量 PE_ADMIN_KEY 的值。只保存在本标签页会话中，关闭页面自动清除。</p>
        <input
          class="m-input"
          id="admin-key"
          type="password"
          ref={field}
          placeholder="管理员密钥"
          aria-label="管理员密钥"
          autocomplete="off"
          onKeyDown={(event) => event.key === 'Enter' && login()}
        />
        <Button disabled={checking} onPress={login}>
          {checking ? '验证中…' : '进入'}
        </Button>
        {admin.refusal.value && <Notice tone="bad">{admin.refusal.value}</Notice>}
      </section>
    </main>
  )
}
