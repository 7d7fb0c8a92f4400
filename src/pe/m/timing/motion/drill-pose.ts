import { clamp } from '../../../../kit/numbers.ts'

export type Point = [x: number, y: number, z: number]

/** A schematic figure with Z up that faces −Y. */
export interface DrillPose {
  joints: Record<string, Point>
  bones: Record<string, [Point, Point]>
}

/** The height of a foot that stands. */
export const FOOT_HEIGHT = 0.085

interface Stance {
  left: Point
  right: Point
  /** −1 to 1; positive while the left leg is forward. */
  swing: number
}

const HIP_WIDTH = 0.16
const LEG_BONE = 0.46
/** Where a foot stands after each quarter: the right steps out, the left closes, and both go back. */
const SIDE_STEPS = {
  left: [-0.16, -0.16, 0.32, -0.16, -0.16],
  right: [0.16, 0.64, 0.64, 0.64, 0.16],
}

/** The figure at a phase, 0 to 1, of the action; any action but `side-step` is a march. */
export function drillPose(action: string, phase: number): DrillPose {
  const at = Number.isFinite(phase) ? clamp(phase, 0, 1) : 0
  const stance = action === 'side-step' ? sideStep(at) : march(at)
  const centre = (stance.left[0] + stance.right[0]) / 2
  const left = limbs('left', centre, stance)
  const right = limbs('right', centre, stance)
  return {
    joints: {
      pelvis: [centre, 0, 0.9],
      chest: [centre, 0, 1.22],
      head: [centre, 0, 1.58],
      ...left.joints,
      ...right.joints,
    },
    bones: { ...left.bones, ...right.bones },
  }
}

function march(phase: number): Stance {
  const swing = Math.sin(phase * 2 * Math.PI)
  const foot = (x: number, lift: number): Point => [x, -0.13 * lift, FOOT_HEIGHT + 0.22 * lift]
  return { left: foot(-HIP_WIDTH, Math.max(0, swing)), right: foot(HIP_WIDTH, Math.max(0, -swing)), swing }
}

function sideStep(phase: number): Stance {
  const quarter = Math.min(3, Math.floor(phase * 4))
  const progress = phase * 4 - quarter
  const eased = progress ** 2 * (3 - 2 * progress)
  const foot = (steps: number[]): Point => {
    const [from = 0, to = 0] = steps.slice(quarter)
    const lift = from === to ? 0 : Math.sin(progress * Math.PI) * 0.065
    return [from + (to - from) * eased, 0, FOOT_HEIGHT + lift]
  }
  return { left: foot(SIDE_STEPS.left), right: foot(SIDE_STEPS.right), swing: 0 }
}

function limbs(side: 'left' | 'right', centre: number, stance: Stance): DrillPose {
  const outward = side === 'left' ? -1 : 1
  const foot = stance[side]
  const hip: Point = [centre + HIP_WIDTH * outward, 0, 0.9]
  const knee = kneeBetween(hip, foot)
  const upper = -outward * stance.swing * 0.3
  const lower = upper - 0.45
  const shoulder: Point = [centre + 0.25 * outward, 0, 1.36]
  const elbow = moved(shoulder, [0.03 * outward, 0.29 * Math.sin(upper), -0.29 * Math.cos(upper)])
  const hand = moved(elbow, [0.02 * outward, 0.25 * Math.sin(lower), -0.25 * Math.cos(lower)])
  return {
    joints: {
      [`${side}-hip`]: hip,
      [`${side}-knee`]: knee,
      [`${side}-foot`]: foot,
      [`${side}-shoulder`]: shoulder,
      [`${side}-elbow`]: elbow,
      [`${side}-hand`]: hand,
    },
    bones: {
      [`${side}-thigh`]: [hip, knee],
      [`${side}-shin`]: [knee, foot],
      [`${side}-upper-arm`]: [shoulder, elbow],
      [`${side}-forearm`]: [elbow, hand],
    },
  }
}

/** Points forward, as far as it takes for thigh and shin to keep their length. */
function kneeBetween(hip: Point, foot: Point): Point {
  const leg = moved(foot, hip, -1)
  const length = Math.hypot(...leg)
  const bend = moved([0, -1, 0], leg, leg[1] / length ** 2)
  const reach = Math.sqrt(Math.max(0, LEG_BONE ** 2 - (length / 2) ** 2))
  return moved(moved(hip, leg, 0.5), bend, reach / Math.hypot(...bend))
}

function moved([x, y, z]: Point, by: Point, times = 1): Point {
  return [x + by[0] * times, y + by[1] * times, z + by[2] * times]
}
