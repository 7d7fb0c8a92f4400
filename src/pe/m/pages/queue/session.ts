import type { Env } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { PageLife } from '../../recording/page-life.ts'
import { createHandOver } from '../../recording/sending/hand-over.ts'
import { createLabelling, type Labelling, type LabellingDeps } from './labelling/labelling.ts'
import type { LineUpClass } from './line-up-class.ts'
import { type Face, faceOf } from './signing/faces.ts'
import { createSigning, type Signing } from './signing/signing.ts'
import { computerView, type LineUpPoint, localView } from './view.ts'
import { createWork, type Work } from './work.ts'

export interface LineUpSession {
  readonly group: LineUpClass
  readonly ended: PageLife['ended']
  readonly work: Work
  readonly labelling: Labelling
  readonly signing: Signing
  readonly press: MHub['press']
  faceOf(point: LineUpPoint): Face
}

interface Deps extends Pick<LabellingDeps, 'makePhoto' | 'tell'> {
  env: Env
  hub: MHub
  life: PageLife
  group: LineUpClass
}

export function createSession({ env, hub, life, group, makePhoto, tell }: Deps): LineUpSession {
  const found = group.local ? localView(hub, group) : computerView(life.config, group)
  const work = createWork(life, createHandOver(env, { hub, life }), found)
  return {
    group,
    ended: life.ended,
    work,
    labelling: createLabelling({ hub, life, group, work, baseViewId: found.baseViewId, makePhoto, tell }),
    signing: createSigning({ clock: env.clock, hub, group, work }),
    press: hub.press,
    faceOf: (point) => faceOf(life.config, group.pupils, point),
  }
}
