import type { Object3D } from 'three'
import type { Env } from '../../../../kit/env/env.ts'
import { fileOnDemand, type OnDemand, onDemand } from '../../../../kit/on-demand.ts'
import basketball from './models/court-basketball.glb?url'
import football from './models/court-football.glb?url'
import drill from './models/drill.glb?url'
import medal from './models/medal.glb?url'
import star from './models/star.glb?url&no-inline'
import timer from './models/timer.glb?url'
import token from './models/token.glb?url'

export type Three = typeof import('./three.ts')

export type ModelName = 'timer' | 'token' | 'medal' | 'star' | 'court-basketball' | 'court-football' | 'drill'

/** What all scenes of a page share. A scene draws copies of the models, never the models themselves. */
export interface Supplies {
  readonly library: OnDemand<Three>
  readonly models: Readonly<Record<ModelName, OnDemand<Object3D>>>
}

/** Fetches nothing until a scene asks. */
export function createSupplies(env: Pick<Env, 'fetch'>): Supplies {
  const library = onDemand('三维画面组件', () => import('./three.ts'))
  const model = (address: string) =>
    fileOnDemand(env, '三维模型', address, async (file) => {
      const { GLTFLoader } = await library.get()
      const { scene } = await new GLTFLoader().parseAsync(await file.arrayBuffer(), '')
      return scene
    })
  return {
    library,
    models: {
      timer: model(timer),
      token: model(token),
      medal: model(medal),
      star: model(star),
      'court-basketball': model(basketball),
      'court-football': model(football),
      drill: model(drill),
    },
  }
}
