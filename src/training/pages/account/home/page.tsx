/*
 * Draws the welcome page and decides where a visitor goes from it. Whenever the page is shown,
 * `moveOnIfKnown` may send a known coach onward, so the rest serves those who remain. The coach
 * buttons need the consent tick, then run `coachStart` in a write slot and open the route it
 * returns. Feature rows and bottom tabs share `enter`, which asks for a sign-in instead. An invite
 * in the address is passed to both session calls, so it can lead to the school page.
 */
import { useState } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { TickBox } from '../../../../kit/ui/controls/tick-box.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { usePageScope } from '../../../page-kit/scope.ts'
import { useWrite } from '../../../page-kit/use/write.ts'
import { PARENT_HOME } from '../../../routes/route-classes.ts'
import { usePageShow, useRouteQuery } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import logo from './logo.svg?url'
import { coachStart, isSignedIn, moveOnIfKnown } from './session.ts'
import track from './track.svg?url'
import './home.css'

/**
 * Each row is icon, title, note and route, read by position when drawn. The title is also the list
 * key, so it must be unique.
 */
const FEATURES = [
  ['group_work', '我的队伍', '田径 / 篮球 / 足球 · 分队管理', '/pages/teams/index'],
  ['timer', '智能打卡', '毫秒级成绩记录', '/pages/attendance/index'],
  ['grid_view', '训练工具台', '秒表 · 对抗赛 · 热区 · 战术板', '/pages/training/index'],
  ['calendar_month', '训练计划', '电脑端规划 · 一键同步', '/packages/plans/index'],
  ['family_restroom', '家长互通', '训练报告实时同步', PARENT_HOME],
] as const

/**
 * The buttons show only the icon, so the label here is the one name a screen reader gets. The
 * route is the list key and must not repeat.
 */
const TABS = [
  ['timer', '打卡', '/pages/attendance/index'],
  ['sports', '训练', '/pages/training/index'],
  ['bar_chart', '成绩', '/pages/scores/index'],
  ['group', '队伍', '/pages/teams/index'],
  ['account_circle', '我的', '/pages/profile/index'],
] as const

export function Home() {
  const services = useTraining()
  const { navigation, overlays, router } = services
  const invite = useRouteQuery().get('invite')
  // No extra keys are given, so the outcome of a start is dropped only when the page's scope
  // changes or the page goes.
  const starting = useWrite(usePageScope())
  // The tick lives in the component alone, so it starts empty whenever the page is built again.
  const [consent, setConsent] = useState(false)
  // Runs on every show, not just the first, so a coach who comes back with a token by then is
  // moved on.
  usePageShow(() => void moveOnIfKnown(services, invite))

  // Shared by the coach's role button and the main button, so both obey the same consent check.
  async function start(): Promise<void> {
    if (!consent) return overlays.toast('请先阅读并勾选同意协议')
    const outcome = await starting.run(() => coachStart(services, invite))
    // Two results pass without a word: no outcome at all, when the page or scope has changed, and
    // a success without a route, when the coach has already been sent to link an account. Opening
    // something then would pull them away from it.
    if (outcome?.ok === false) overlays.toast(failureText(outcome.error, '登录失败'))
    // Nothing here needs saving, and the vault of the new link may still be opening.
    else if (outcome?.value) await router.open(outcome.value)
  }

  function enter(route: string): void {
    // Needs both a token and a current school; a coach with a token but no school gets the toast
    // too.
    if (isSignedIn(services)) void navigation.navigateTraining(route)
    else overlays.toast('请先点击「进入管理」登录')
  }

  // 'privacy' is the value the agreement page looks for; 'user' reaches the user agreement as its
  // default.
  const read = (type: string) => navigation.navigateTraining(`/packages/agreement/index?type=${type}`)

  return (
    <div class="m-main welcome">
      <p class="m-row">
        <img src={logo} alt="" width={38} height={38} />
        <b>青禾练伴</b>
      </p>
      <h1 class="m-bigtitle">让训练数据发光</h1>
      <section class="m-card">
        <p class="m-muted">请选择身份</p>
        <div class="welcome-roles">
          <Button look="small ghost" onPress={() => navigation.navigateTraining(PARENT_HOME)}>
            我是家长
          </Button>
          <Button look="small" onPress={start}>
            我是教练员
          </Button>
        </div>
      </section>
      <section class="m-card welcome-console">
        <p class="welcome-caption">
          <Icon name="sports" />
          教练工作台
        </p>
        <h2>
          教练的一站式
          <br />
          训练控制台
        </h2>
        <img src={track} alt="" />
      </section>
      <div class="m-lanes">
        {FEATURES.map(([icon, title, note, route]) => (
          <ListRow key={title} icon={icon} title={title} note={note} onPress={() => enter(route)} />
        ))}
      </div>
      <Button busy={starting.busy} onPress={start}>
        进入管理
      </Button>
      <div class="welcome-consent">
        <TickBox ticked={consent} onTick={setConsent}>
          已阅读并同意{' '}
        </TickBox>
        <TextButton onPress={() => read('user')}>用户协议</TextButton>
        {' 与 '}
        <TextButton onPress={() => read('privacy')}>隐私政策</TextButton>
      </div>
      <nav class="m-foot welcome-bar" aria-label="青禾练伴">
        <button type="button" aria-label="首页" aria-current="page">
          <Icon name="grid_view" />
        </button>
        {TABS.map(([icon, label, route]) => (
          <button key={route} type="button" aria-label={label} onClick={() => enter(route)}>
            <Icon name={icon} />
          </button>
        ))}
      </nav>
    </div>
  )
}
