/*
 * Draws the to-dos that the computer holds, each with a button to tick it off from the phone.
 * Everything shown comes from `session.computer`: the mirror gives the notice and the words for an
 * empty list, and `rows` pairs each to-do with the status of its tick. A press calls `complete`,
 * and its outcome returns through the same rows as a new button label or a reason for refusal.
 */
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { keepStill } from '../../../../kit/ui/layout/keep-still.ts'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { isTimed } from './list.ts'
import type { TodoSession } from './session.ts'

/**
 * Labels for a tick that has a status. Both null and undefined show the plain label instead, but
 * only null leaves the button enabled, and then only while no other tick is being submitted.
 */
const STATES = { pending: '待电脑确认', failed: '需核对', committed: '已完成' }

export function ComputerList({ session: { computer } }: { session: TodoSession }) {
  const { summary, tone, empty } = computer.mirror.value
  // The layout effect hands this element to `keepStill` before the browser paints, and returns
  // `stop` as the cleanup for when the list goes.
  const list = useRef<HTMLDivElement>(null)
  // Each tick is a record that comes into the lists above, and leaves them when the computer has booked it.
  useLayoutEffect(() => (list.current ? keepStill(list.current).stop : undefined), [])
  return (
    <section class="m-block" aria-label="电脑端待办">
      <SectionHead title="电脑端待办" />
      <Notice tone={tone}>{summary}</Notice>
      <div class="m-lanes todo-ticks" ref={list}>
        {empty && <p class="m-muted">{empty}</p>}
        {computer.rows.value.map(({ todo, status }) => (
          <div key={`${todo.id} ${todo.version}`}>
            <span class="m-grow">
              {todo.title || '未命名待办'}
              <small>{[todo.date, todo.clock, todo.note].filter(Boolean).join(' · ') || '未设置时间'}</small>
              <small>
                来源：电脑待办 · 触发：
                {isTimed(todo)
                  ? '到设定日期时间且未完成时，按所选设备的提醒设置提示'
                  : '未设完整日期时间，仅在待办列表显示'}
              </small>
              {status?.state === 'failed' && <small class="todo-refused">电脑拒绝：{status.reason}</small>}
            </span>
            <Button
              look="small ghost"
              disabled={status !== null || computer.completing.value}
              onPress={() => computer.complete(todo)}
            >
              {status ? STATES[status.state] : '标记完成'}
            </Button>
          </div>
        ))}
      </div>
    </section>
  )
}
