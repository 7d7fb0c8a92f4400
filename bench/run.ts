import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { availableParallelism, loadavg, tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { buildSite } from '../build/site.ts'
import { startCloud } from '../stand-ins/cloud/index.ts'
import { type Bench, openBench } from './bench.ts'
import { exceeds, type Figure, type Measure, ratio } from './measure.ts'
import { table } from './report.ts'
import { runCode } from './run-code.ts'

const usage = `npm run bench -- [--only NAME]... [--year] [--json FILE]
  --only  this measure alone (NAME.ts, anywhere under bench/measures)
  --year  on a phone that holds a school year: 8,000 receipts, 300 waiting records
  --json  the figures go to this file too; with - they are printed in place of the table
PAGES=index,rollcall before the command builds and measures those pages only.`

const { values: options } = parseArgs({
  options: {
    only: { type: 'string', multiple: true },
    year: { type: 'boolean', default: false },
    json: { type: 'string' },
    help: { type: 'boolean', default: false },
  },
})

if (options.help) console.log(usage)
else await main()

async function main(): Promise<void> {
  const folder = fileURLToPath(new URL('measures/', import.meta.url))
  const found = (await readdir(folder, { recursive: true })).filter((file) => file.endsWith('.ts'))
  // Measures are known by file name without folder, so a name must be unique across all the
  // folders below `measures`.
  const files = new Map(found.map((file) => [basename(file, '.ts'), file]))
  const known = [...files.keys()].sort()
  // Checked before the site is built, so a mistyped name fails at once.
  const unknown = options.only?.find((name) => !known.includes(name))
  if (unknown) throw new Error(`There is no measure ${unknown}; there are ${known.join(', ')}`)

  const site = await mkdtemp(join(tmpdir(), 'bench-'))
  const bench = await open(site)
  const results: (Figure & { measure: string })[] = []
  try {
    for (const measure of options.only ?? known) {
      console.error(`Measuring ${measure}`)
      try {
        const figures = await run(bench, `${folder}${files.get(measure)}`)
        results.push(...figures.map((figure) => ({ measure, ...figure })))
      } catch (error) {
        // A measure that throws costs only its own figures: the others still run, but the command
        // ends with exit code 1.
        console.error(error)
        process.exitCode = 1
      }
    }
  } finally {
    // The bench was opened on this folder, so it closes before the folder is removed.
    await bench.close()
    await rm(site, { recursive: true })
  }

  // `JSON.stringify` drops undefined values, so a figure without a ratio has no `ratio` key here.
  const json = JSON.stringify(
    results.map((figure) => ({ ...figure, ratio: ratio(figure), exceeds: exceeds(figure) })),
    undefined,
    2,
  )
  console.log(options.json === '-' ? json : table(results))
  if (options.json && options.json !== '-') await writeFile(options.json, `${json}\n`)
  // The first number is the average load over the last minute; above the count of usable
  // processors, work had to wait its turn.
  if ((loadavg()[0] ?? 0) > availableParallelism()) {
    console.error('This machine was busy with other work: times are too long, and ratios uncertain.')
  }
  // Setting the code instead of exiting lets pending output finish.
  if (results.some(exceeds)) process.exitCode = 1
}

async function open(site: string): Promise<Bench> {
  // Built with its real address: leading requests aside would slow every page and empty the browser's cache.
  const cloud = await startCloud()
  // The cloud has to be running by now, because its address is built into the pages.
  await buildSite({ outDir: site, cloudApi: cloud.origin, only: process.env['PAGES']?.split(',') })
  const pages = (await readdir(site, { recursive: true })).filter((file) => /^pe\/.*\.html$/.test(file))
  return openBench(site, cloud, pages.sort(), options.year ? 'school year' : 'nothing')
}

/** Other work on the machine only ever adds time, so a figure over its limit gets a second chance. */
async function run(bench: Bench, file: string): Promise<Figure[]> {
  const { default: measure } = (await import(file)) as { default: Measure }
  // A measure either brings its own `measure` function or describes code to time; the latter needs
  // the file path too, since `runCode` bundles it anew for the browser.
  const once = () => ('measure' in measure ? measure.measure(bench) : runCode(bench, file, measure))
  const first = await once()
  if (!first.some(exceeds)) return first
  const second = await once()
  return first.map((figure) => {
    // Figures are paired by `of` and `what`, and the second replaces the first only when it is
    // within the limit. With a limit of 50 ms, 60 then 45 reports 45, but 60 then 55 still reports
    // 60.
    const again = second.find(({ of, what }) => of === figure.of && what === figure.what)
    return exceeds(figure) && again && !exceeds(again) ? again : figure
  })
}
