import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { type Alias, build } from 'vite'
import { iconNames } from '../src/kit/ui/icon-names.ts'
import { subsetIcons } from './icon-font.ts'
import { buildScript } from './scripts.ts'
import { browserTargets } from './targets.ts'

const source = fileURLToPath(new URL('../src', import.meta.url))

/** Pages that show parts of the product to its makers: `kit.html`, `kit-timing.html`. */
const workshopPage = /\/kit(-[^/]+)?\.html$/

/**
 * Builds every page under `src/` to the same address in `outDir`, and the plain scripts beside them.
 * The folder is not emptied, so that pages already open from it keep their files.
 */
export async function buildSite(options: { outDir: string; workshop?: boolean }): Promise<void> {
  const outDir = resolve(options.outDir)
  const files = (await readdir(source, { recursive: true })).map((file) => file.replaceAll('\\', '/'))
  const pages = files
    .filter((file) => file.endsWith('.html'))
    .filter((file) => options.workshop || !workshopPage.test(file))
  const scripts = files.filter((file) => file.endsWith('.script.ts'))
  const alias = await usedIcons()
  await Promise.all([
    ...pages.map((page) => buildPage(page, outDir, alias)),
    ...scripts.map((file) => buildScript(source, file, outDir)),
  ])
}

/**
 * Each page is built alone: one large file opens sooner on a cheap phone than a dozen shared ones. Its files stay
 * inside its folder: the teacher's computer serves `pe/m/` once more as `/m/`, and the training application
 * stands alone.
 */
async function buildPage(page: string, outDir: string, alias: Alias[]) {
  const folder = dirname(page)
  await build({
    configFile: false,
    root: join(source, folder),
    base: './',
    publicDir: false,
    logLevel: 'warn',
    resolve: { alias },
    build: {
      outDir: join(outDir, folder),
      emptyOutDir: false,
      target: browserTargets,
      modulePreload: { polyfill: false },
      reportCompressedSize: false,
      rolldownOptions: { input: join(source, page) },
    },
  })
}

/** Styles that ask for the icon font get one with only the icons in use. */
async function usedIcons(): Promise<Alias[]> {
  const whole = await readFile(join(source, 'kit/ui/fonts/material-icons-outlined.woff2'))
  const folder = fileURLToPath(new URL('../.cache', import.meta.url))
  const replacement = join(folder, 'material-icons-outlined.woff2')
  // Written aside first: another build may be reading it.
  const aside = `${replacement}.${process.pid}`
  await mkdir(folder, { recursive: true })
  await writeFile(aside, await subsetIcons(whole, iconNames))
  await rename(aside, replacement)
  return [{ find: /^.*\/material-icons-outlined\.woff2$/, replacement }]
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const outDir = fileURLToPath(new URL('../dist', import.meta.url))
  await rm(outDir, { recursive: true, force: true })
  await buildSite({ outDir })
}
