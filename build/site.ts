import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { type Alias, build } from 'vite'
import { iconNames } from '../src/kit/ui/icon-names.ts'
import { subsetIcons } from './icon-font.ts'
import { plainScripts } from './plain-scripts.ts'
import { buildScript } from './scripts.ts'
import { browserTargets } from './targets.ts'

const source = fileURLToPath(new URL('../src', import.meta.url))
const workshop = fileURLToPath(new URL('../workshop', import.meta.url))

export interface SiteOptions {
  outDir: string
  /** Also the pages that show parts of the product to its makers. */
  workshop?: boolean
  /** Only these pages, by file name or path without `.html`; `scripts` stands for the cores' plain scripts. */
  only?: readonly string[] | undefined
}

/**
 * Builds every page under `src/` to the same address in `outDir`, and the plain scripts beside them.
 * The folder is not emptied, so that pages already open from it keep their files.
 */
export async function buildSite(options: SiteOptions): Promise<void> {
  const { only } = options
  const outDir = resolve(options.outDir)
  const alias = await usedIcons()
  const isWanted = (page: string) => !only || only.some((name) => `/${page}`.endsWith(`/${name}.html`))
  const buildPages = async (root: string) =>
    Promise.all((await pagesOf(root)).filter(isWanted).map((page) => buildPage(root, page, outDir, alias)))
  const scripts = plainScripts.filter(
    ({ address }) => !only || only.includes('scripts') || precedesPages(address),
  )
  await Promise.all([
    buildPages(source),
    options.workshop && buildPages(workshop),
    ...scripts.map((script) => buildScript(source, script, outDir)),
  ])
}

const precedesPages = (address: string) => address.startsWith('pe/m/shell/')

async function pagesOf(root: string): Promise<string[]> {
  const files = await readdir(root, { recursive: true })
  return files.filter((file) => file.endsWith('.html')).map((file) => file.replaceAll('\\', '/'))
}

/**
 * Each page is built alone: one large file opens sooner on a cheap phone than a dozen shared ones. Its files stay
 * inside its folder: the teacher's computer serves `pe/m/` once more as `/m/`, and the training application
 * stands alone.
 */
async function buildPage(root: string, page: string, outDir: string, alias: Alias[]) {
  const folder = dirname(page)
  await build({
    configFile: false,
    root: join(root, folder),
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
      rolldownOptions: { input: join(root, page) },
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
