/*
 * Shows the activity draw: a field with one activity per line and the button that draws from it.
 * The text lives in the session state, so changing tools does not lose it.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { TextField } from '../../../recording/forms/fields.tsx'
import type { ToolView } from './tool-view.ts'

export const drawTool: ToolView = {
  label: '运动抽签',
  title: '运动抽签',
  hasResult: true,
  Controls: ({ session: { state } }) => (
    <>
      <TextField
        label="运动项目，每行一项"
        rows={5}
        value={state.activities.value}
        onChange={state.setActivities}
      />
      <p class="m-muted">请按场地、天气、学生身体状况核对活动安全；抽签本身不自动算成绩。</p>
    </>
  ),
  Action: ({ session }) => <Button onPress={session.state.drawActivity}>抽取运动</Button>,
}
