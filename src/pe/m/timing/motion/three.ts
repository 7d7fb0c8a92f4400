// The part of the library that the scenes use, and no code of our own. Asked for through this list it is one
// script, so a fetch that failed can be repeated whole.
export {
  Box3,
  BoxGeometry,
  CanvasTexture,
  CircleGeometry,
  DirectionalLight,
  Group,
  HemisphereLight,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  OrthographicCamera,
  PlaneGeometry,
  Scene,
  SphereGeometry,
  SRGBColorSpace,
  TorusGeometry,
  Vector3,
  WebGLRenderer,
} from 'three'
export { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
