import { useEffect, useState } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import type { HomeContext } from '../context.ts'
import { useHubNews } from '../frame/hub-news.ts'
import { sendQueue } from '../queue/sending.ts'
import { queueBreakdown, queueView } from '../queue/view.ts'

export interface ConnectionCardProps {
  home: HomeContext
  /** What came of the last try to send, or to read the roster. */
  note: string
  onNote: (note: string) => void
}

/** Among the settings: how the phone stands with the computer, and a way to send what waits. */
export function ConnectionCard({ home, note, onNote }: ConnectionCardProps) {
  const { config, classes, connection, hub } = home
  const [sending, setSending] = useState(false)
  useHubNews(home)
  const { mode, label } = connection.value
  // The hub fills the pill whenever the state changes, but not one that was drawn since.
  useEffect(() => hub.showState(label, mode === 'connected' ? 'ok' : ''), [hub, mode, label])

  const send = async () => {
    setSending(true)
    const outcome = await sendQueue(hub)
    setSending(false)
    onNote(outcome)
  }
  const view = home.sameTeacher()
    ? queueView({
        count: hub.queueCount(),
        breakdown: queueBreakdown(hub.queueSummary()),
        note,
        connection: label,
        config,
        classes: classes.length,
      })
    : { main: '正在核对账号和电脑连接', small: '', canSend: false }
  return (
    <>
      <button type="button" id="me-connection" onClick={() => home.openPage(home.connectionPage())}>
        <Icon name="computer" />
        <span class="m-grow">
          <span class="m-row">
            <b class="m-grow">连接电脑</b>
            <span class="m-state" id="m-state">
              连接中
            </span>
          </span>
          {view.main !== label && <small>{view.main}</small>}
          <small>{view.small}</small>
        </span>
      </button>
      {(view.canSend || sending) && (
        <div class="me-send">
          <Button busy={sending} onPress={send}>
            {sending ? '补传中' : '立即补传'}
          </Button>
        </div>
      )}
    </>
  )
}
