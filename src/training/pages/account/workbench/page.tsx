/*
 * Explains how to link the computer workbench, as fixed text, and loads the user's schools if that
 * has not yet happened.
 */
import { useLayoutEffect } from 'preact/hooks'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useTrainingStore } from '../../../use-training.ts'

/**
 * Each text is also the key of its list item, so no two may be alike; the numbers shown come from
 * the order.
 */
const STEPS = [
  '电脑登录澜跃，选择原学校',
  '打开「训练队 → 青禾练伴 → 连接小程序」',
  '用本页扫一扫，核对教师和学校后确认',
]

export function Workbench() {
  useRequireAuth()
  const store = useTrainingStore()
  // Asks only with a token and an empty list. `peek` leaves the component unsubscribed, so a list
  // that is emptied later does not start another fetch from here.
  useLayoutEffect(() => {
    if (store.token.peek() && store.schools.peek().length === 0) void store.fetchMySchools()
  }, [store])

  return (
    <div class="m-main">
      <h2 class="m-bigtitle">
        <small>训练队 · 云同步</small>
        关联工作台
      </h2>
      <section class="m-block">
        <SectionHead title="连接步骤" />
        <ol class="m-lanes">
          {STEPS.map((step, place) => (
            <li key={step}>
              <span class="m-num">{place + 1}</span>
              {step}
            </li>
          ))}
        </ol>
      </section>
      <Card title="请用青禾练伴微信小程序扫码">
        <p>
          电脑登录后打开「训练队 → 青禾练伴 → 连接小程序」，在微信小程序中确认连接。手机 APP
          仍使用其原有的电脑连接入口。
        </p>
      </Card>
      <p class="m-muted">
        连接后使用原学校、原学生的已提交资料。首次关联不同登录方式时需要核对本人账号；未提交的计时和草稿请先保存。
      </p>
    </div>
  )
}
