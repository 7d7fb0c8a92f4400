import { Button } from '../../../../../kit/ui/button.tsx'
import { Notice } from '../../../../../kit/ui/notice.tsx'
import { pageLink } from '../../../score-entry/page-link.ts'
import type { RollCallSession } from '../session.ts'

/** Stands there while a roll call of an earlier version of the page is unclear. */
export const LegacyNotice = ({ session, token }: { session: RollCallSession; token: string }) => (
  <Notice tone="warn">
    旧点名记录待核对：这份旧手机草稿没有原提交编号，可能已有点名请求在待传队列或电脑中。为避免重复点名，本页暂不能新提交。原草稿已保留，请查看旧待传记录并到原电脑核对。
    <span class="m-row">
      <Button look="small" href={pageLink('connection', { t: token })}>
        查看旧待传记录
      </Button>
      <Button look="small ghost" onPress={session.dropLegacy}>
        已核对，重新点名
      </Button>
    </span>
  </Notice>
)
