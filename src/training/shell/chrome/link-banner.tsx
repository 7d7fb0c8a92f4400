/*
 * Shows a notice while the account link is in a phase that has a text: plain while linking, with a
 * button to the account page when blocked, and with a retry link otherwise.
 */
import { Button } from '../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../kit/ui/status/notice.tsx'
import type { HostLinkState } from '../../identity/link/status.ts'
import { useTraining } from '../../use-training.ts'
import { RetryLink } from '../../widgets/retry-link.tsx'

/**
 * A phase left out here has no banner. The body's banner class is decided by these same keys, so
 * adding one affects both.
 */
export const LINK_BANNER_TEXTS: Partial<Record<HostLinkState['phase'], string>> = {
  linking: '正在连接教师账号…',
  retrying: '暂时没连上教师账号（网络或账号通道未响应）。已填写的内容保留，网络恢复后会自动重试。',
  offline: '当前是本机计时模式，未联网核对身份。网络恢复后会自动重新连接，已计的时间不会丢。',
  blocked: '教师账号未登录或已过期，请返回账号页重新登录；已填写的内容保留在本机。',
}

export function LinkBanner() {
  const { host, navigation } = useTraining()
  const { phase, attempt } = host.linkState.value
  const text = LINK_BANNER_TEXTS[phase]
  if (!text) return null

  // Drafts are saved before the account page is asked for, so the save does not depend on how that
  // call ends.
  function openAccount(): void {
    navigation.saveDraftsNow()
    void host.openNativeAccount()
  }
  const blocked = phase === 'blocked'
  const toAccount = (
    <Button look="small" onPress={openAccount}>
      返回账号
    </Button>
  )
  return (
    <div class="training-link-banner" data-link-phase={phase}>
      {phase === 'linking' ? (
        <Notice>{text}</Notice>
      ) : (
        <Notice tone={blocked ? 'bad' : 'warn'} action={blocked ? toAccount : <RetryLink />}>
          {attempt > 0 && !blocked ? `${text}（已重试 ${attempt} 次）` : text}
        </Notice>
      )}
    </div>
  )
}
