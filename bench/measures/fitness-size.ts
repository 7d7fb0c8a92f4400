import { gzipSync } from 'node:zlib'
import type { PageMeasure } from '../measure.ts'

/** The fitness standard as the teacher's computer loads it: tables, scoring and guidance in one file. */
const fitnessSize: PageMeasure = {
  async measure(bench) {
    const script = await fetch(bench.address('pe/fitness-core.js', 'secure'))
    const size = gzipSync(await script.arrayBuffer()).length / 1024
    return [{ of: 'fitness standard', what: 'script', value: size, unit: 'KB', limit: { value: 25 } }]
  },
}

export default fitnessSize
