import { TextButton } from '../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../kit/ui/status/notice.tsx'

interface Props {
  /** The item or batch that holds them, as the teacher knows it. */
  label: string
  onGo: () => void
}

/** Says that results wait to be handed in at another place than the one on the screen, and leads there. */
export function UnsentElsewhere({ label, onGo }: Props) {
  return (
    <Notice tone="warn" action={<TextButton onPress={onGo}>去处理</TextButton>}>
      「{label}」还有未提交的成绩
    </Notice>
  )
}
