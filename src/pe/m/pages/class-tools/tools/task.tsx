/*
 * Shows the task draw: a rail of categories and the button that draws one task from the chosen
 * category. Changing the category clears the result through the session state.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../../kit/ui/controls/chip.tsx'
import { TASK_CATEGORIES } from '../../../../class-tools/movement-tasks.ts'
import type { ToolView } from './tool-view.ts'

/**
 * Puts the all key in front of the real categories; it is also the key the state falls back to
 * when no saved category matches.
 */
const CATEGORIES = [{ key: 'all', name: '全部' }, ...TASK_CATEGORIES]

export const taskTool: ToolView = {
  label: '运动小任务',
  title: '运动小任务',
  hasResult: true,
  Controls: ({ session: { state } }) => (
    <>
      <p class="m-muted">随机给全班一个课堂小任务，题库在手机本机，不联网、不上传、不记成绩。</p>
      <ChipRail label="小任务类别">
        {CATEGORIES.map(({ key, name }) => (
          <Chip
            key={key}
            chosen={key === state.taskCategory.value}
            onPress={() => state.chooseTaskCategory(key)}
          >
            {name}
          </Chip>
        ))}
      </ChipRail>
      <p class="m-muted">请按场地、天气、学生身体状况核对动作安全；老师可随时调整次数和时间。</p>
    </>
  ),
  Action: ({ session }) => <Button onPress={session.state.drawTask}>抽一个小任务</Button>,
}
