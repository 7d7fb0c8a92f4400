/*
 * Shows the pick tool, whose only controls are who takes part. One button draws a person, the
 * other empties the round so that everybody can be drawn again.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { SourceControls } from './source.tsx'
import type { ToolView } from './tool-view.ts'

export const pickTool: ToolView = {
  label: '抽人',
  title: '抽学号',
  hasResult: true,
  Controls: SourceControls,
  Action: ({ session: { state } }) => (
    <>
      <Button look="ghost" onPress={state.resetRound}>
        重置本轮
      </Button>
      <Button onPress={state.pick}>抽取一人</Button>
    </>
  ),
}
