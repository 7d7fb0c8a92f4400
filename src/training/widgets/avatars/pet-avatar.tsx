/*
 * Draws a pet as a picture that can answer a tap or a long press. The press handlers set
 * `response`, which puts a short-lived state and, where there is room, a bubble on the pet, and an
 * effect takes it away when its time is up. Size decides how much is shown: from 36 pixels the pet
 * can respond, from 52 it has room for level and bubble.
 */
import { useEffect, useState } from 'preact/hooks'
import { clamp } from '../../../kit/numbers.ts'
import { useLongPress } from '../../runtime/device/long-press.ts'
import { petOf } from './pets.ts'
import './avatars.css'

export interface PetAvatarProps {
  type?: string | null | undefined
  level?: number | null | undefined
  /** In pixels. */
  size?: number | undefined
  /** It moves a little while nobody touches it. */
  animate?: boolean | undefined
  interactive?: boolean | undefined
}

const RESPONSE_MS = { tap: 620, charge: 900 }
const TINY = 36
const COMPACT = 52

export function PetAvatar({ type, level, size = 64, animate = false, interactive = true }: PetAvatarProps) {
  const pet = petOf(type ?? '')
  // A missing level or 0 counts as 1, and 7 is shown as 3, which draws the pet at 1 + 0.035 * 2 =
  // 1.07.
  const shownLevel = clamp(level || 1, 1, 3)
  const [response, respond] = useState<{ kind: keyof typeof RESPONSE_MS }>()
  const press = useLongPress({
    onPress: () => respond({ kind: 'tap' }),
    onLongPress: () => respond({ kind: 'charge' }),
    exclusive: true,
  })
  // Each press sets a new object, so even a second tap reruns this: the cleanup drops the old
  // timer and the response gets its full time again.
  useEffect(() => {
    const timer = response && setTimeout(() => respond(undefined), RESPONSE_MS[response.kind])
    return () => clearTimeout(timer)
  }, [response])

  const responds = interactive && size >= TINY
  const roomy = size >= COMPACT
  return (
    <span
      class={`pet${animate ? ' idle' : ''}${responds ? ' responds' : ''}`}
      data-level={shownLevel}
      data-response={response?.kind}
      style={{ '--size': `${size}px`, '--grown': 1 + 0.035 * (shownLevel - 1) }}
      {...(responds && press)}
    >
      <img src={pet.picture} alt={pet.name} loading="lazy" draggable={false} />
      {roomy && shownLevel > 1 && <small class="pet-level">等级{shownLevel}</small>}
      {roomy && response && (
        <small class="pet-bubble">{response.kind === 'tap' ? pet.bubble : '蓄力中'}</small>
      )}
    </span>
  )
}
