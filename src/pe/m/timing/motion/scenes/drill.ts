import type { Object3D } from 'three'
import { drillPose, FOOT_HEIGHT, type Point } from '../drill-pose.ts'
import { copyOf, rolesOf } from '../parts.ts'
import type { Three } from '../supplies.ts'
import type { Content, Makings } from './content.ts'

/** The schematic figure, posed joint by joint. */
export async function drillContent({ three, model }: Makings): Promise<Content> {
  const figure = copyOf(await model('drill'))
  const parts = rolesOf(figure)
  const shadows = ['left-foot', 'right-foot'].map((foot) => ({ foot, shadow: shadowOf(three, foot) }))
  return {
    root: new three.Group().add(figure, ...shadows.map(({ shadow }) => shadow)),
    framing: { width: 2.6, height: 2.2 },
    arrange({ drill }) {
      const { joints, bones } = drillPose(drill.action, drill.phase)
      for (const [role, part] of parts) {
        const joint = joints[role]
        const bone = bones[role]
        if (joint) part.position.set(...joint)
        if (bone) stretch(three, part, bone)
      }
      for (const { foot, shadow } of shadows) {
        const [x, y, height] = joints[foot] ?? [0, 0, FOOT_HEIGHT]
        shadow.position.set(x, y, 0.006)
        shadow.material.opacity = Math.max(0.025, 0.14 - (height - FOOT_HEIGHT) * 0.4)
      }
    },
  }
}

function shadowOf(three: Three, foot: string) {
  const shadow = new three.Mesh(
    new three.CircleGeometry(0.1, 24),
    new three.MeshBasicMaterial({ color: '#315383', transparent: true, depthWrite: false }),
  )
  shadow.name = `${foot}-shadow`
  return shadow
}

/** A bone is modelled one unit long, along Z. */
function stretch({ Vector3 }: Three, part: Object3D, [first, second]: [Point, Point]): void {
  const from = new Vector3(...first)
  const along = new Vector3(...second).sub(from)
  part.position.copy(from).addScaledVector(along, 0.5)
  part.scale.z = along.length()
  part.quaternion.setFromUnitVectors(new Vector3(0, 0, 1), along.normalize())
}
