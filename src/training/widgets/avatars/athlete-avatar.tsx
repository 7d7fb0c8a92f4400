import { useState } from 'preact/hooks'
import { CLOUD_API } from '../../../kit/cloud-api.ts'
import { PetAvatar, type PetAvatarProps } from './pet-avatar.tsx'
import './avatars.css'

export interface AthleteAvatarProps extends Pick<PetAvatarProps, 'size' | 'animate' | 'interactive'> {
  athlete: {
    id: string
    facePhotoUrl?: string | null | undefined
    pet?: Pick<PetAvatarProps, 'type' | 'level'> | null | undefined
  }
}

/** A picture that the cloud names by its path, or by a whole address. */
export const mediaAddress = (named: string): string =>
  /^https?:\/\//i.test(named) ? named : CLOUD_API + named

/** The athlete's photo; without one, or when it cannot be shown, the pet. */
export const AthleteAvatar = (props: AthleteAvatarProps) => (
  <Face key={`${props.athlete.id} ${props.athlete.facePhotoUrl}`} {...props} />
)

function Face({
  athlete: { facePhotoUrl, pet },
  size = 64,
  animate,
  interactive = false,
}: AthleteAvatarProps) {
  const [broken, setBroken] = useState(false)
  if (!facePhotoUrl || broken) {
    return (
      <PetAvatar
        type={pet?.type}
        level={pet?.level}
        size={size}
        animate={animate}
        interactive={interactive}
      />
    )
  }
  return (
    <img
      class="athlete-photo"
      src={mediaAddress(facePhotoUrl)}
      alt=""
      width={size}
      height={size}
      onError={() => setBroken(true)}
    />
  )
}
