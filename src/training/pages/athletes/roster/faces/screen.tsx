/*
 * Shows the face registration round: the athlete whose turn it is with buttons to photograph, skip
 * or leave, and a closing summary once nobody is waiting. No button moves the round on directly.
 * Capturing changes the roster and skipping changes the wizard's list, and the progress computed
 * from both yields the next athlete.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { BlockedState } from '../../../../../kit/ui/status/empty-state.tsx'
import { classLabel } from '../../../../catalogue/class-labels.ts'
import { eventLabel } from '../../../../catalogue/sub-events.ts'
import { AthleteAvatar } from '../../../../widgets/avatars/athlete-avatar.tsx'
import { Heading } from '../../../../widgets/form/heading.tsx'
import type { RosterSession } from '../session.ts'

export function WizardScreen({ roster: { wizard, faces, backToList } }: { roster: RosterSession }) {
  // `inTurn` is undefined when no one is left, which is the sole switch to the summary.
  const { inTurn, done, total, skipped } = wizard.progress.value
  // Comes from the shared face runner and locks the photo button; skipping and leaving stay
  // possible meanwhile.
  const busy = faces.busy.value
  // Empty when nobody was skipped. With 5 done and 2 skipped the message reads「已注册 5 人，跳过 2 人」and
  // then the hint in brackets.
  const passedOver = skipped > 0 ? `，跳过 ${skipped} 人（可稍后在列表中单独注册）` : ''
  return (
    <>
      <Heading title="人脸注册" onBack={backToList} />
      {inTurn ? (
        <section class="se-empty">
          <p>{`批量注册人脸 · 已完成 ${done}/${total}`}</p>
          <AthleteAvatar athlete={inTurn} size={72} />
          <h2>{inTurn.name}</h2>
          <p>{`${classLabel(inTurn)} · ${eventLabel(inTurn.event)}`}</p>
          <p>
            请为该学生拍摄一张光线充足的正面照
            <br />
            注册后拍照签到即可自动识别本人
          </p>
          <Button
            icon="photo_camera"
            busy={busy}
            disabled={busy}
            onPress={() => faces.capture(inTurn, 'camera')}
          >
            拍照注册
          </Button>
          <div class="m-row roster-wizard-ways">
            <Button look="small ghost" onPress={() => wizard.skip(inTurn.id)}>
              跳过此人
            </Button>
            <Button look="small ghost" onPress={backToList}>
              退出向导
            </Button>
          </div>
        </section>
      ) : (
        <BlockedState
          calm
          icon="check_circle"
          title="本轮注册完成"
          message={`已注册 ${done} 人${passedOver}`}
        >
          <Button onPress={backToList}>返回列表</Button>
        </BlockedState>
      )}
    </>
  )
}
