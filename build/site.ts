import { cp, readdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { type Alias, build, type Rolldown } from 'vite'
import { builtText } from './built-text.ts'
import { freshImports } from './fresh-imports.ts'
import { licences } from './licences.ts'
import { tellOldBrowsers } from './old-browsers.ts'
import { pageFonts } from './page-fonts.ts'
import { plainScripts } from './plain-scripts.ts'
import { buildScript } from './scripts.ts'
import { browserTargets } from './targets.ts'

const source = fileURLToPath(new URL('../src', import.meta.url))
const workshop = fileURLToPath(new URL('../workshop', import.meta.url))

/** Known by their names outside the pages too, so they keep their addresses. */
const BADGE_PICTURES = 'pe/m/assets/badges'

/**
 * What several pages of the training application use comes with its start. As a dozen small scripts beside each
 * page it would take longer, and one of them that failed could never be asked for again.
 */
const SHARED_AT_ONCE = { groups: [{ name: 'shared', minShareCount: 2 }] }

export interface SiteOptions {
  outDir: string
  /** Also the page that shows the components to their makers. It changes nothing in the others. */
  workshop?: boolean
  /** Only these pages, by file name or path without `.html`; `scripts` stands for the cores' plain scripts. */
  only?: readonly string[] | undefined
  /** The cloud's origin, in place of `VITE_CLOUD_API`. */
  cloudApi?: string
  /** Where a stand-in of the phone app serves the pages. */
  appOrigin?: string
}

/**
 * Builds every page under `src/` to the same address in `outDir`, and the plain scripts beside them.
 * The folder is not emptied, so that pages already open from it keep their files.
 */
export async function buildSite(options: SiteOptions): Promise<void> {
  const { only, appOrigin, cloudApi = process.env['VITE_CLOUD_API'] } = options
  const define = {
    ...(cloudApi && { 'import.meta.env.VITE_CLOUD_API': JSON.stringify(cloudApi) }),
    ...(appOrigin && { 'import.meta.env.VITE_APP_ORIGIN': JSON.stringify(appOrigin) }),
  }
  const outDir = resolve(options.outDir)
  const alias = await pageFonts()
  const isWanted = (page: string) => !only || only.some((name) => `/${page}`.endsWith(`/${name}.html`))
  const buildPages = async (root: string) =>
    Promise.all(
      (await pagesOf(root)).filter(isWanted).map((page) => buildPage(root, page, outDir, { alias, define })),
    )
  const scripts = plainScripts.filter(
    ({ address }) => !only || only.includes('scripts') || precedesPages(address),
  )
  await Promise.all([
    buildPages(source),
    options.workshop && buildPages(workshop),
    cp(join(source, BADGE_PICTURES), join(outDir, BADGE_PICTURES), { recursive: true }),
    ...scripts.map((script) => buildScript(source, script, outDir, cloudApi)),
  ])
}

interface Replacements {
  alias: Alias[]
  define: Record<string, string>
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
async function buildPage(root: string, page: string, outDir: string, { alias, define }: Replacements) {
  const folder = dirname(page)
  await build({
    configFile: false,
    root: join(root, folder),
    base: './',
    publicDir: false,
    logLevel: 'warn',
    resolve: { alias },
    define,
    plugins: [builtText(), freshImports(), tellOldBrowsers()],
    build: {
      outDir: join(outDir, folder),
      emptyOutDir: false,
      target: browserTargets,
      // What comes on demand is one script and nothing beside it, so that asking again asks for all of it.
      modulePreload: {
        polyfill: false,
        resolveDependencies: (_file, needed, { hostType }) => (hostType === 'html' ? needed : []),
      },
      cssCodeSplit: false,
      // A font that comes later has the page laid out again under the teacher's first tap, or never comes.
      assetsInlineLimit: (file) => (file.endsWith('.woff2') ? true : undefined),
      reportCompressedSize: false,
      // A page is one script on purpose: the bench watches its time, not its bytes.
      chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
      rolldownOptions: {
        input: join(root, page),
        output: { chunkFileNames, ...(folder === 'training' && { codeSplitting: SHARED_AT_ONCE }) },
        // All pages are built at once, so each one's timings are mostly the others'.
        checks: { bundlerTimings: false },
      },
    },
  })
}

/** A script that comes on demand is named after the library in it: its own file's name would be `index`. */
function chunkFileNames({ name, facadeModuleId, moduleIds }: Rolldown.PreRenderedChunk): string {
  const file = [facadeModuleId, ...moduleIds].find((id) => id?.includes('/node_modules/'))
  const library = name !== 'shared' && file && /.*\/node_modules\/(?:@[^/]+\/)?([^/]+)/.exec(file)?.[1]
  return `assets/${library || '[name]'}-[hash].js`
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const outDir = fileURLToPath(new URL('../dist', import.meta.url))
  await rm(outDir, { recursive: true, force: true })
  await buildSite({ outDir })
  await writeFile(join(outDir, 'licences.txt'), await licences())
}
