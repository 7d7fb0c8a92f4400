import type { LocalProject, LocalScheme } from '../local-batch/batch.ts'
import {
  areInOrder,
  areReachable,
  type LevelLine,
  type LevelLines,
  LINE_KEYS,
} from '../scoring/level-lines.ts'
import { SCHEME_MODES } from '../scoring/scheme.ts'
import { sumOf } from '../scoring/values.ts'
import { isAbsent, numberUpTo, positiveUpTo, readRecord } from './member-rules.ts'

/** A batch's scheme as far as it can be checked without the projects; null for a batch without one. */
export function readScheme(value: unknown): LocalScheme | null {
  if (isAbsent(value)) return null
  // `bandDraft` is what the teacher had typed into the form, and stays on the phone.
  const given = readRecord(value, '计分方案', ['mode', 'maxTotal', 'bands', 'bandDraft'])
  const mode = SCHEME_MODES.find((known) => known === given['mode'])
  if (!mode) throw new Error('计分方式无效')
  return {
    mode,
    maxTotal: mode === 'sum' ? null : positiveUpTo(given['maxTotal'], '总评满分', Number.MAX_SAFE_INTEGER),
    bands: readLines(given['bands'] ?? {}),
  }
}

/** The scheme with the full score of a sum filled in where the projects tell it, and its lines held against that. */
export function schemeUnder(
  projects: readonly LocalProject[],
  { mode, maxTotal, bands }: LocalScheme,
): LocalScheme {
  const summed = mode === 'sum' && projects.every((project) => project.mode === 'direct')
  const fullScore = summed ? sumOf(projects.map(({ maxScore }) => maxScore)) : maxTotal
  if (bands && fullScore !== null && !areReachable(bands, fullScore))
    throw new Error('等级线须在总评满分范围内')
  return { mode, maxTotal: fullScore, bands }
}

function readLines(value: unknown): LevelLines | null {
  const given = readRecord(value, '等级线', LINE_KEYS)
  const present = LINE_KEYS.filter((key) => !isAbsent(given[key]))
  const lines: LevelLines = Object.fromEntries(present.map((key) => [key, readLine(given[key])]))
  if (!areInOrder(lines)) throw new Error('等级线顺序无效')
  return present.length > 0 ? lines : null
}

function readLine(line: unknown): LevelLine {
  const { value, op } = readRecord(line, '等级线', ['value', 'op'])
  if (op !== 'gte' && op !== 'gt') throw new Error('等级线比较方式无效')
  return { value: numberUpTo(value, '等级线分值', Number.MAX_SAFE_INTEGER), op }
}
