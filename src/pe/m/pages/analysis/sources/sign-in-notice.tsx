import { Button } from '../../../../../kit/ui/button.tsx'
import { Notice } from '../../../../../kit/ui/notice.tsx'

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
