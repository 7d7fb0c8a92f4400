/*
 * Shows the code from `invite.shown` with two ways to copy it, and draws nothing while there is
 * none. Closing the sheet clears the code, so seeing one again takes a new `generate`.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Sheet } from '../../../../../kit/ui/layers/sheet.tsx'
import type { Invite } from './invite.ts'

export function InviteSheet({ invite }: { invite: Invite }) {
  if (!invite.shown.value) return null
  const { athlete, code } = invite.shown.value
  return (
    <Sheet title={`邀请 ${athlete.name} 的家长`} cancel="关闭" onClose={invite.close}>
      <div class="m-block">
        <p class="training-code">{code}</p>
        <p class="m-sheet-hint">家长输入此码即可查看该孩子数据 · 7 天有效</p>
        <Button onPress={invite.copyCode}>复制码</Button>
        <Button look="ghost" onPress={invite.copyInstructions}>
          复制家长邀请说明
        </Button>
      </div>
    </Sheet>
  )
}
