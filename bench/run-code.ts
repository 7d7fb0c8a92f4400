/*
 * Times a piece of code inside a browser page and turns the samples into figures. The measure is
 * bundled with the page-side helper into one script, which leaves a promise in the global `bench`;
 * each sample is an evaluation that awaits that promise. Runs and references alternate within a
 * round, and medians are taken once all rounds are done.
 */
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import type { Page } from 'playwright-core'
import { browserTargets } from '../build/targets.ts'
import type { Bench, Load } from './bench.ts'
import type { CodeInPage } from './code-in-page.ts'
import { type CodeMeasure, type Figure, lowerQuartile, median } from './measure.ts'

/**
 * The loop makes 16 rounds, because round 0 is run in full but not kept.
 */
const SAMPLES = 15

type Prepared = { bench: Promise<CodeInPage> }

/** Measures code in an empty page, turn by turn with its reference. */
export async function runCode(bench: Bench, file: string, measure: CodeMeasure): Promise<Figure[]> {
  const { of, phone, limit, longestBlock } = measure
  const script = await bundle(file)
  const page = await openWith(script, bench, phone ?? 'nothing')
  const ownReference = await page.evaluate(
    async () => (await (globalThis as unknown as Prepared).bench).hasReference,
  )
  // A measure that asks for a filled phone and brings no reference is compared with itself: the
  // same script runs in a second page, on a phone that holds nothing. With neither, the figure has
  // no reference.
  const emptyPhone = phone && !ownReference ? await openWith(script, bench, 'nothing') : undefined

  const times: number[] = []
  const references: number[] = []
  const blocks: number[] = []
  for (let round = 0; round <= SAMPLES; round++) {
    const time = await sample(page, 'run')
    // Taken right after the run, so that a slow spell of the machine tends to hit both sides and
    // the ratio suffers less than the times.
    const reference = ownReference
      ? await sample(page, 'reference')
      : emptyPhone && (await sample(emptyPhone, 'run'))
    const block = longestBlock === undefined ? undefined : await sampleBlock(page)
    // The first round lets the engine compile what it will run.
    if (round === 0) continue
    times.push(time)
    if (reference !== undefined) references.push(reference)
    if (block !== undefined) blocks.push(block)
  }
  await page.context().close()
  await emptyPhone?.context().close()

  const time = { of, what: 'time', value: median(times), unit: 'ms', limit } as const
  const figures: Figure[] = [references.length > 0 ? { ...time, reference: median(references) } : time]
  if (blocks.length > 0) {
    // `longestBlock` serves twice: when set it asks for these samples, and its value is their
    // limit in milliseconds.
    const standstill = { value: lowerQuartile(blocks), limit: { value: longestBlock } }
    figures.push({ of, what: 'standstill', unit: 'ms', ...standstill })
  }
  return figures
}

async function openWith(script: string, bench: Bench, holds: Load): Promise<Page> {
  const phone = await bench.phone(holds)
  const page = await phone.tab()
  // The page must be open before the script is added, since going to an address discards the
  // globals of the page before.
  await page.goto(bench.address(bench.emptyPage, 'secure'))
  await page.addScriptTag({ content: script })
  return page
}

function sample(page: Page, which: 'run' | 'reference'): Promise<number> {
  // The function is sent to the page as source text and cannot see variables from here, so `which`
  // travels as an argument.
  return page.evaluate(async (name) => (await (globalThis as unknown as Prepared).bench).sample(name), which)
}

function sampleBlock(page: Page): Promise<number> {
  return page.evaluate(async () => (await (globalThis as unknown as Prepared).bench).longestBlock())
}

/** The measure and the system's code that it imports, as the build would lower it for old phones. */
async function bundle(file: string): Promise<string> {
  const folder = fileURLToPath(new URL('.', import.meta.url))
  // `JSON.stringify` quotes and escapes the path, so backslashes or quotes in it stay part of the
  // import.
  const contents = `import measure from ${JSON.stringify(file)}
import { prepareCode } from './code-in-page.ts'
globalThis.bench = prepareCode(measure)`
  // Nothing is written to disk. Styles are emptied and SVG images become data addresses, so the
  // result is a single script that needs no other file.
  const { outputFiles } = await build({
    stdin: { contents, resolveDir: folder },
    bundle: true,
    minify: true,
    write: false,
    format: 'iife',
    target: browserTargets,
    loader: { '.css': 'empty', '.svg': 'dataurl' },
  })
  return outputFiles[0]?.text ?? ''
}
