import { Button } from '../../../../kit/ui/controls/button.tsx'
import { leaveTraining } from '../../../page-kit/navigation/leave.ts'
import { usePageShow, useRouteQuery } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { roleOf } from '../role.ts'

/** No password is typed here: signing in is the affair of the phone app's account page. */
export function PasswordLogin() {
  const services = useTraining()
  const role = roleOf(useRouteQuery())

  function openAccountPage(): void {
    if (services.host.hasHostAccountBridge()) void leaveTraining(services, `/pe/m/account.html#${role}`)
    else services.overlays.toast('请在最新版澜跃APP内登录')
  }
  usePageShow(openAccountPage)

  return (
    <div class="m-main">
      <p>在澜跃APP账号页完成登录、注册、找回与学校选择。</p>
      <Button onPress={openAccountPage}>打开账号页</Button>
    </div>
  )
}
