import type { Object3D } from 'three'
import type { Point } from './drill-pose.ts'
import { release } from './parts.ts'
import type { Content, Framing } from './scenes/content.ts'
import type { MotionKind, MotionView } from './shown.ts'
import type { Three } from './supplies.ts'

/** A canvas with the lights and the camera around one content. */
export interface Picture {
  readonly canvas: HTMLCanvasElement
  /** In CSS pixels. */
  render(view: MotionView, width: number, height: number): void
  /** Frees the content and the drawing context, and removes the canvas. */
  close(): void
}

const MARGIN = 1.12

/** Throws where the browser gives no drawing context. */
export function openPicture(three: Three, kind: MotionKind, content: Content): Picture {
  const canvas = document.createElement('canvas')
  canvas.setAttribute('aria-hidden', 'true')
  // Asked for here, because the library reports a phone without WebGL as an error of the page.
  const context = canvas.getContext('webgl2', { alpha: true, antialias: true, powerPreference: 'low-power' })
  if (!context) throw new Error('This browser draws no 3-D')
  const renderer = new three.WebGLRenderer({ canvas, context, alpha: true })
  renderer.setPixelRatio(Math.min(2, devicePixelRatio))
  renderer.outputColorSpace = three.SRGBColorSpace

  const scene = new three.Scene().add(...lights(three), content.root)
  const framing = content.framing ?? centred(three, content.root)
  const camera = new three.OrthographicCamera(-1, 1, 1, -1, 0.1, 40)
  let size = { width: 0, height: 0 }
  const resize = (width: number, height: number) => {
    const aspect = width / height
    const half = Math.max(framing.height / 2, framing.width / (2 * aspect)) * MARGIN
    Object.assign(camera, { left: -half * aspect, right: half * aspect, top: half, bottom: -half })
    camera.updateProjectionMatrix()
    renderer.setSize(width, height, false)
    size = { width, height }
  }
  return {
    canvas,
    render(view, width, height) {
      if (width !== size.width || height !== size.height) resize(width, height)
      const { from, to, up } = standpoint(kind, view)
      camera.position.set(...from)
      camera.up.set(...up)
      camera.lookAt(...to)
      renderer.render(scene, camera)
    },
    close() {
      release(content.root)
      renderer.dispose()
      // A page gets only a few contexts, and the browser takes its time to collect old ones.
      if (!context.isContextLost()) renderer.forceContextLoss()
      canvas.remove()
    },
  }
}

function lights({ DirectionalLight, HemisphereLight }: Three): Object3D[] {
  const sky = new HemisphereLight('#e8f2ff', '#7085ab', 2.3)
  const sun = new DirectionalLight('#ffffff', 3)
  const fill = new DirectionalLight('#b0ccff', 1.8)
  sky.position.set(0, 0, 1)
  sun.position.set(-3, 4, 7)
  fill.position.set(3, -1, 4)
  return [sky, sun, fill]
}

/** Moves it to the middle of the picture's height, and gives its extent. */
function centred({ Box3 }: Three, root: Object3D): Framing {
  const { min, max } = new Box3().setFromObject(root)
  root.position.y -= (min.y + max.y) / 2
  return { width: Math.max(2, max.x - min.x), height: Math.max(2, max.y - min.y) }
}

function standpoint(kind: MotionKind, view: MotionView): { from: Point; to: Point; up: Point } {
  if (kind === 'drill') {
    return { from: [{ top: 0, angle: 3, side: 5 }[view], -5, 2.5], to: [0.15, 0, 0.8], up: [0, 0, 1] }
  }
  return view === 'angle'
    ? { from: [0, -5, 7], to: [0, 0, 0], up: [0, 0, 1] }
    : { from: [0, 0, 8], to: [0, 0, 0], up: [0, 1, 0] }
}
