import { useState } from 'preact/hooks'
import './avatar.css'

export interface AvatarProps {
  name: string
  /** Address of a picture; without one, or when it cannot be shown, the first character of the name stands in. */
  picture?: string | undefined
  large?: boolean | undefined
}

/** A person's round picture. The name itself stands in words beside it. */
export function Avatar({ name, picture, large }: AvatarProps) {
  const [broken, setBroken] = useState<string>()
  const [first] = name.trim()
  return (
    <i class={large ? 'm-face large' : 'm-face'} aria-hidden="true">
      {picture && picture !== broken ? (
        <img src={picture} alt="" onError={() => setBroken(picture)} />
      ) : (
        first
      )}
    </i>
  )
}
