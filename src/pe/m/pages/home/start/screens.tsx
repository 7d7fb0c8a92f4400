import { BrandMark } from '../../../../../kit/ui/brand-mark.tsx'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import type { HomePanel } from '../context.ts'
import { HomeTabBar } from '../frame/frame.tsx'

const LABELS: Readonly<Record<HomePanel, string>> = {
  home: '工作台',
  register: '课堂',
  class: '班级',
  training: '训练',
  records: '记录',
  me: '我的',
  tools: '所有工具',
}

/** Stands there while the app is asked whose phone this is. */
export const CheckingAccount = () => <Waiting title="正在核验账号" note="工作台正在启动，请稍候。" />

/** The same where the page shows at once which panel will open. */
export const LoadingPanel = ({ panel }: { panel: HomePanel }) => (
  <>
    <Waiting title={`正在载入${LABELS[panel]}`} note="正在检查账号和本机资料，请稍候。" />
    <HomeTabBar shown={panel} />
  </>
)

const Waiting = ({ title, note }: { title: string; note: string }) => (
  <main class="m-main home-start" aria-busy="true">
    <header class="m-row">
      <BrandMark />
      <b>澜跃</b>
    </header>
    <section class="m-card" role="status">
      <h2>{title}</h2>
      <p>{note}</p>
      <i />
      <i />
    </section>
  </main>
)

/** The app does not say who is signed in. */
export const AccountUnavailable = ({ onRetry }: { onRetry: () => void }) => (
  <main class="m-main">
    <section class="m-card" role="alert">
      <h2>账号状态暂时无法确认</h2>
      <p>请重新检查；手机资料仍保留。</p>
      <Button onPress={onRetry}>重新检查</Button>
      <Button look="ghost" href="account.html">
        查看我的账号
      </Button>
    </section>
  </main>
)

/** Below the reason why the home page could not be drawn. */
export const WaysOn = ({ onRetry }: { onRetry: () => void }) => (
  <section class="m-card">
    <h2>接下来可以这样处理</h2>
    <Button look="ghost" onPress={onRetry}>
      重新检查连接
    </Button>
    <Button look="ghost" href="connection.html">
      查看电脑连接
    </Button>
    <Button look="ghost" href="account.html">
      查看我的账号
    </Button>
  </section>
)
