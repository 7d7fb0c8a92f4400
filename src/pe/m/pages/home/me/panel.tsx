/*
 * Draws the panel 我的: a header with quick buttons, the teacher's profile, a row of counts,
 * shortcuts and the settings. MePanel holds what is open above the panel, and the parts below it
 * report presses through callbacks. Moves to other pages go through home.openPage, while notices,
 * profile and records open in place. The counts are read from the hub on each render and not kept
 * in state.
 */
import { useRef, useState } from 'preact/hooks'
import { BrandMark } from '../../../../../kit/ui/brand-mark.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import type { IconName } from '../../../../../kit/ui/icon-names.ts'
import type { HomeContext, HomePiece } from '../context.ts'
import { useHubNews } from '../frame/hub-news.ts'
import { WorkNotices } from '../frame/work-notices.tsx'
import { type Span, WeekRecords } from '../records/week.tsx'
import { appearanceOf } from '../teacher/appearance.ts'
import { TeacherAvatar } from '../teacher/avatar.tsx'
import { TeacherArt } from '../teacher/picture.tsx'
import { ProfileDialog } from '../teacher/profile-dialog.tsx'
import { Settings } from './settings-list.tsx'
import './panel.css'

/** All that stands in 我的. */
export const MePanel: HomePiece = ({ home }) => {
  // One value for both dialogs means that opening one closes the other. The records have their own
  // state in span, which also serves as their key, so a change from 'week' to 'recent' mounts them
  // afresh.
  const [open, show] = useState<'notices' | 'profile'>()
  const [span, setSpan] = useState<Span>()
  const shortcuts = useRef<HTMLDivElement>(null)
  // Gives back a handler and does not open the page itself, so it can be passed straight to
  // onPress.
  const to = (page: string) => () => home.openPage(page)
  return (
    <>
      <header class="m-row">
        <h1 class="m-unseen">我的</h1>
        <BrandMark />
        <b class="m-grow">澜跃</b>
        <IconButton icon="notifications" label="工作提醒" onPress={() => show('notices')} />
        <IconButton
          icon="qr_code_scanner"
          label="扫码连接电脑"
          onPress={to(`${home.connectionPage()}#scan`)}
        />
        <IconButton icon="inventory_2" label="课堂工具" onPress={to('quick.html')} />
      </header>
      <Profile home={home} onEdit={() => show('profile')} />
      <Stats home={home} onWeek={() => setSpan('week')} />
      <div class="m-lanes home-tools" ref={shortcuts}>
        <Shortcut icon="badge" label="学生名册" onPress={to('roster.html')} />
        <Shortcut icon="history" label="登记记录" onPress={() => setSpan('recent')} />
        <Shortcut icon="emoji_events" label="我的徽章" onPress={to('badges.html')} />
        <Shortcut icon="manage_accounts" label="账号设置" onPress={to('account.html')} />
      </div>
      {span && (
        <WeekRecords
          key={span}
          home={home}
          span={span}
          onClose={() => {
            setSpan(undefined)
            // Closing the records puts the focus on the second shortcut, 登记记录. Index 1 depends on
            // the order of the shortcuts above: moving or inserting one there means changing it
            // here.
            shortcuts.current?.querySelectorAll('button')[1]?.focus()
          }}
        />
      )}
      <Settings home={home} />
      <p class="m-muted home-close">把时间留给课堂，把记录交给澜跃。</p>
      {open === 'notices' && <WorkNotices home={home} onClose={() => show(undefined)} />}
      {open === 'profile' && <ProfileDialog home={home} onClose={() => show(undefined)} />}
    </>
  )
}

const Profile = ({ home, onEdit }: { home: HomeContext; onEdit: () => void }) => {
  const { account, names } = home
  // Without an account the names are left out and a general label stands in their place. With an
  // account but no school, the placeholder 学校名称 is shown.
  const { teacher, school } = names.value
  return (
    <section class="me-profile">
      <TeacherArt home={home} />
      <div class="m-lanes">
        <button type="button" onClick={onEdit}>
          <TeacherAvatar avatar={appearanceOf(home).now.value.avatar} />
          <span class="m-grow">
            <b>{account ? teacher : '手机资料'}</b>
            <small>{account ? `体育老师 · ${school || '学校名称'}` : '查看账号与学校'}</small>
          </span>
          <span class="home-turn">编辑资料 ›</span>
        </button>
      </div>
    </section>
  )
}

const Stats = ({ home, onWeek }: { home: HomeContext; onWeek: () => void }) => {
  useHubNews(home)
  const { hub } = home
  // Unless the hub still belongs to the same teacher, no counts are taken and the numbers show as
  // dashes, so another teacher's figures do not appear. Classes are counted by distinct name, and
  // rows without one fall away: the names A, A, empty and B give 2.
  const counts = home.sameTeacher()
    ? {
        classes: new Set(hub.localRoster().flatMap(({ className }) => className || [])).size,
        week: hub.weekLog(undefined, { calendarWeek: true }).length,
        waiting: hub.queueCount(),
      }
    : undefined
  const to = (page: string) => () => home.openPage(page)
  return (
    <div class="m-lanes my-stats">
      <Stat label="自建班级" value={counts?.classes} onPress={to('roster.html')} />
      <Stat
        label="本周登记"
        value={counts?.week}
        hint="本周手机登记次数，按留存的提交摘要统计"
        onPress={onWeek}
      />
      <Stat label="待传记录" value={counts?.waiting} onPress={to(home.connectionPage())} />
      <Stat label="徽章待查询" onPress={to('badges.html')} />
    </div>
  )
}

interface StatProps {
  label: string
  /** Unknown shows as a dash. */
  value?: number | undefined
  hint?: string
  onPress: () => void
}

/**
 * The ?? lets a real 0 show as 0, while undefined becomes a dash. The badge entry passes no value
 * and therefore shows the dash.
 */
const Stat = ({ label, value, hint, onPress }: StatProps) => (
  <button type="button" title={hint} onClick={onPress}>
    <span class="m-num">{value ?? '—'}</span>
    <small>{label}</small>
  </button>
)

/**
 * Shared by Shortcut, which shows the label beside its icon, and IconButton, which shows the icon
 * alone and needs the label as its accessible name.
 */
interface ShortcutProps {
  icon: IconName
  label: string
  onPress: () => void
}

const Shortcut = ({ icon, label, onPress }: ShortcutProps) => (
  <button type="button" onClick={onPress}>
    <Icon name={icon} />
    {label}
  </button>
)

const IconButton = ({ icon, label, onPress }: ShortcutProps) => (
  <button type="button" class="me-icon" aria-label={label} onClick={onPress}>
    <Icon name={icon} />
  </button>
)
