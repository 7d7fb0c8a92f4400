/*
 * Stacks what stands in the way of recording, from a page that has ended down to an old draft in
 * doubt. Each notice has its own condition, so several can stand together. The conditions come
 * from the desk, the session's signals and the item's sheet. Under a task a banner adds where the
 * item stands in the task and the way out of it.
 */
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../../kit/ui/layout/card.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { UnsentElsewhere } from '../../../score-page/unsent-elsewhere.tsx'
import type { ItemProps } from '../item-test.ts'
import { batchWarning } from '../opening/batches.ts'
import type { PageTask } from '../opening/tasks.ts'
import type { FitnessSession } from '../session.ts'
import { OtherTiming } from '../timed/other-timing.tsx'

interface Props extends ItemProps {
  session: FitnessSession
}

/** What a teacher has to know before recording. None of it comes or goes with a result. */
export function Notices({ session, item }: Props) {
  const { env, hub, life, test } = session.desk
  const { batch, notice, doubt } = item.sheet
  const foreign = session.foreignTiming.value
  const ended = life.ended.value
  const left = session.elsewhere.value
  // The same text appears in two forms: framed as a warning when the batch is unavailable, and as
  // a plain note otherwise.
  const warning = batchWarning(batch, session.offers.value)
  return (
    <>
      {ended && (
        <Notice tone="warn" action={<TextButton onPress={env.page.reload}>刷新</TextButton>}>
          {ended}
        </Notice>
      )}
      {foreign && (
        <OtherTiming hub={hub} place={{ env, formScope: life.binding.formScope }} timing={foreign} />
      )}
      {test.task && <TaskBanner session={session} item={item} task={test.task} />}
      {warning && (
        <div id="batch-ledger-warning" class="fitness-note">
          {batch.unavailable ? <Notice tone="warn">{warning}</Notice> : warning}
        </div>
      )}
      {left && <UnsentElsewhere label={left.label} onGo={() => session.goTo(left)} />}
      {test.identityText && <Notice tone="bad">{test.identityText}</Notice>}
      {test.pupils.length === 0 && (
        <Notice tone="warn">当前任务绑定的班级没有匹配学生。请在电脑端核对任务班级和名册后刷新。</Notice>
      )}
      {notice && <Notice tone="warn">{notice}</Notice>}
      {doubt && (
        <Card title="旧成绩待核对">
          <p>旧草稿的单位或来源无法确认，不能直接提交。原件会保留在手机，可先封存后重新录入。</p>
          <Button id="archive-legacy" look="ghost" onPress={() => void session.setDraftAside()}>
            保留旧草稿并重新录入
          </Button>
        </Card>
      )}
    </>
  )
}

function TaskBanner({ session, item, task }: Props & { task: PageTask }) {
  const { env, test, refuse } = session.desk
  // The step is the project's index in the test's list plus one, found by identity: the second of
  // five reads 2/5, and a project that is not in the list would read 0. Eligible students belong
  // to this item, while test.pupils is the whole class.
  const { project, eligible } = item.sheet
  const exit = () => {
    // Checked before anything else: while something is being timed or waits to be submitted, the
    // teacher gets the message and the task stays open.
    if (session.isUnderWay()) return void refuse('任务里还有计时或未提交成绩，请先提交或撤销后再退出任务')
    const address = env.page.address()
    // Only the task parameter is dropped. Whatever else the address carries goes along, so the
    // page opens again with the rest of its parameters as they were.
    address.searchParams.delete('task')
    env.page.open(address.href)
  }
  return (
    <div id="taskbanner" class="m-row">
      <p class="m-grow">
        <b>{task.title}</b>
        <small id="task-step">
          第 {test.projects.indexOf(project) + 1}/{test.projects.length} 项 · {project.name}
          {task.__contract && ` · 本项适用 ${eligible.length}/${test.pupils.length} 人`}
        </small>
      </p>
      <button type="button" id="exit-task" class="m-link" onClick={exit}>
        退出任务
      </button>
    </div>
  )
}
