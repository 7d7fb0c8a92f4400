import type { Env } from '../../../kit/env/env.ts'
import type { Surroundings } from './hub-services.ts'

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
