import { render } from 'preact'
import type { Env } from '../../../../kit/env/env.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { createQueueNotices, type NoticeDeps, type QueueNotice } from './queue-notices.ts'

export interface QueueBar {
  /** Says what the teacher has to do about records on the phone, or hides the bar. */
  paint(): Promise<void>
}

export function createQueueBar(
  env: Pick<Env, 'local' | 'clock'>,
  page: Document | undefined,
  hub: NoticeDeps,
): QueueBar {
  const notices = createQueueNotices(env, hub)
  const bar: QueueBar = {
    async paint() {
      const place = page?.getElementById('m-queuebar')
      if (!place) return
      const notice = notices.current()
      const dismiss = () => {
        if (notice) notices.dismiss(notice)
        void bar.paint()
      }
      place.hidden = !notice
      render(
        notice ? <Notice {...notice} token={hub.pairs.navigationToken()} onKnown={dismiss} /> : null,
        place,
      )
    },
  }
  return bar
}

const Notice = ({
  text,
  held,
  refused,
  stranded,
  token,
  onKnown,
}: QueueNotice & { token: string; onKnown: () => void }) => (
  <>
    <span>{text}</span>
    <div class="m-row">
      {(refused || stranded.length > 0) && (
        <Button look="small ghost" onPress={onKnown}>
          知道了
        </Button>
      )}
      {held && (
        <Button look="small" href={`connection.html${token && `?t=${encodeURIComponent(token)}`}`}>
          去处理
        </Button>
      )}
    </div>
  </>
)

/** The place for the queue bar: once in a page, at the top of its content. */
export const QueueBarPlace = () => (
  <div class="m-queuebar" id="m-queuebar" role="status" aria-live="polite" hidden />
)
