import type { Env } from '../../../../kit/env/env.ts'

/** Where the page runs; asked afresh on each call. */
export interface Surroundings {
  /** The app, its account bridge or its own address scheme is there: a teacher account is needed. */
  insideApp(): boolean
  /** The app reports a native platform: its plugins can be used. */
  isNative(): boolean
}

/** The phone app may serve its pages under a scheme of its own; these are everybody else's. */
const WEB_SCHEMES = new Set(['http:', 'https:', 'file:', 'about:'])

/** Tells the phone app from a plain browser. */
export function createSurroundings(env: Pick<Env, 'app' | 'bridge' | 'page'>): Surroundings {
  const isNative = () => env.app()?.isNative() === true
  let ownScheme: boolean | undefined
  const hasOwnScheme = () => {
    ownScheme ??= !WEB_SCHEMES.has(env.page.address().protocol)
    return ownScheme
  }
  return {
    isNative,
    insideApp: () => isNative() || env.bridge('peAccount') !== undefined || hasOwnScheme(),
  }
}
