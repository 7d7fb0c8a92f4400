import { BufferGeometry, CylinderGeometry, PlaneGeometry, RingGeometry, SphereGeometry, Vector3 } from 'three'

export const TURN = 2 * Math.PI

export const ball = (radius: number) => new SphereGeometry(radius, 16, 12).rotateX(TURN / 4)

/** Along Z, with its middle at the origin. */
export const column = (top: number, bottom: number, height: number, sides = 20) =>
  new CylinderGeometry(top, bottom, height, sides).rotateX(TURN / 4)

export const patch = (width: number, length: number, x = 0, y = 0) =>
  new PlaneGeometry(width, length).translate(x, y, 0)

/** A flat band around the origin, counter-clockwise from the angle `from`. */
export const band = (radius: number, width: number, from = 0, span = TURN) =>
  new RingGeometry(radius - width / 2, radius + width / 2, radius > 1 ? 96 : 40, 1, from, span)

/** Five points, the first one upwards, cut in facets that rise to the middle on both faces. */
export function facetedStar(radius: number, rise: number): BufferGeometry {
  const corner = (index: number) => {
    const reach = index % 2 === 0 ? radius : radius * 0.48
    const angle = TURN / 4 + (index * TURN) / 10
    return new Vector3(reach * Math.cos(angle), reach * Math.sin(angle), 0)
  }
  const facets = Array.from({ length: 10 }, (_, index) => [
    [new Vector3(0, 0, rise), corner(index), corner(index + 1)],
    [new Vector3(0, 0, -rise), corner(index + 1), corner(index)],
  ])
  const star = new BufferGeometry().setFromPoints(facets.flat(2))
  star.computeVertexNormals()
  return star
}
