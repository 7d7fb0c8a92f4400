import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { build } from 'esbuild'
import { parseSync } from 'vite'
import { browserTargets } from './targets.ts'

/**
 * Builds a plain script for those who load no modules. `pe/fitness-core.script.ts` becomes
 * `pe/fitness-core.js`: it puts the one object that the file exports on the page under the name of the
 * export, or hands it to the module loader where there is one.
 */
export async function buildScript(root: string, file: string, outDir: string): Promise<void> {
  const name = onlyExport(file, await readFile(join(root, file), 'utf8'))
  await build({
    entryPoints: [join(root, file)],
    outfile: join(outDir, file.replace(/\.script\.ts$/, '.js')),
    bundle: true,
    minify: true,
    charset: 'utf8',
    target: browserTargets,
    format: 'iife',
    globalName: 'script',
    banner: { js: '(() => {' },
    footer: {
      js: `if (typeof module === 'object' && module.exports) module.exports = script.${name}
else globalThis.${name} = script.${name}
})()`,
    },
  })
}

function onlyExport(file: string, text: string): string {
  const names = parseSync(file, text).module.staticExports.flatMap(({ entries }) =>
    entries.map(({ exportName }) => exportName.name),
  )
  if (names.length !== 1 || !names[0]) throw new Error(`${file} must export one object by name`)
  return names[0]
}
