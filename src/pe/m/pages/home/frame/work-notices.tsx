/*
 * Shows a sheet with either one row about records waiting to be sent, which leads to the
 * connection page, or a note that there is nothing to do.
 */
import { Sheet } from '../../../../../kit/ui/layers/sheet.tsx'
import { EmptyState } from '../../../../../kit/ui/status/empty-state.tsx'
import type { HomeContext } from '../context.ts'
import { queueBreakdown } from '../queue/view.ts'
import { EntryRow } from './entry-row.tsx'
import { useHubNews } from './hub-news.ts'

/** What the teacher should look at, with the way there. */
export function WorkNotices({ home, onClose }: { home: HomeContext; onClose: () => void }) {
  // The hub's counts are plain calls and not signals, so this hook is what redraws the sheet when
  // they change.
  useHubNews(home)
  const { hub, config } = home
  // Stands in when the queue holds records but the breakdown has no text for them. For another
  // teacher both stay empty.
  const held = home.sameTeacher() && hub.queueCount() > 0 ? '手机登记有待核对记录' : ''
  const notice = (home.sameTeacher() && queueBreakdown(hub.queueSummary())) || held
  return (
    <Sheet title="工作提醒" cancel="关闭" onClose={onClose}>
      <p class="m-muted">手机里待发送的记录</p>
      {notice ? (
        <div class="m-lanes">
          <EntryRow
            icon="phonelink_ring"
            title={notice}
            note="查看目标电脑和记录去向"
            onPress={() => {
              onClose()
              home.openPage(home.connectionPage())
            }}
          />
        </div>
      ) : (
        <EmptyState
          icon="notifications"
          title="暂无工作提醒"
          hint={config.__local ? '登记仍保留在手机，待传状态会显示在这里。' : '待传记录会显示在这里。'}
        />
      )}
    </Sheet>
  )
}
