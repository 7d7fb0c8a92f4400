import { whole } from './values.ts'

export interface Level {
  name: string
  icon: string
  /** The first total of the level. */
  min: number
}

export interface ReachedLevel extends Level {
  /** Counted from 1. */
  level: number
  /** The points still missing to the next level; 0 on the last one. */
  next: number
}

export const LEVELS: readonly [Level, ...Level[]] = [
  { name: '新芽', icon: '🌱', min: 0 },
  { name: '成长', icon: '🌿', min: 10 },
  { name: '向上', icon: '🌳', min: 30 },
  { name: '闪耀', icon: '⭐', min: 60 },
  { name: '出色', icon: '🌟', min: 100 },
  { name: '卓越', icon: '🏅', min: 150 },
  { name: '王者', icon: '🏆', min: 220 },
  { name: '传奇', icon: '👑', min: 300 },
]

/** The growth level of a student's net points of all time. Deductions never lead below the first. */
export function levelOf(total: unknown): ReachedLevel {
  const points = Math.max(0, whole(total))
  const level = LEVELS.filter(({ min }) => min <= points).length
  const coming = LEVELS[level]
  return { ...(LEVELS[level - 1] ?? LEVELS[0]), level, next: coming ? coming.min - points : 0 }
}
