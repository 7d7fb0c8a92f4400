/*
 * Shows the group photos of the chosen half day and the ways to take one. The preview and the
 * small button both call `handlePhotoCheckIn`, so there is one path for taking and viewing. The
 * addresses come from the register: its main photo fills the preview, and other photos of the same
 * half day are listed apart.
 */
import { listOf } from '../../../../../kit/plain-data.ts'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { mediaAddress } from '../../../../widgets/avatars/athlete-avatar.tsx'
import type { CheckIn } from '../session.ts'

export function PhotoPreview({ checkIn: { register, session, photo } }: { checkIn: CheckIn }) {
  const address = register.photos.value[session.value]
  return (
    <button
      type="button"
      class={address ? 'check-in-photo taken' : 'check-in-photo'}
      onClick={photo.handlePhotoCheckIn}
    >
      {address ? (
        <img src={mediaAddress(address)} alt="训练合影" />
      ) : (
        <>
          <Icon name="group" />
          拍摄 / 查看训练合影
        </>
      )}
      {photo.isSaved(session.value) && <b>今日已保存</b>}
    </button>
  )
}

export function LinkedPhotos({ checkIn: { register, session } }: { checkIn: CheckIn }) {
  const today = register.photos.value
  // The list may hold the main photo too, so the one whose address the preview already shows is
  // left out. Without a main photo, all those of this half day stay.
  const others = listOf(today.photos).filter(
    (photo) => photo.session === session.value && photo.photoUrl !== today[session.value],
  )
  return (
    <>
      {others.map(({ photoUrl }) => (
        <figure key={photoUrl} class="check-in-linked">
          <figcaption class="m-muted">关联账号保留的同一时段合影</figcaption>
          <img src={mediaAddress(photoUrl)} alt="" />
        </figure>
      ))}
    </>
  )
}

export const PhotoButton = ({ checkIn: { photo } }: { checkIn: CheckIn }) => (
  <Button look="small" icon="photo_camera" onPress={photo.handlePhotoCheckIn}>
    {photo.busy.value ? '照片处理中' : '合影签到'}
  </Button>
)
