/*
 * Builds the timer, the medal and the star for `glbOf`, all facing +Z. The timer's pointer is a
 * part of its own with its hub on the Z axis, so turning that node alone sweeps it over the dial.
 */
import { BoxGeometry, TorusGeometry } from 'three'
import type { Part } from './glb.ts'
import { band, column, facetedStar, patch, TURN } from './shapes.ts'

/** A lane around an open middle, because the clock's figures stand over it. */
export function timer(): Part[] {
  const seconds = Array.from({ length: 60 }, (_, second) => second)
  // Shifted before it is turned, a tick of either length ends at radius 1.5: the long ones reach
  // from 1.27 to 1.5.
  const tick = (second: number, width: number, length: number) =>
    patch(width, length, 0, 1.5 - length / 2).rotateZ((second * TURN) / 60)
  // Lane, rim and ticks lie at -0.02, -0.01 and 0, so none shares a plane with another. The
  // pointer undoes the quarter turn in `column` to lie along Y, from -0.28 to 1.52, thin end
  // outwards.
  return [
    {
      name: 'Dial',
      shapes: {
        Lane: [band(1.46, 0.52).translate(0, 0, -0.02)],
        Chalk: [band(1.61, 0.11).translate(0, 0, -0.01)],
        Sky: [new TorusGeometry(1.72, 0.03, 6, 96).translate(0, 0, -0.02)],
        Track: seconds.filter((second) => second % 5 !== 0).map((second) => tick(second, 0.02, 0.11)),
        Deep: seconds.filter((second) => second % 5 === 0).map((second) => tick(second, 0.05, 0.23)),
      },
    },
    {
      name: 'PointerPivot',
      role: 'timer-pointer',
      shapes: {
        Gold: [
          column(0.018, 0.05, 1.8, 12)
            .rotateX(-TURN / 4)
            .translate(0, 0.62, 0.08),
          column(0.11, 0.13, 0.1, 32).translate(0, 0, 0.1),
        ],
        Chalk: [column(0.045, 0.045, 0.02).translate(0, 0, 0.16)],
      },
    },
  ]
}

export function medal(): Part[] {
  // The two bands lie 0.03 apart in depth, so they cross without cutting into each other. A lift
  // of 0.008 shows the stripe on its own band, yet keeps the rear one beneath the front band.
  const ribbon = (width: number, lift: number) =>
    [-1, 1].map((side) =>
      new BoxGeometry(width, 1.05, 0.01)
        .translate(0, 0.5, -0.07 + side * 0.015 + lift)
        .rotateZ(side * 0.38)
        .translate(0, 0.1, 0),
    )
  const centre = -0.38
  return [
    { name: 'Ribbon', shapes: { Track: ribbon(0.4, 0), Chalk: ribbon(0.07, 0.008) } },
    {
      name: 'Medal',
      shapes: {
        Bronze: [column(0.66, 0.66, 0.1, 48).translate(0, centre, 0.02)],
        Gold: [
          new TorusGeometry(0.66, 0.075, 10, 56).translate(0, centre, 0.05),
          facetedStar(0.48, 0.16).translate(0, centre, 0.075),
        ],
      },
    },
  ]
}

export function star(): Part[] {
  return [{ name: 'Star', shapes: { Gold: [facetedStar(1, 0.38)] } }]
}
