/*
 * Draws the prompt for a lesson and hands each tap to its caller. Words and choices come from
 * promptView, and the component keeps no state of its own: what a tap opens, and whether the
 * prompt may come back, is settled by the three callbacks.
 */
import { createPortal } from 'preact'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { useLayer } from '../../../../../kit/ui/layers/use-layer.ts'
import type { EffectiveLesson } from '../../../shell/schedule/days.ts'
import type { HomeContext } from '../context.ts'
import { type PromptAction, promptView } from './prompt-view.ts'

export interface LessonPromptProps {
  home: HomeContext
  lesson: EffectiveLesson
  onPick: (action: PromptAction) => void
  /** The teacher wants to hear of it again in a while. */
  onLater: () => void
  /**
   * In the desk this counts as told, so closing the prompt silences it for the day, unlike
   * onLater.
   */
  onClose: () => void
}

/** A lesson has begun: offers what is done in it. A tap beside it does nothing, for it comes unasked. */
export function LessonPrompt({ home, lesson, onPick, onLater, onClose }: LessonPromptProps) {
  const layer = useLayer(onClose)
  const { time, title, message, plan, actions } = promptView(home, lesson)
  // The first action gets the solid button and the rest the ghost look, so the order set in
  // promptView decides which one stands out.
  const [first, ...others] = actions
  // The portal puts the dialog directly under the body, outside the lesson section that renders
  // it, so that section's layout does not confine it.
  return createPortal(
    <div class="m-dialog-ov">
      <div
        class="m-dialog m-block lesson-prompt"
        role="dialog"
        aria-modal="true"
        aria-label="本节课提醒"
        tabIndex={-1}
        ref={layer}
      >
        <div class="m-row">
          <div class="m-grow">
            <small>{time}</small>
            <h2>{title}</h2>
          </div>
          <button type="button" class="lesson-prompt-close" aria-label="关闭提醒" onClick={onClose}>
            <Icon name="close" />
          </button>
        </div>
        <p>{message}</p>
        <p class="m-muted">本节安排　{plan}</p>
        {first && <Button onPress={() => onPick(first.action)}>{first.label}</Button>}
        {others.map(({ action, label }) => (
          <Button key={action} look="ghost" onPress={() => onPick(action)}>
            {label}
          </Button>
        ))}
        <TextButton onPress={onLater}>稍后提醒</TextButton>
        <p class="m-muted">班级或名单对不上时，先核对再记录。</p>
      </div>
    </div>,
    document.body,
  )
}
