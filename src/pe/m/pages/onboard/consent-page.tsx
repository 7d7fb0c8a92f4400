import { useLayoutEffect, useRef, useState } from 'preact/hooks'
import type { Env } from '../../../../kit/env/env.ts'
import { BrandMark } from '../../../../kit/ui/brand-mark.tsx'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { type FirstStart, keepFirstStart } from '../../shell/app/first-start.ts'
import './onboard.css'

const choices: readonly { value: FirstStart; label: string; note: string }[] = [
  { value: 'computer', label: '已有电脑名单', note: '先登录，再连接电脑并读取名单' },
  {
    value: 'local',
    label: '手机先上课',
    note: '首次联网验证教师账号后，建本机班级和名单；不自动上传',
  },
  { value: 'legacy', label: '已有旧资料', note: '先预览来源和归属，确认后再处理' },
]

/** What becomes of a teacher's data, and what the teacher wants to begin with. */
export function ConsentPage({ env, onAgreed }: { env: Env; onAgreed: () => void }) {
  const [choice, choose] = useState<FirstStart>('computer')
  const [agreed, agree] = useState(false)
  const [failed, setFailed] = useState(false)
  const status = useRef<HTMLParagraphElement>(null)
  useLayoutEffect(() => {
    if (failed) status.current?.scrollIntoView({ block: 'nearest' })
  }, [failed])

  const start = () => {
    try {
      keepFirstStart(env, choice)
    } catch {
      setFailed(true)
      return
    }
    onAgreed()
  }
  return (
    <main class="m-main onboard">
      <header class="m-row">
        <BrandMark />
        <div>
          <h1 class="m-bigtitle">澜跃</h1>
          <small>体育老师的好帮手</small>
        </div>
      </header>
      <section class="m-card">
        <h2>本地数据与使用确认</h2>
        <p>
          <b>本机教学：</b>
          教学班名单和课堂登记优先保存在本机；未配对资料不会自动迁移，补传后仍须在电脑核对，训练不会自动上传课堂资料。
        </p>
        <p>
          <b>训练与家长功能：</b>登录后，相关功能按账号权限使用云服务。
        </p>
        <p>
          <b>开始使用前，请确认你已理解以上数据处理方式。</b>
        </p>
      </section>
      <p class="m-muted">选一个起点。进入后仍可在“我的”切换做法；旧资料先核对账号和学校归属。</p>
      <div class="m-lanes" role="radiogroup" aria-label="首次使用起点">
        {choices.map(({ value, label, note }) => (
          <label key={value} class={value === choice ? 'on' : ''}>
            <input
              type="radio"
              name="first-start"
              value={value}
              checked={value === choice}
              onChange={() => choose(value)}
            />
            <span class="m-grow">
              <b>{label}</b>
              <small>{note}</small>
            </span>
          </label>
        ))}
      </div>
      <label class="m-row onboard-consent">
        <input
          type="checkbox"
          checked={agreed}
          onChange={({ currentTarget }) => {
            agree(currentTarget.checked)
            setFailed(false)
          }}
        />
        我已阅读并同意以上说明
      </label>
      <div role="alert">
        {failed && (
          <p class="m-strip bad" ref={status}>
            无法保存首次使用设置。请检查本机存储空间和本地存储权限，再点下方按钮重试。请勿清空工作台资料。
          </p>
        )}
      </div>
      <footer class="m-foot">
        <Button disabled={!agreed} onPress={start}>
          {!agreed ? '请先阅读并勾选上方说明' : failed ? '重新保存并继续' : '我已了解，开始使用'}
        </Button>
      </footer>
    </main>
  )
}
