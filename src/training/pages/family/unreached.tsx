import { Notice } from '../../../kit/ui/status/notice.tsx'
import { RetryLink } from '../../widgets/retry-link.tsx'

/** What a parent's page says while it is `unreached`. */
export const Unreached = () => (
  <Notice tone="warn" action={<RetryLink />}>
    暂时没连上家长账号（网络或账号通道未响应）。网络恢复后会自动重试。
  </Notice>
)
