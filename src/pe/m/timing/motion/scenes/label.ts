import type { Object3D } from 'three'
import type { Three } from '../supplies.ts'

/** A short text that floats over the ground at its origin; empty where the browser cannot draw one. */
export function labelOf(three: Three, text: string): Object3D {
  const label = new three.Group()
  const picture = Object.assign(document.createElement('canvas'), { width: 128, height: 64 })
  const pen = picture.getContext('2d')
  if (!pen) return label
  pen.font = '600 38px sans-serif'
  pen.textAlign = 'center'
  // The white edge keeps it readable on a green or red tile.
  pen.strokeStyle = '#ffffff'
  pen.lineWidth = 8
  pen.lineJoin = 'round'
  pen.strokeText(text, 64, 46, 120)
  pen.fillStyle = '#1653c7'
  pen.fillText(text, 64, 46, 120)

  const map = new three.CanvasTexture(picture)
  map.colorSpace = three.SRGBColorSpace
  const plane = new three.Mesh(
    new three.PlaneGeometry(0.55, 0.28),
    new three.MeshBasicMaterial({ map, transparent: true, depthWrite: false }),
  )
  plane.position.z = 0.24
  plane.renderOrder = 1
  return label.add(plane)
}
