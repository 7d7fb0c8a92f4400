/*
 * Shows the group tool: who takes part, how many groups, and the button that deals them.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { TextField } from '../../../recording/forms/fields.tsx'
import { SourceControls } from './source.tsx'
import type { ToolView } from './tool-view.ts'

export const groupTool: ToolView = {
  label: '随机分组',
  title: '随机分组',
  hasResult: true,
  // The bounds belong to the field; the state keeps the text as typed, and deal hands it on in
  // that form.
  Controls: ({ session }) => (
    <>
      <SourceControls session={session} />
      <TextField
        label="分组数量"
        type="number"
        bounds={{ min: 2, max: 20 }}
        value={session.state.groupCount.value}
        onChange={session.state.setGroupCount}
      />
    </>
  ),
  Action: ({ session }) => <Button onPress={session.state.deal}>生成分组</Button>,
}
