import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, normalize } from 'node:path/posix'
import { fileURLToPath } from 'node:url'
import { parseSync } from 'vite'

/** What each layer may lean on beside itself. A page may lean on all but the training application. */
const below: Record<string, string[]> = {
  kit: [],
  'kit/ui': ['kit'],
  core: ['kit'],
  'pe/m/hub': ['core', 'kit', 'kit/ui'],
  'pe/m/shell': ['pe/m/hub', 'core', 'kit', 'kit/ui'],
  'pe/m/recording': ['pe/m/shell', 'pe/m/hub', 'core', 'kit', 'kit/ui'],
  'pe/m/score-entry': ['pe/m/shell', 'pe/m/hub', 'core', 'kit', 'kit/ui'],
  'pe/m/timing': ['pe/m/shell', 'pe/m/hub', 'core', 'kit', 'kit/ui'],
  'pe/m/score-page': [
    'pe/m/recording',
    'pe/m/score-entry',
    'pe/m/timing',
    'pe/m/shell',
    'pe/m/hub',
    'core',
    'kit',
    'kit/ui',
  ],
  training: ['pe/m/score-entry', 'pe/m/timing', 'core', 'kit', 'kit/ui'],
}
const belowPages = Object.keys(below).filter((layer) => layer !== 'training')

/** Sentences about files that lean on what they must not, given the text of each file under `src/`. */
export function layerFaults(files: ReadonlyMap<string, string>): string[] {
  const imports = new Map([...files].map(([file, text]) => [file, importsOf(file, text)]))
  return [...imports].flatMap(([file, targets]) => {
    const own = layerOf(file)
    const allowed = [own, ...(below[own] ?? belowPages)]
    return targets.flatMap((target) => {
      if (!allowed.includes(layerOf(target))) return [`${file} must not import ${target}`]
      if (own !== 'training') return []
      if (!mayReachInTraining(file, target)) return [`${file} must not import ${target}`]
      const hub = reach(target, imports).find((far) => /^pe\/m\/(hub|shell)\//.test(far))
      return hub ? [`${file} must not import ${target}, which leans on ${hub}`] : []
    })
  })
}

const LOADERS = 'training/pages/loaders.ts'

/**
 * Each area of the training application's pages, and its desk, is fetched when it is opened. A plain import from
 * outside would bring it along with something else, so only the loaders know them, and only the entry those.
 */
function mayReachInTraining(file: string, target: string): boolean {
  if (target === LOADERS) return file === 'training/main.tsx'
  const [area] = /^training\/(pages\/[^/]+|desk)\//.exec(target) ?? []
  return area === undefined || file.startsWith(area) || file === LOADERS
}

function layerOf(file: string): string {
  const [layer] = /^(kit\/ui|kit|training|pe\/m\/pages\/[^/]+|pe\/m\/[^/]+)(?=\/)/.exec(file) ?? []
  if (layer) return layer
  return file.startsWith('pe/m/') ? 'pe/m' : file.startsWith('pe/') ? 'core' : 'outside'
}

function reach(file: string, imports: ReadonlyMap<string, string[]>): string[] {
  const seen = new Set([file])
  for (const next of seen) for (const target of imports.get(next) ?? []) seen.add(target)
  return [...seen]
}

function importsOf(file: string, text: string): string[] {
  const { staticImports, staticExports, dynamicImports } = parseSync(file, text).module
  const specifiers = [
    ...staticImports.map((found) => found.moduleRequest.value),
    ...staticExports.flatMap((found) => found.entries.map((entry) => entry.moduleRequest?.value)),
    ...dynamicImports.map(({ moduleRequest: { start, end } }) => text.slice(start + 1, end - 1)),
  ].filter((specifier) => specifier?.startsWith('.'))
  return [...new Set(specifiers)].map((specifier) => normalize(join(dirname(file), specifier ?? '')))
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const source = fileURLToPath(new URL('../src', import.meta.url))
  const names = readdirSync(source, { recursive: true, encoding: 'utf8' })
    .map((file) => file.replaceAll('\\', '/'))
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.|\/testing\//.test(file))
  const faults = layerFaults(new Map(names.map((file) => [file, readFileSync(join(source, file), 'utf8')])))
  for (const fault of faults) console.error(fault)
  if (faults.length > 0) process.exitCode = 1
}
