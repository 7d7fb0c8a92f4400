import { CLOUD_API } from '../kit/cloud-api.ts'
import { browserEnv } from '../kit/env/browser-env.ts'
import type { Env } from '../kit/env/env.ts'

/** The product runs inside a host: tokens stay in memory, and every launch takes its identity from the host. */
const INTEGRATED_TRAINING = true

/** What the services ask of the router. */
export interface ServiceRouter {
  /** Ends all pages and opens this route, such as `/pages/scores/index?team=1`. */
  relaunch(route: string): unknown
}

/** What the services ask of the overlays. */
export interface ServiceOverlays {
  toast(text: string, icon?: 'success'): unknown
  confirm(question: { title: string; content: string; showCancel: false }): Promise<unknown>
}

/** What the services ask of the device. */
export interface ServiceDevice {
  /** The platform's one-time sign-in code; a browser has none. */
  signInCode(): Promise<string | undefined>
  /** Puts a text on the clipboard, or fails. */
  copyText(text: string): Promise<unknown>
}

export interface ServiceRuntime {
  readonly router: ServiceRouter
  readonly overlays: ServiceOverlays
  readonly device: ServiceDevice
}

/** A window as far as the search for the desktop workbench reads it. One of another origin throws when read. */
export interface PageFrame {
  readonly location: { readonly origin: string; readonly pathname: string }
  readonly parent: PageFrame
  readonly peTeacherAccount?: unknown
  readonly PE_TABS?: unknown
  /** The push bridge of an app that offers it outside its plugins. */
  readonly peAppPush?: unknown
}

/** The world of the training application. `testing/test-training.ts` makes one for tests. */
export interface TrainingEnv extends Env, ServiceRuntime {
  readonly INTEGRATED_TRAINING: boolean
  /** The cloud's origin, without a path. */
  readonly API_BASE: string
  /** The page's own window. */
  readonly frame: PageFrame
}

export function browserTrainingEnv({ router, overlays, device }: ServiceRuntime): TrainingEnv {
  return {
    ...browserEnv(),
    router,
    overlays,
    device,
    INTEGRATED_TRAINING,
    API_BASE: CLOUD_API,
    frame: window,
  }
}
