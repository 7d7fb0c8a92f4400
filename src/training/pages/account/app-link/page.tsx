/*
 * Lets someone link this device as a teacher or a parent, by password login, by the phone app's
 * own account or by a code confirmed elsewhere. The page only draws `linking.view` and passes
 * presses on; attempts, timers and stored identity belong to the linking object. That object is
 * made once, tries the automatic link when the page is set up and is stopped when the page goes.
 */
import { useLayoutEffect, useMemo } from 'preact/hooks'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Notice, Wait } from '../../../../kit/ui/status/notice.tsx'
import { leaveTraining, TRAINING_MENU } from '../../../page-kit/navigation/leave.ts'
import { usePageHide, useRouteQuery } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { Switch } from '../../../widgets/switch.tsx'
import { createLinking } from './session.ts'
import { linkedAs } from './stored-identity.ts'
import './app-link.css'

/**
 * The keys are handed to `chooseRole` as they are, so they must be valid `AppRole` values.
 */
const ROLES = [
  { key: 'teacher', label: '教师' },
  { key: 'parent', label: '家长' },
] as const

export function AppLink() {
  const services = useTraining()
  const query = useRouteQuery()
  // Must outlive a single render: a new object would lose the code on show and the poll that waits
  // for it. The query is read only when the object is made, so it is not among the keys.
  const linking = useMemo(() => createLinking(services, query), [services])
  const { role, automatic, code, busy, message } = linking.view.value

  useLayoutEffect(() => {
    // Can be called for either role, since it returns at once for a parent or without the phone
    // app's bridge.
    void linking.linkAutomatically()
    // Clears the poll or relaunch timer and outdates pending replies, so none of them can navigate
    // after the page has gone.
    return linking.stop
  }, [linking])
  // The code is confirmed in another app, so a glance away must not end the wait.
  usePageHide((cause) => cause === 'page' && linking.startOver())

  // The return route is encoded because it may carry a query of its own, whose `&` would otherwise
  // split this one.
  const signInByPassword = () =>
    services.router.relaunch(
      `/packages/passwordLogin/index?role=${role}&returnTo=${encodeURIComponent(linking.returnTo)}`,
    )

  return (
    <div class="m-main">
      <p class="m-muted">身份来自手机号密码登录，或在小程序中的确认。</p>
      <Switch options={ROLES} chosen={role} onChoose={linking.chooseRole} />
      <Button onPress={signInByPassword}>手机号密码登录</Button>
      <p class="m-muted">旧账号仍可用关联码经小程序确认（可选）</p>
      {automatic && role === 'teacher' ? (
        <Wait>正在使用本机教师账号自动关联…</Wait>
      ) : (
        <>
          {code && <p class="app-link-code">{code}</p>}
          <Button look="ghost" busy={busy} onPress={linking.linkByCode}>
            {code ? '重新生成关联码' : '生成关联码'}
          </Button>
        </>
      )}
      {message && <Notice>{message}</Notice>}
      <div class="app-link-ways">
        {linkedAs(services) && (
          <button type="button" class="m-link app-link-out" onClick={linking.signOut}>
            退出并撤销当前设备
          </button>
        )}
        <TextButton onPress={() => leaveTraining(services, TRAINING_MENU)}>返回澜跃</TextButton>
      </div>
    </div>
  )
}
