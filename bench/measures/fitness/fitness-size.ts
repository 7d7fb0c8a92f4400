/*
 * Bundles the three fitness modules with esbuild in memory, compresses the result with gzip and
 * reports one size without a limit.
 */
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import { build } from 'esbuild'
import { browserTargets } from '../../../build/targets.ts'
import type { PageMeasure } from '../../measure.ts'

/**
 * Each name becomes an import line in a virtual entry, resolved against the fitness folder, so it
 * must match a file there.
 */
const modules = ['fitness-core', 'fitness-rule-package', 'fitness-bound-calculator']

/** Everything that the fitness standard publishes, tables included, as one file. */
const fitnessSize: PageMeasure = {
  async measure() {
    const { outputFiles } = await build({
      stdin: {
        contents: modules.map((name) => `import './${name}.ts'`).join('\n'),
        resolveDir: fileURLToPath(new URL('../../../src/pe/fitness', import.meta.url)),
      },
      bundle: true,
      minify: true,
      charset: 'utf8',
      write: false,
      target: browserTargets,
    })
    // The length counts compressed bytes; 51,200 of them would be reported as 50 KB.
    const size = gzipSync(outputFiles[0]?.contents ?? '').length / 1024
    return [{ of: 'fitness standard', what: 'script', value: size, unit: 'KB' }]
  },
}

export default fitnessSize
