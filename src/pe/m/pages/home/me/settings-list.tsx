/*
 * Lists the settings of the panel, with the computer connection and quick actions in view and the
 * rest in a fold. Settings owns one note, which the connection card shows and which both sending
 * the queue and refreshing the roster write to. Appearance changes take their own path: they show
 * at once as a draft, are kept after the owner is confirmed, and then give way to the stored
 * values.
 */
import { useEffect, useState } from 'preact/hooks'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { useRosterRefresh } from '../classes/use-roster-refresh.ts'
import type { HomeContext, HomePiece } from '../context.ts'
import { EntryRow } from '../frame/entry-row.tsx'
import { SceneManager } from '../scenes/cards.tsx'
import { appearanceOf, confirmOwner } from '../teacher/appearance.ts'
import type { Appearance } from '../teacher/appearance-record.ts'
import { ConnectionCard } from './connection-card.tsx'
import { InstallRow } from './install-row.tsx'

/** The settings of 我的: the computer first, all else folded away. */
export const Settings: HomePiece = ({ home }) => {
  // The note is held here and not in the card because the roster refresh, a sibling further down,
  // reports through it too. A pe-m-hub event empties it.
  const [note, setNote] = useState('')
  // What came of a try holds until the hub has something newer to say.
  useEffect(() => home.env.page.listen('pe-m-hub', () => setNote('')), [home])
  return (
    <>
      <div class="m-lanes">
        <ConnectionCard home={home} note={note} onNote={setNote} />
        <EntryRow
          icon="settings"
          title="课堂快捷操作"
          note="点名、登记和常用工具"
          onPress={() => home.openPage('quick.html')}
        />
      </div>
      <details class="m-fold">
        <summary>
          更多使用设置
          <Icon name="expand_more" />
        </summary>
        <div class="me-settings">
          <AppearanceSettings home={home} />
          <RefreshRoster home={home} onNote={setNote} />
          <SceneManager home={home} />
          <InstallRow home={home} />
          <div class="m-lanes">
            <EntryRow
              icon="info"
              title="关于澜跃"
              note="版本与更新"
              onPress={() => home.openPage('about.html')}
            />
          </div>
          <p>{home.startupNote.value}</p>
        </div>
      </details>
    </>
  )
}

const AppearanceSettings: HomePiece = ({ home }) => {
  const appearance = appearanceOf(home)
  const { character, motion } = appearance.now.value
  // The draft lies over the stored values while the owner is being confirmed, so the control does
  // not jump back in the meantime. An empty draft lets the stored values through.
  const [draft, setDraft] = useState<Partial<Appearance>>({})
  const change = async (next: Partial<Appearance>) => {
    setDraft(next)
    // Any answer but 'same' keeps nothing. The stored values are read after this wait, not before,
    // so the merge builds on what is current by then: a change of motion alone carries the current
    // character along.
    if ((await confirmOwner(home)) === 'same') {
      try {
        appearance.keep({ ...appearance.now.peek(), ...next })
      } catch {
        void home.hub.sheet('外观设置未保存，请稍后重试。', [{ k: 'known', label: '知道了' }])
      }
    }
    // This also runs after a refusal or a failed save, and the control then falls back to the
    // value that is really stored.
    setDraft({})
  }
  return (
    <div class="m-lanes">
      <label>
        <span class="m-grow">
          <b>教师插画</b>
          <small>只调整页面外观</small>
        </span>
        <select
          value={draft.character ?? character}
          onChange={({ currentTarget }) =>
            change({ character: currentTarget.value === 'female' ? 'female' : 'male' })
          }
        >
          <option value="male">男教师</option>
          <option value="female">女教师</option>
        </select>
      </label>
      <label>
        <span class="m-grow">
          <b>人物轻微动态</b>
          <small>关闭后保持静止；遵循系统减少动态设置</small>
        </span>
        <input
          type="checkbox"
          checked={draft.motion ?? motion}
          onChange={({ currentTarget }) => change({ motion: currentTarget.checked })}
        />
      </label>
    </div>
  )
}

function RefreshRoster({ home, onNote }: { home: HomeContext; onNote: (note: string) => void }) {
  // What comes of the refresh is not shown beside this button: onNote carries it up to Settings,
  // and the connection card displays it. The button stays disabled while busy.
  const { busy, refresh } = useRosterRefresh(home, onNote)
  return (
    <div class="m-lanes">
      <button type="button" disabled={busy} onClick={refresh}>
        <Icon name="refresh" />
        <span class="m-grow">
          <b>{busy ? '正在刷新…' : '刷新电脑名单'}</b>
          <small>重新读取当前连接电脑的资料</small>
        </span>
      </button>
    </div>
  )
}
