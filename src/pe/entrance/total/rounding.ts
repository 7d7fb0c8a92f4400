import { plainNumber } from '../scoring/numbers.ts'
import type { Rounding, RoundingMode } from '../standard.ts'

export const ROUNDING_MODES: readonly RoundingMode[] = ['half_up', 'floor', 'ceil', 'half_step']

/** A sum that arithmetic leaves a hair short of a boundary has reached it. */
const NOISE = 1e-9

/** A value as a standard's official rounding leaves it; unchanged under a mode that is not known. */
export function roundBy(value: number, { mode, decimals }: Rounding): number {
  const scale = 10 ** (plainNumber(decimals) || 0)
  switch (mode) {
    case 'half_step':
      return toHalfStep(value)
    case 'half_up':
      return Math.floor(value * scale + 0.5 + NOISE) / scale
    case 'floor':
      return Math.floor(value * scale + NOISE) / scale
    case 'ceil':
      // Adding 0 turns the -0 that a total of 0 would give into 0.
      return Math.ceil(value * scale - NOISE) / scale + 0
    default:
      return value
  }
}

function toHalfStep(value: number): number {
  const whole = Math.floor(value + NOISE)
  const fraction = value - whole
  if (fraction < 0.25 - NOISE) return whole
  return fraction < 0.75 - NOISE ? whole + 0.5 : whole + 1
}
