import { copyOf, release, surfacesOf } from '../parts.ts'
import type { Stages } from '../shown.ts'
import type { Three } from '../supplies.ts'
import type { Content, Makings } from './content.ts'

const TOP = Math.PI / 2
const ABOVE_DIAL = 0.025
const ARC_SEGMENTS = 160
const ARC_BANDS = 8
const QUAD_INDICES = 6

/** The dial with its progress arc and stage marks. */
export async function timerContent({ three, model }: Makings): Promise<Content> {
  const dial = copyOf(await model('timer'))
  const arc = progressArc(three)
  const marks = stageMarks(three)
  return {
    root: new three.Group().add(dial, arc.ring, marks.ring),
    framing: { width: 3.65, height: 3.65 },
    arrange({ progress, stages }) {
      arc.show(progress)
      marks.show(stages)
    },
  }
}

function progressArc(three: Three) {
  const geometry = new three.TorusGeometry(1.61, 0.025, ARC_BANDS, ARC_SEGMENTS)
  // A torus comes band by band. Segment by segment, any first part of it is an arc.
  const byBand = Array.from(geometry.getIndex()?.array ?? [])
  const bySegment: number[] = []
  for (let segment = 0; segment < ARC_SEGMENTS; segment++) {
    for (let band = 0; band < ARC_BANDS; band++) {
      const first = (band * ARC_SEGMENTS + segment) * QUAD_INDICES
      bySegment.push(...byBand.slice(first, first + QUAD_INDICES))
    }
  }
  geometry.setIndex(bySegment)

  const ring = new three.Mesh(geometry, new three.MeshStandardMaterial({ color: '#1761f5', roughness: 0.32 }))
  ring.position.z = ABOVE_DIAL
  ring.rotation.z = TOP
  return {
    ring,
    show(progress: number | null) {
      ring.visible = progress !== null
      geometry.setDrawRange(0, Math.round(ARC_SEGMENTS * (progress ?? 0)) * ARC_BANDS * QUAD_INDICES)
    },
  }
}

function stageMarks(three: Three) {
  const ring = new three.Group()
  ring.position.z = ABOVE_DIAL
  const rebuild = (total: number) => {
    release(ring)
    ring.clear()
    const share = (2 * Math.PI) / total
    const span = share * 0.83
    for (let stage = 0; stage < total; stage++) {
      const shape = new three.TorusGeometry(1.83, 0.018, 6, Math.max(4, Math.ceil(80 / total)), span)
      const mark = new three.Mesh(shape, new three.MeshBasicMaterial())
      mark.rotation.z = TOP - stage * share - span
      ring.add(mark)
    }
  }
  return {
    ring,
    show({ index, total }: Stages) {
      if (total !== ring.children.length) rebuild(total)
      for (const [stage, { material }] of surfacesOf(ring).entries()) {
        material.color.set(stage < index ? '#169776' : stage === index ? '#1761f5' : '#cbdcff')
      }
    },
  }
}
