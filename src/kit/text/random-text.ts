import type { Env } from '../env/env.ts'

/** Digits and small letters, for ids that nobody else makes. */
export function randomText({ random }: Pick<Env, 'random'>, length: number): string {
  return Array.from({ length }, () => Math.floor(random.fraction() * 36).toString(36)).join('')
}
