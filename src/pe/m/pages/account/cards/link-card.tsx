import { Button } from '../../../../../kit/ui/controls/button.tsx'
import type { AccountPage } from '../session.ts'
import type { LinkView } from '../view.ts'
import { MoreSettings } from './pieces.tsx'

/** The ways in for an account from before the passwords. It unfolds by itself while a code waits. */
export const LinkCard = ({ page: { account, password }, link }: { page: AccountPage; link: LinkView }) => (
  <MoreSettings id="link-card" open={link.pending}>
    <div class="m-block">
      <p class="m-muted">新老师直接用手机号登录或注册即可，以下入口仅在沿用旧「远航教管」账号时使用。</p>
      <Button look="ghost" onPress={() => password.navigate('bind')}>
        旧账号绑定手机号
      </Button>
      <p class="m-muted">也可生成关联码，经小程序确认登录。</p>
      <p id="link-code">{link.code ?? '——'}</p>
      <p id="link-expiry" class="account-links" hidden={!link.expiry}>
        {link.expiry}
      </p>
      <Button
        id="link-button"
        look="ghost"
        disabled={!link.canStart}
        onPress={() => account.ask('startLink')}
      >
        生成关联码
      </Button>
      <p id="link-hint" class="m-muted" role="status">
        {link.hint}
      </p>
      {link.pending && (
        <Button
          id="cancel-link-button"
          look="ghost"
          disabled={account.signingOut.value}
          onPress={account.signOut}
        >
          取消本次关联
        </Button>
      )}
    </div>
  </MoreSettings>
)
