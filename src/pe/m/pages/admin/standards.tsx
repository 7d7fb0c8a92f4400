/*
 * Shows the pool of standards by group and lets the operator promote, revoke or clear an entry.
 * The pool is loaded once and never altered; what an action changed is kept in a map by entry id
 * and laid over the loaded entry at each render. Entry runs the action and reports the change
 * upwards, and the merged entry that comes back down decides its badges and which buttons it
 * offers next.
 */
import { useState } from 'preact/hooks'
import { type Fields, fieldsOf, listOf, textOf } from '../../../../kit/plain-data.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import type { Console } from './console.ts'
import { NotLoaded, useLoad } from './loading.tsx'
import { regionOf, StandardDetail } from './standard-detail.tsx'

/**
 * Each key is also the name of the dash method that act() calls, so it cannot be renamed here
 * alone. The change repeats locally what the action does, which spares a reload of the pool.
 */
const ACTIONS = {
  promoteStandard: { label: '⬆ 转正', done: '已转正', change: { promoted: true } },
  revokeStandard: { label: '⬇ 撤销转正', done: '已撤销转正', change: { promoted: false } },
  clearSuspect: { label: '✅ 清除存疑', done: '已清除存疑', change: { status: 'active' } },
}

type Action = keyof typeof ACTIONS

/**
 * Translates the colour names that statusMeta() gives into the tones of Badge.
 */
const TONES = { green: 'good', orange: 'warn', gray: 'neutral' } as const

export function Standards({ admin }: { admin: Console }) {
  const result = useLoad(admin, admin.dash.fetchStandardsPool)
  // By id: one entry may stand in several groups.
  const [changes, setChanges] = useState<ReadonlyMap<string, Fields>>(new Map())
  if (!result?.ok) return <NotLoaded failure={result} />

  // The map is copied, since altering the old one in place would not cause a render. Changes to
  // one id add up: promoting and then clearing gives promoted true and status "active" together.
  const change = (id: string, more: Fields) =>
    setChanges((known) => new Map(known).set(id, { ...known.get(id), ...more }))
  const groups = result.data.groups.map(fieldsOf)
  return (
    <>
      {groups.length === 0 && <EmptyState icon="assignment" title="标准池是空的。" />}
      {groups.map((group, at) => (
        <section key={at} class="m-block">
          <SectionHead title={`📍 ${regionOf(group)} · ${textOf(group['cohort_year'])} 届`} />
          <div class="m-lanes">
            {listOf(group['items']).map((item) => {
              const id = textOf(fieldsOf(item)['id'])
              // The local change is spread last, so it wins over the loaded value, in every group
              // where the id stands.
              const entry = { ...fieldsOf(item), ...changes.get(id) }
              return (
                <Entry
                  key={id}
                  admin={admin}
                  group={group}
                  entry={entry}
                  onChange={(more) => change(id, more)}
                />
              )
            })}
          </div>
        </section>
      ))}
    </>
  )
}

interface EntryProps {
  admin: Console
  group: Fields
  entry: Fields
  onChange: (change: Fields) => void
}

/**
 * Region and cohort belong to the group, so both are merged for StandardDetail, with the entry's
 * own fields winning where names clash. Details mount only while open, so a closed entry requests
 * nothing.
 */
function Entry({ admin, group, entry, onChange }: EntryProps) {
  const { dash, authFail, notify } = admin
  const [open, setOpen] = useState(false)
  const [busy, setBusy] = useState(false)
  const text = (name: string) => textOf(entry[name])
  const status = dash.statusMeta(entry['status'])
  // Promote and revoke exclude each other. A suspect entry has a second button, which disappears
  // after success because the change sets its status to "active".
  const actions: Action[] = [entry['promoted'] ? 'revokeStandard' : 'promoteStandard']
  if (entry['status'] === 'suspect') actions.push('clearSuspect')

  // busy disables all buttons of this row until the answer is in. The change is reported only on
  // success, so a failed action leaves the row as it was and shows the message; an answer that
  // authFail() claims ends here without one.
  async function act(action: Action): Promise<void> {
    setBusy(true)
    const result = await dash[action](text('id'))
    setBusy(false)
    if (authFail(result)) return
    if (result.ok) onChange(ACTIONS[action].change)
    notify(result.ok ? ACTIONS[action].done : result.message || '操作失败')
  }

  return (
    <article class="admin-item">
      <button
        type="button"
        class="admin-spread admin-title"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <b>{text('title') || `#${text('id')}`}</b>
        <Icon name="expand_more" />
      </button>
      <div class="admin-tags">
        <Badge tone={TONES[status.color]}>{status.text}</Badge>
        {Boolean(entry['promoted']) && <Badge tone="warn">已转正</Badge>}
      </div>
      <p class="m-muted">
        确认 {text('confirm_count')} · 有误 {text('wrong_count')} · 下载 {text('download_count')}
        <br />
        贡献者 {text('nickname') || text('contributor') || '匿名'} · {dash.fmtTime(entry['created_at'])}
      </p>
      {open && <StandardDetail admin={admin} entry={{ ...group, ...entry }} />}
      <div class="admin-tags">
        {actions.map((action) => (
          <Button key={action} look="small ghost" disabled={busy} onPress={() => act(action)}>
            {ACTIONS[action].label}
          </Button>
        ))}
      </div>
    </article>
  )
}
