import { publish } from '../../../kit/publish.ts'
import { emptyDemoFeed, generate, generateAsync } from './generate.ts'

/** Fictional feeds, with which a teacher can try every analysis without a single real student. */
export const PE_M_SYNTH = publish('PE_M_SYNTH', { generate, generateAsync, emptyFeed: emptyDemoFeed })
