/*
 * Draws the connection page from the signals of one ConnectionPage object and sends the teacher's
 * taps back to its methods. Components read those signals while rendering, so a change of view,
 * work or panel draws them again without state being passed down. The one state kept here is which
 * message has been read. That decides whether the last message lies in view or rests at the page's
 * end.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import '../../../../kit/ui/controls/field.css'
import './connection.css'
import { Question } from '../../../../kit/ui/layers/question.tsx'
import type { Message } from './messages.ts'
import type { ConnectionPage } from './session.ts'
import { Strip } from './strip.tsx'
import { OldDataCard } from './transfers/old-data-card.tsx'
import { TransferCards } from './transfers/transfer-cards.tsx'

/** The page's content under its header. */
export const Page = ({ page }: { page: ConnectionPage }) => (
  <>
    <StatusCard page={page} />
    <PairPanel page={page} />
    <Lists page={page} />
    <section id="receipt-workspace" hidden />
    <div>
      <TextButton onPress={() => page.panel.toggle(!page.view.value.paired)}>
        {page.view.value.paired ? '换一台电脑（重新扫码）' : '扫不了码？粘贴电脑地址'}
      </TextButton>
    </div>
    <TransferCards transfers={page.transfers} />
    <OldDataCard transfers={page.transfers} />
    <p class="m-muted m-row">
      <Icon name="lock" />
      手机登记不等于公开上云
    </p>
    <LastMessage page={page} />
    <Question />
  </>
)

function StatusCard({ page }: { page: ConnectionPage }) {
  const { title, status, connected, canReconnect, hint } = page.view.value.card
  const work = page.work.value
  // Work of any kind but connect shows on this button as busy. While connecting it is merely
  // disabled, because the pairing form shows that progress itself. With no work it can be pressed.
  const busy = work !== undefined && work !== 'connect'
  return (
    <section class="m-card">
      <div class="m-row">
        <Icon name="computer" />
        <div class="m-grow">
          <h2 id="connection-title">{title}</h2>
          <small id="connection-status" role="status" class={connected && 'connected'}>
            {status}
          </small>
        </div>
      </div>
      {hint && <p id="connection-hint">请确认：手机和电脑连的是同一个 WiFi，电脑上的澜跃开着。</p>}
      {canReconnect && (
        <Button
          id="refresh"
          icon={busy ? undefined : 'refresh'}
          busy={busy}
          disabled={work === 'connect'}
          onPress={page.reconnect}
        >
          重新连接
        </Button>
      )}
    </section>
  )
}

function PairPanel({ page }: { page: ConnectionPage }) {
  const { panel, work } = page
  const { open, paste, address, feedback, calls } = panel.state.value
  // The section stays in the document and is just hidden when closed, so this ref is filled even
  // before the panel first opens.
  const place = useRef<HTMLElement>(null)
  // Runs once the panel is no longer hidden and before the browser paints, so it is not seen
  // jumping.
  useLayoutEffect(() => {
    // The count starts at 0, which keeps the page from scrolling on load. It is a counter and not
    // a flag, so asking for a panel that is already open (1 to 2) scrolls there again.
    if (calls > 0) place.current?.scrollIntoView({ block: 'nearest' })
  }, [calls])
  const connecting = work.value === 'connect'
  return (
    <section class="m-block" id="pair-panel" ref={place} hidden={!open}>
      <Button id="qr-open" icon="qr_code_scanner" look={paste ? 'ghost' : 'main'} onPress={panel.scan}>
        扫码连接电脑
      </Button>
      {feedback && (
        <p class={`m-strip ${feedback.tone}`} id="scan-feedback" role="status">
          <span>{feedback.text}</span>
        </p>
      )}
      <p class="m-muted">
        连接顺序：同账号同学校 → 核对本机编号 → 手机允许 → 开启连接。在电脑上打开澜跃
        →「手机登记」扫码，手机和电脑要连同一个 WiFi。
      </p>
      {paste && (
        <form
          id="pair-paste"
          class="m-block"
          onSubmit={(event) => {
            // A native submit would load the page anew and lose its state.
            event.preventDefault()
            void page.connect()
          }}
        >
          <label for="computer-url">粘贴电脑地址</label>
          <input
            class="m-input"
            id="computer-url"
            inputMode="url"
            autocomplete="off"
            placeholder="粘贴电脑“手机登记”的完整地址"
            value={address}
            onInput={(event) => panel.type(event.currentTarget.value)}
          />
          <Button
            id="pair-submit"
            busy={connecting}
            disabled={!connecting && work.value !== undefined}
            onPress={page.connect}
          >
            {connecting ? '正在连接…' : '连接这台电脑'}
          </Button>
        </form>
      )}
    </section>
  )
}

/**
 * Refreshing the roster waits for any work under way, connecting included, while the two ways into
 * the lists stay open throughout.
 */
function Lists({ page }: { page: ConnectionPage }) {
  const { roster, records } = page.view.value
  return (
    <section class="m-lanes">
      <a id="classes-open" href={page.classesAddress()}>
        <Icon name="groups" />
        <span class="m-grow">
          班级数据
          <small id="mirror-time">{roster.text}</small>
        </span>
        <span aria-hidden="true">›</span>
      </a>
      <div>
        <span class="m-grow">
          <small id="roster-state" role="status">
            {roster.note}
          </small>
        </span>
        <button
          type="button"
          class="m-link"
          id="roster-refresh"
          disabled={page.work.value !== undefined}
          onClick={page.refreshRoster}
        >
          {roster.refresh}
        </button>
      </div>
      <button type="button" id="pending-open" onClick={page.openRecords}>
        <Icon name="inventory_2" />
        <span class="m-grow">
          我的登记
          <small id="pending-count">{records}</small>
        </span>
        <span aria-hidden="true">›</span>
      </button>
    </section>
  )
}

/** Time to read a message before it makes room for what it lies over. */
const READING_MS = 8000

/** What came of the last step: at first in view wherever the page stands, then at its end. */
function LastMessage({ page }: { page: ConnectionPage }) {
  const message = page.message.value
  // Compared by identity and not by text: the same words in a new message object count as unread.
  // Both start undefined when there is no message, so an empty strip does not lie over the page.
  const [read, setRead] = useState<Message>()
  // Runs anew for each message, which gives each one its full 8 seconds.
  useEffect(() => {
    const done = () => setRead(message)
    const timer = setTimeout(done, READING_MS)
    // Whoever taps on has seen it, and wants to see what comes of that.
    document.addEventListener('click', done)
    // An old timer left running could bring back a message that was already read. Say A comes at 0
    // s, B at 2 s, and a tap at 3 s marks B as read: at 8 s the timer of A would set read to A,
    // and B would lie in view again.
    return () => {
      clearTimeout(timer)
      document.removeEventListener('click', done)
    }
  }, [message])
  return (
    <div class={message === read ? undefined : 'in-view'}>
      <Strip id="connection-message" message={message} />
    </div>
  )
}
