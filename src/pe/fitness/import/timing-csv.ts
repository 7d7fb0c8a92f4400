/*
 * Reads the text export of a timing tool and puts its 50 m times into existing records. Parsing
 * yields plain rows; applying them first finds the one matching student for each row, then changes
 * the records in place. A changed time also clears the results that rested on the old one.
 */
import { fileScoreSource, preflightScoreMeta, recordItemSource } from '../batch/score-provenance.ts'
import { clsKeyPe } from '../batch/special-list.ts'
import { keysOf } from '../items.ts'
import type { FitnessRecord } from '../record.ts'
import { num, strip } from '../sheets/cell-text.ts'

/** One runner's 50 m time in seconds. */
export interface TimingRow {
  name: string
  time: number
  cls: string | null
}

const SEPARATORS = ['\t', ';', ',', ' ']

/** The runners of a timing tool's export; lines without a name or a time are passed over. */
export function parseLightningTickCSV(text: string): TimingRow[] {
  const lines = String(text ?? '')
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  // Judged by the first line alone. The space comes last, so a line with both commas and spaces is
  // split at the commas.
  const separator = SEPARATORS.find((sign) => lines[0]?.includes(sign)) ?? ','
  const rows = lines.map((line) => line.split(separator))
  const find = (word: RegExp) => rows[0]?.findIndex((cell) => word.test(strip(cell))) ?? -1

  const name = find(/姓名|学生|name/i)
  const hasHeader = name >= 0
  // Without a heading for the name, the first line is already a runner, with name and time in the
  // first two cells and no class.
  const at = hasHeader
    ? { name, time: find(/50|成绩|时间|秒|time|score/i), cls: find(/班|class/i) }
    : { name: 0, time: 1, cls: -1 }
  return rows.slice(hasHeader ? 1 : 0).flatMap((cells) => {
    const runner = strip(cells[at.name])
    const time = num(cells[at.time])
    return runner && time !== null
      ? [{ name: runner, time, cls: at.cls < 0 ? null : strip(cells[at.cls]) }]
      : []
  })
}

/**
 * Writes the times into the records, in place; `autoScoreBatch` then scores what has changed. A row that fits no
 * student, or several, is unmatched.
 */
export function applyLightningTick<T extends FitnessRecord>(
  records: T[],
  rows: readonly TimingRow[],
): { matched: number; unmatched: string[]; updated: T[] } {
  // All rows are matched and checked before the first time is written.
  const runners = rows.map((row) => onlyRunner(records, row))
  preflightScoreMeta(runners)
  const unmatched: string[] = []
  for (const [i, { name, time }] of rows.entries()) {
    const runner = runners[i]
    if (runner) setTime(runner, time)
    else unmatched.push(name)
  }
  // Counts rows, not students: a runner listed twice counts twice, and the later time stands.
  return { matched: rows.length - unmatched.length, unmatched, updated: records }
}

function onlyRunner(records: readonly FitnessRecord[], { name, cls }: TimingRow): FitnessRecord | undefined {
  // The class is compared only when the row has one, so a bare name must be unique among all
  // records.
  const candidates = records.filter(
    (record) => record.match?.name === name && (!cls || clsKeyPe(record.class_text) === clsKeyPe(cls)),
  )
  return candidates.length === 1 ? candidates[0] : undefined
}

function setTime(record: FitnessRecord, time: number): void {
  const earlier = record.items?.run_50m_s
  // An unchanged time leaves score, grade and totals as they are.
  if (earlier?.raw === time) return
  recordItemSource(record, 'run_50m_s', 'raw', fileScoreSource())
  const run = { ...earlier, raw: time }
  delete run.score
  delete run.grade
  delete run.anomaly
  record.items ??= {}
  record.items.run_50m_s = run
  const { total = {} } = record
  for (const scheme of keysOf(total)) total[scheme] = {}
}
