import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish } from '../../../../kit/publish.ts'
import { PE_SW } from '../stopwatch/stopwatch.ts'
import { createVolumeKeys, type KeyNews, type VolumeKeys } from './volume-keys.ts'

/**
 * Lends the keys of phone and keyboard to this page's stopwatch whenever `isActive` says that it can take them.
 * Once for a page.
 */
export function volumeKeys(isActive: () => boolean, news?: KeyNews): VolumeKeys {
  const keys = createVolumeKeys({ env: browserEnv(), stopwatch: PE_SW, keyboard: document }, isActive, news)
  // The app calls it by this name when it is back in the foreground.
  publish('peFitnessVolumeSync', keys.renew)
  return keys
}
