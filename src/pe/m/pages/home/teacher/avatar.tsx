import { Icon } from '../../../../../kit/ui/icon.tsx'
import '../../../../../kit/ui/avatar.css'

/** The teacher's own picture, or the sign of a person. */
export const TeacherAvatar = ({ avatar }: { avatar: string }) => (
  <i class="m-face large" aria-hidden="true">
    {avatar ? <img src={avatar} alt="" /> : <Icon name="person" />}
  </i>
)
