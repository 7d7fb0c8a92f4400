/*
 * Draws the class bar, with a chip for each item and a button for the test, and separately the
 * switch between the two ways to record. What is shown is read from the session and the current
 * item, and a press goes back through switchProject, switchBatch or chooseMode. The one state kept
 * here is whether the list of tests is open. Under a task the button for that list is disabled,
 * since the task has already settled the test.
 */
import { useState } from 'preact/hooks'
import { Chip } from '../../../../../kit/ui/controls/chip.tsx'
import { ClassBar, type ScorePlace } from '../../../score-page/frame.tsx'
import type { ItemProps } from '../item-test.ts'
import { gradeLabel } from '../opening/grades.ts'
import { isOneMinuteRope, shortName } from '../opening/projects.ts'
import type { FitnessSession } from '../session.ts'

interface Props extends ItemProps {
  session: FitnessSession
}

/** Class, test and item. */
export function Head({ session, item, place }: Props & { place: ScorePlace }) {
  const [choosing, setChoosing] = useState(false)
  const { task, grade, gradeSource, projects } = session.desk.test
  const { batch, project } = item.sheet
  const gradeName = gradeLabel(grade ?? 0)
  // The chip in use is found by identity, so the sheet has to hold the very object from the test's
  // project list. An equal copy would leave no chip marked.
  const chips = projects.map((one) => ({
    label: shortName(one),
    title: one.name,
    on: one === project,
    attrs: { 'data-k': one.k },
    onPress: () => session.switchProject(one),
  }))
  // Under a task the name is built from the batch itself. Otherwise it is looked up by id among
  // the current offers, and a batch that is not among them leaves the prompt to choose one.
  const batchName = task
    ? `${batch.isNew ? '手机新建：' : '考试：'}${batch.round}`
    : (session.offers.value.find(({ id }) => id === batch.id)?.label ?? '选择测试')
  // Pressing the offer already in use just closes the list, without a call to switchBatch. For
  // another offer the list closes only if switchBatch returns something truthy, so after a refusal
  // it stays open for a second choice.
  const offers = (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and widths of its own
    <div class="fitness-batches" role="group" aria-label="当前测试，点此切换">
      {session.offers.value.map((offer) => (
        <Chip
          key={offer.id}
          chosen={offer.id === batch.id}
          onPress={() => setChoosing(offer.id !== batch.id && !session.switchBatch(offer))}
        >
          {offer.label}
        </Chip>
      ))}
    </div>
  )
  return (
    <ClassBar
      place={place}
      step="project"
      projects={{ id: 'proj', label: '体测项目，左右滑动查看更多', chips }}
      classHint={
        !task && <span title={`自选测试 · ${gradeSource}：${gradeName}适用项目`}>自选 · {gradeName}项目</span>
      }
      side={
        <button
          type="button"
          id="batch"
          class={batch.unavailable ? 'fitness-batch warn' : 'fitness-batch'}
          title={batchName}
          disabled={task !== undefined}
          aria-expanded={choosing}
          onClick={() => setChoosing(!choosing)}
        >
          <span>{batchName}</span>
          {!task && '▾'}
        </button>
      }
      extra={choosing && offers}
    />
  )
}

/** The student first, or the result. Rope skipping is always counted one by one. */
export function ModeSwitch({ session, item }: Props) {
  const { project } = item.sheet
  const timingMode = item.desk.timingMode.value
  if (isOneMinuteRope(project)) return null
  // The value is the timing mode that the button stands for, compared with the current one, so one
  // of the two is marked. True also serves items without timing: there it means the result first
  // and the student after.
  const mode = (id: string, label: string, value: boolean) => (
    <button
      type="button"
      id={id}
      class={value === timingMode ? 'on' : undefined}
      aria-pressed={value === timingMode}
      onClick={() => session.chooseMode(value)}
    >
      {label}
    </button>
  )
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and widths of its own
    <div class="m-switch" role="group" aria-label="登记方式">
      {mode('single-mode', '逐个登记', false)}
      {mode('timing-mode', project.timing ? '计时模式' : '先记成绩再选人', true)}
    </div>
  )
}
