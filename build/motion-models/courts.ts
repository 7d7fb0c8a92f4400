/*
 * Lays out two courts as flat patches and bands around the origin, for `glbOf` to merge by paint.
 * Each court takes its length from the fixed width and sets its marks by distance from an end
 * line. The ground's top face lies at zero and `layer` lifts the rest above it. `translate` and
 * `rotateZ` change a geometry in place, so each use needs a shape of its own.
 */
import { BoxGeometry, type BufferGeometry, TorusGeometry } from 'three'
import type { Part } from './glb.ts'
import { band, patch, TURN } from './shapes.ts'

const WIDTH = 3
const LINE = 0.028

/** Half a court with the basket at the near end, where the shot zones have it. */
export function basketballCourt(): Part[] {
  const length = WIDTH / 0.94
  const end = -length / 2
  // The straight pieces of the three-point line start at the end line and are 0.32 long, so they
  // meet the arc exactly level with the basket. Whoever moves the basket must change them too.
  const basket = end + 0.32
  const freeThrow = end + 1.2
  const threePoints = 1.33
  return [
    {
      name: 'Court',
      shapes: {
        Track: [ground(length)],
        Lane: layer(1, [patch(WIDTH, length)]),
        Sky: layer(2, [patch(0.98, 1.2, 0, end + 0.6)]),
        Chalk: layer(3, [
          ...outline(WIDTH, length, 0),
          ...outline(0.98, 1.2, end + 0.6),
          band(0.36, LINE).translate(0, freeThrow, 0),
          band(0.36, LINE, TURN / 2, TURN / 2).translate(0, -end, 0),
          band(threePoints, LINE, 0, TURN / 2).translate(0, basket, 0),
          ...[-threePoints, threePoints].map((x) => patch(LINE, 0.32, x, end + 0.16)),
        ]),
        Deep: [new BoxGeometry(0.38, 0.03, 0.03).translate(0, basket - 0.11, 0.03)],
        Bronze: [new TorusGeometry(0.08, 0.014, 6, 24).translate(0, basket, 0.04)],
      },
    },
  ]
}

export function footballCourt(): Part[] {
  const length = WIDTH / 0.66
  const stripe = length / 10
  // For `first` 0 the centres run from -4.5 to 3.5 stripes, for 1 from -3.5 to 4.5: together the
  // two calls cover all ten.
  const stripes = (first: number) =>
    [0, 2, 4, 6, 8].map((place) => patch(WIDTH, stripe, 0, (first + place - 4.5) * stripe))
  const end = length / 2
  // A function, because the second set is turned in place to the other end. The arc spans 216 to
  // 324 degrees, so its ends lie 0.235 from the spot, close to the area's edge at 0.24.
  const half = () => [
    ...outline(1.78, 0.72, end - 0.36),
    ...outline(0.8, 0.24, end - 0.12),
    ...outline(0.4, 0.08, end + 0.04),
    band(0.015, 0.03).translate(0, end - 0.48, 0),
    band(0.4, LINE, TURN * 0.6, TURN * 0.3).translate(0, end - 0.48, 0),
  ]
  return [
    {
      name: 'Court',
      shapes: {
        Track: [ground(length)],
        Grass: layer(1, stripes(0)),
        Mown: layer(1, stripes(1)),
        Chalk: layer(3, [
          ...outline(WIDTH, length, 0),
          patch(WIDTH, LINE),
          band(0.4, LINE),
          ...half(),
          ...half().map((line) => line.rotateZ(TURN / 2)),
        ]),
      },
    },
  ]
}

const ground = (length: number) => new BoxGeometry(WIDTH + 0.3, length + 0.3, 0.1).translate(0, 0, -0.05)

/** Paint lies in coats, each a little above the last, so that none flickers through another. */
const layer = (coat: number, shapes: BufferGeometry[]) =>
  shapes.map((shape) => shape.translate(0, 0, coat * 0.005))

/**
 * Lines are centred on the edges. The cross lines are longer by one `LINE`, which fills the
 * corners.
 */
function outline(width: number, length: number, y: number): BufferGeometry[] {
  return [-0.5, 0.5].flatMap((side) => [
    patch(width + LINE, LINE, 0, y + side * length),
    patch(LINE, length, side * width, y),
  ])
}
