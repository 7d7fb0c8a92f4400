/*
 * Shows the parent's training messages and the switch for notifications on this device. The state
 * lives in the inbox, whose `shown` and `busy` are read during render so that the page redraws
 * when they change. Messages are cleared when the page hides and loaded when it shows, except
 * while a system question covers the page during work under way. Buttons that start inbox work are
 * disabled while `busy`, so two pieces of work are not begun from here at once.
 */
import { useLayoutEffect, useMemo, useRef } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { PARENT_HOME } from '../../../routes/route-classes.ts'
import { usePageHide, usePageShow } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { useOnceReached } from '../parent-scope.ts'
import { createInbox } from './session.ts'

export function Notifications() {
  const services = useTraining()
  // One inbox for as long as `services` stays the same; a new one on each render would lose the
  // messages and the work under way.
  const inbox = useMemo(() => createInbox(services), [services])
  const { messages, push, line, unreached = false } = inbox.shown.value
  const busy = inbox.busy.value

  // The system's question about notifications hides the page, and the switch must go on behind it.
  const asked = useRef(false)
  usePageHide((cause) => {
    // Set anew on each hide, so an earlier question cannot leave it true. `peek` reads the signal
    // without subscribing to it. A hide for another cause, or with nothing under way, clears the
    // inbox.
    asked.current = cause === 'glance' && inbox.busy.peek()
    if (!asked.current) inbox.clear()
  })
  usePageShow((cause) => {
    // Coming back from such a question must not start a load, since the switch is still at work
    // and the messages were not cleared. Any other show loads afresh.
    if (cause !== 'glance' || !asked.current) void inbox.load()
  })
  // The effect does nothing but return `inbox.clear` as its cleanup, so messages are cleared on
  // unmount and when the inbox is replaced. It is handed over without its object, as `load` is
  // below, so neither may rely on `this`.
  useLayoutEffect(() => inbox.clear, [inbox])
  useOnceReached(unreached, inbox.load)

  return (
    <div class="m-main">
      <SectionHead title="训练消息">
        <Button look="small ghost" disabled={busy} onPress={inbox.load}>
          {busy ? '处理中…' : '刷新消息'}
        </Button>
      </SectionHead>
      <p class="m-muted">显示最近30天的50条消息。考勤、成绩和请假审批详情，请先选择孩子再查看对应记录。</p>
      {line && <Notice>{line}</Notice>}
      {messages.length > 0 && (
        <div class="m-lanes">
          {messages.map(({ id, message, createdAt, readAt }) => (
            <ListRow key={id} title={message} note={new Date(createdAt).toLocaleString()}>
              <Button
                look="small ghost"
                disabled={busy || Boolean(readAt)}
                onPress={() => inbox.markRead(id)}
              >
                {readAt ? '已读' : '标为已读'}
              </Button>
            </ListRow>
          ))}
        </div>
      )}
      <Button onPress={() => services.navigation.navigateTraining(PARENT_HOME)}>查看孩子</Button>
      <section class="m-card">
        <h2>本机通知设置</h2>
        <Button
          look="ghost"
          icon="notifications"
          disabled={busy || !push.configured}
          onPress={inbox.switchPush}
        >
          {busy ? '处理中…' : push.enabled ? '关闭本机通知' : '开启本机通知'}
        </Button>
        {!push.configured && <p class="m-muted">通知平台尚未配置，可先在这里查看消息。</p>}
      </section>
    </div>
  )
}
