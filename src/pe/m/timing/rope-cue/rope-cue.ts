import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish } from '../../../../kit/publish.ts'
import { createKeepAwake, requestWakeLock } from '../device/keep-awake.ts'
import { createRopeCueMount } from './card.tsx'
import { createController } from './controller.ts'
import { minuteRopeSound } from './sound.ts'

const speech =
  typeof speechSynthesis === 'object' && typeof SpeechSynthesisUtterance === 'function'
    ? { synthesis: speechSynthesis, Utterance: SpeechSynthesisUtterance }
    : undefined
// Browsers look for their voices only once somebody has asked.
speech?.synthesis.getVoices()

/** One start and one stop for a group that skips rope for a minute. */
export const PE_ROPE_CUE = publish('PE_ROPE_CUE', {
  createController,
  mount: createRopeCueMount({
    env: browserEnv(),
    speech,
    recording: minuteRopeSound,
    keepAwake: createKeepAwake(requestWakeLock),
  }),
})
