/*
 * Draws the notices about the link to the teacher's account, following `host.linkState`. A blocked
 * link leads back to the account page; in other phases there is a retry button, disabled while a
 * link is being made. `NoWorkbench` uses the same layout without a button.
 */
import type { ComponentChildren } from 'preact'
import { BrandMark } from '../../../kit/ui/brand-mark.tsx'
import { useTraining } from '../../use-training.ts'
import { DeskButton } from '../widgets/button.tsx'

export function ConnectCard() {
  const { host } = useTraining()
  // Reading `value` while drawing subscribes the card, so it follows each change of phase or
  // attempt.
  const { phase, attempt } = host.linkState.value
  if (phase === 'blocked') {
    return (
      <Notice
        title="教师账号已退出或已过期"
        text="电脑端不再显示手机身份选择页。请回账号页登录后，再打开训练空间。"
      >
        <DeskButton kind="primary" label="返回账号" onClick={host.openNativeAccount} />
      </Notice>
    )
  }
  // `idle` is treated like `linking`, so the retry button is disabled in that phase too.
  const linking = phase === 'linking' || phase === 'idle'
  return (
    <Notice
      title={linking ? '正在连接教师账号' : '正在核对教师账号'}
      text="使用原生账号桥静默换取训练会话，成功后直接进入桌面总览。"
    >
      <DeskButton
        kind="primary"
        label={linking ? '连接中…' : '立即重试'}
        disabled={linking}
        onClick={host.retryLinkNow}
      />
      <small>
        连接状态：{phase}
        {attempt > 0 && ` · 已重试 ${attempt} 次`}
      </small>
    </Notice>
  )
}

export const NoWorkbench = () => (
  <Notice
    title="请从澜跃体育工作台打开训练空间"
    text="当前页面不是电脑工作台内的训练标签，无法读取原生教师账号。"
  />
)

const Notice = ({ title, text, children }: { title: string; text: string; children?: ComponentChildren }) => (
  <div class="desk-connect">
    <section>
      <BrandMark />
      <small>澜跃 · 训练工作台</small>
      <h1>{title}</h1>
      <p>{text}</p>
      {children}
    </section>
  </div>
)
