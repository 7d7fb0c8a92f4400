import { Document, type Material, NodeIO } from '@gltf-transform/core'
import { type BufferGeometry, Color } from 'three'
import { mergeGeometries, mergeVertices } from 'three/addons/utils/BufferGeometryUtils.js'

/** The colours of the pages. Scenes give `Cobalt` a team's colour. */
const PAINTS = {
  Cobalt: '#0b3cb8',
  Track: '#1a56e0',
  Deep: '#082c88',
  Sky: '#b4c8ff',
  Lane: '#dbe5fa',
  Chalk: '#ffffff',
  Gold: '#ffb52e',
  Bronze: '#e08a12',
  Skin: '#ffd2ad',
  Grass: '#9fd9b4',
  Mown: '#8ccfa5',
}

type Paint = keyof typeof PAINTS

/** What moves as one: its shapes by paint, with Z up. */
export interface Part {
  name: string
  /** By this a scene finds the part that it moves. */
  role?: string
  shapes: Partial<Record<Paint, BufferGeometry[]>>
}

/** The same parts give the same bytes. */
export function glbOf(name: string, parts: readonly Part[]): Promise<Uint8Array> {
  const file = new Document()
  const buffer = file.createBuffer()
  const scene = file.createScene(name)
  const materials = new Map<Paint, Material>()
  const accessor = (type: 'VEC3' | 'SCALAR', array: Float32Array<ArrayBuffer> | Uint16Array<ArrayBuffer>) =>
    file.createAccessor().setType(type).setArray(array).setBuffer(buffer)

  for (const part of parts) {
    const mesh = file.createMesh()
    for (const [paint, shapes] of Object.entries(part.shapes) as [Paint, BufferGeometry[]][]) {
      const material = materials.get(paint) ?? materialOf(file, paint)
      materials.set(paint, material)
      const shape = joined(shapes)
      mesh.addPrimitive(
        file
          .createPrimitive()
          .setAttribute('POSITION', accessor('VEC3', Float32Array.from(shape.getAttribute('position').array)))
          .setAttribute('NORMAL', accessor('VEC3', Float32Array.from(shape.getAttribute('normal').array)))
          .setIndices(accessor('SCALAR', Uint16Array.from(shape.getIndex()?.array ?? [])))
          .setMaterial(material),
      )
    }
    const extras = part.role ? { motionRole: part.role } : {}
    scene.addChild(file.createNode(part.name).setMesh(mesh).setExtras(extras))
  }
  file.getRoot().setDefaultScene(scene)
  return new NodeIO().writeBinary(file)
}

/**
 * The scenes' lights are strong and come from above. So a paint reflects only a share of its colour and glows
 * with the rest: tops show the colour itself, and sides stay friendly. What a scene recolours must not glow.
 */
function materialOf(file: Document, paint: Paint): Material {
  const [reflects, glows] = paint === 'Cobalt' ? [1, 0] : [0.36, 0.4]
  const { r, g, b } = new Color(PAINTS[paint])
  return file
    .createMaterial(paint)
    .setBaseColorFactor([r * reflects, g * reflects, b * reflects, 1])
    .setEmissiveFactor([r * glows, g * glows, b * glows])
    .setMetallicFactor(0)
    .setRoughnessFactor(0.8)
}

function joined(shapes: readonly BufferGeometry[]): BufferGeometry {
  const plain = shapes.map((shape) => (shape.index ? shape.toNonIndexed() : shape).deleteAttribute('uv'))
  return mergeVertices(mergeGeometries(plain))
}
