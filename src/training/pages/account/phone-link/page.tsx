/*
 * Shows either the phone-link form or, once linked, the masked number and a way onward. The
 * linking object belongs to one token: it reads the status as soon as it is in place and is closed
 * when the token changes or the page goes. The route to continue to comes from the address, after
 * `onwardRoute` has checked it.
 */
import { useLayoutEffect, useMemo } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useRouteQuery } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { PhoneLinkForm } from './form.tsx'
import { createPhoneLinking, maskedPhone, onwardRoute } from './session.ts'

const HOME = '/pages/home/index'

export function PhoneLink() {
  useRequireAuth()
  const services = useTraining()
  const route = onwardRoute(useRouteQuery().get('returnTo'))
  const token = services.identity.signedIn.token.value
  // The token is a key so that another coach gets an empty form, not the number and password typed
  // before.
  const linking = useMemo(() => createPhoneLinking(services), [services, token])
  const { linked, phone } = linking.view.value

  useLayoutEffect(() => {
    void linking.readStatus()
    // Closing the old object makes its late replies count for nothing while the new one reads its
    // own status.
    return linking.close
  }, [linking])

  // Once the coach has changed, the return route no longer applies, so the app starts again from
  // home. Home itself is also relaunched rather than put in this page's place.
  const goOn = () =>
    linking.current() && route !== HOME
      ? services.navigation.replaceTraining(route)
      : services.router.relaunch(HOME)

  return (
    <div class="m-main">
      <h2 class="m-bigtitle">{linked ? '已关联澜跃平台' : '把训练资料接到澜跃'}</h2>
      <p class="m-muted">
        这个手机号将与澜跃平台直接关联。以后在澜跃手机 APP
        或电脑客户端登录同一手机号，即可选择原学校，接收有权访问的训练资料。
      </p>
      {linked ? (
        <>
          <Notice tone="ok">{`已关联手机号：${maskedPhone(phone)}`}</Notice>
          <p>
            双方原记录已保留。在澜跃用同一手机号登录、选择原学校，即可在电脑「训练队 →
            青禾练伴」和手机「训练」查看、修改同一份资料。
          </p>
          <Button onPress={goOn}>继续使用青禾练伴</Button>
          <p class="m-muted">
            尚未使用澜跃时，资料继续保存在青禾练伴。电脑已有本机队伍保持原样，接入时先核对重复学生。未提交的计时和草稿请先保存。
          </p>
        </>
      ) : (
        <PhoneLinkForm linking={linking} />
      )}
    </div>
  )
}
