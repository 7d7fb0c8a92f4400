import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { PE_SW } from '../stopwatch/stopwatch.ts'
import { createVolumeKeys, type VolumeKeys } from './volume-keys.ts'

/** Lends the keys of phone and keyboard to this page's stopwatch whenever `isActive` says that it can take them. */
export const volumeKeys = (isActive: () => boolean, onHint?: (text: string) => void): VolumeKeys =>
  createVolumeKeys({ env: browserEnv(), stopwatch: PE_SW, keyboard: document }, isActive, onHint)
