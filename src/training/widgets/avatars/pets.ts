/*
 * Looks up picture, name and bubble by a pet's type. The two lookups treat an unknown type
 * differently: `petOf` falls back to the leopard, so there is something to draw, while
 * `getPetDisplayName` hands back the type itself.
 */
import { entryOf } from '../../../kit/plain-data.ts'
import agility from './agility.svg?url'
import power from './power.svg?url'
import speed from './speed.svg?url'

interface Pet {
  picture: string
  name: string
  bubble: string
}

const LEOPARD: Pet = { picture: speed, name: '疾速星仔', bubble: '+速度能量' }

const PETS: Readonly<Record<string, Pet>> = {
  疾风豹: LEOPARD,
  磐石熊: { picture: power, name: '能量核心', bubble: '+坚持能量' },
  闪电鸟: { picture: agility, name: '闪电飞灵', bubble: '+爆发能量' },
}

export const petOf = (type: string): Pet => entryOf(PETS, type) ?? LEOPARD

export const getPetDisplayName = (type: string): string => entryOf(PETS, type)?.name ?? type
