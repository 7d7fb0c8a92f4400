/*
 * Draws the mask, question and toast that the signals of `Overlays` hold. Pressing a button or
 * closing the layer calls the question's `answer`, which settles the asker's promise and drops the
 * question from the list, so the next one appears.
 */
import { Button } from '../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../kit/ui/icon.tsx'
import { Dialog } from '../../../kit/ui/layers/dialog.tsx'
import { Sheet } from '../../../kit/ui/layers/sheet.tsx'
import { Mask } from './mask.tsx'
import type { Overlays, Question } from './overlays.ts'
import './overlays.css'

export function OverlayHost({ overlays: { shown } }: { overlays: Overlays }) {
  const [question] = shown.questions.value
  // The newest mask shows; when its work ends, the words of an earlier one still running return.
  const mask = shown.masks.value.at(-1)
  const toast = shown.toast.value
  return (
    <>
      {mask && <Mask text={mask.text} />}
      {question && <Asked question={question} />}
      <div class="training-toast" role="status">
        {toast && (
          <p>
            {toast.icon && <Icon name="check_circle" />}
            <span>{toast.text}</span>
          </p>
        )}
      </div>
    </>
  )
}

function Asked({ question }: { question: Question }) {
  if (question.kind === 'choice') {
    const { title, actions, answer } = question
    return <Sheet title={title} actions={actions} onPick={answer} onClose={() => answer(undefined)} />
  }
  const {
    title,
    content,
    confirmText = '确定',
    cancelText = '取消',
    showCancel = true,
    bad,
    answer,
  } = question
  // Closing counts as no, so the asker can get `false` even with `showCancel` off.
  return (
    <Dialog title={title} onClose={() => answer(false)}>
      <p class="training-question">{content}</p>
      <Button bad={bad} onPress={() => answer(true)}>
        {confirmText}
      </Button>
      {showCancel && (
        <Button look="ghost" onPress={() => answer(false)}>
          {cancelText}
        </Button>
      )}
    </Dialog>
  )
}
