/*
 * Shows the given sentence in a notice whose button leads to the account page.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'

export const SignInNotice = ({ children }: { children: string }) => (
  <Notice
    action={
      <Button look="small ghost" href="account.html">
        去登录
      </Button>
    }
  >
    {children}
  </Notice>
)
