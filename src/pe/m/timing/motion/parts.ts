import type { BufferGeometry, Mesh, MeshBasicMaterial, MeshStandardMaterial, Object3D } from 'three'

type Surface = Mesh<BufferGeometry, MeshStandardMaterial | MeshBasicMaterial>

/** Everything in it that is drawn. Each has one material: a GLB's mesh with several is loaded as a group. */
export function surfacesOf(root: Object3D): Surface[] {
  return root.getObjectsByProperty('isMesh', true) as Surface[]
}

/** A copy that can be recoloured and released without touching the model. */
export function copyOf(model: Object3D): Object3D {
  const copy = model.clone()
  for (const surface of surfacesOf(copy)) {
    surface.geometry = surface.geometry.clone()
    surface.material = surface.material.clone()
  }
  return copy
}

/** The parts that a model offers to be moved, by their role. */
export function rolesOf(root: Object3D): Map<string, Object3D> {
  const roles = new Map<string, Object3D>()
  root.traverse((part) => {
    const role: unknown = part.userData['motionRole']
    if (typeof role === 'string') roles.set(role, part)
  })
  return roles
}

export function handOf(root: Object3D): Object3D | undefined {
  return rolesOf(root).get('timer-pointer') ?? root.getObjectByName('PointerPivot')
}

/** Gives back what it holds on the graphics card. */
export function release(root: Object3D): void {
  const held = surfacesOf(root).flatMap(({ geometry, material }) => [geometry, material, material.map])
  for (const resource of new Set(held)) resource?.dispose()
}
