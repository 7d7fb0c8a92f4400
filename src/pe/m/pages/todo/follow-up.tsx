/*
 * Lists the phone's records that still need attention, split into those waiting for the teacher
 * and those on their way in the background. Both lists come from `session.followUp`. When that
 * holds nothing, a warning takes their place, so an unknown state isn't mistaken for having no
 * records. The wording and links of the rows come from `PE_M_TODO_FLOW`; a row only leads to
 * another page and changes nothing itself.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { QueueSummaryRow } from '../../hub/records.ts'
import { PE_M_TODO_FLOW } from '../../shell/todo/flow.ts'
import type { TodoSession } from './session.ts'

/**
 * Holds for each list on its own: of 42 rows 30 are drawn, and a last line tells of the other 12.
 * The counts in the notice above still include them all.
 */
const MOST_ROWS = 30

/** The records that are still on their way after the lesson, and those that need the teacher. */
export function FollowUp({ session }: { session: TodoSession }) {
  const lists = session.followUp.value
  return (
    <section class="m-block" aria-label="课尾核对">
      <SectionHead title="课尾核对" />
      <p class="m-muted">
        只读当前账号与学校的手机原件；旧配对目标需到连接页核对去向。点记录回原连接核对页。
      </p>
      {lists ? (
        <>
          <Notice>
            {`待老师处理 ${lists.teacher.length} 条 · 后台待传或待入账 ${lists.background.length} 条。电脑待办与手机未提交草稿单列在下方。`}
          </Notice>
          <Records title="待老师处理" rows={lists.teacher} empty="当前没有需老师处理的手机登记" forTeacher />
          <Records
            title="后台待传或待入账"
            rows={lists.background}
            empty="当前没有后台待传或待入账的手机登记"
          />
        </>
      ) : (
        <Notice tone="warn">本机登记状态暂时无法核对，请到连接页查看原记录。</Notice>
      )}
    </section>
  )
}

interface RecordsProps {
  title: string
  rows: readonly QueueSummaryRow[]
  empty: string
  /**
   * Changes the words on the link and, for rows with a `retryMode`, adds the hint that a retry is
   * possible on the connection page.
   */
  forTeacher?: boolean
}

/**
 * Keeps the order in which the rows come, so the limit cuts off the end of the list.
 */
const Records = ({ title, rows, empty, forTeacher }: RecordsProps) => (
  <>
    <h3 class="m-muted">{title}</h3>
    <div class="m-lanes">
      {rows.length === 0 && <p class="m-muted">{empty}</p>}
      {rows.slice(0, MOST_ROWS).map((row) => (
        <div key={row.qid}>
          <span class="m-grow">
            {PE_M_TODO_FLOW.title(row)}
            <small>来源：手机登记 · {PE_M_TODO_FLOW.context(row)}</small>
            <small>触发：{PE_M_TODO_FLOW.reason(row)}</small>
            {forTeacher && row.retryMode && <small>连接原目标电脑并核对后，可在连接页重试。</small>}
          </span>
          <Button look="small ghost" href={PE_M_TODO_FLOW.href(row)}>
            {forTeacher ? '核对处理' : '查看去向'}
          </Button>
        </div>
      ))}
      {rows.length > MOST_ROWS && (
        <p class="m-muted">{`其余 ${rows.length - MOST_ROWS} 条请到连接页逐条核对。`}</p>
      )}
    </div>
  </>
)
