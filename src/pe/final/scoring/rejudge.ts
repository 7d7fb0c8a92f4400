/*
 * Recomputes stored scores from raw results, for instance after the items' tables have changed.
 * `rejudge` normalizes the items once, then passes one `outcome` through `rejudgeStudent`, which
 * adds to its lists and counters as it goes. `judge` picks the conversion by the item's criterion
 * and reports failure as a value, so one bad result does not stop the rest.
 */
import { entryOf, type Fields, fieldsOf, isBlank, listOf, mapsIn, trimmed } from '../../../kit/plain-data.ts'
import { type Conversion, convertUnder } from './convert-score.ts'
import { normGradeText } from './grade-words.ts'
import { type FinalItem, isInRange, normalizeItem } from './item.ts'
import { parseRaw } from './raw-result.ts'
import { numberOf } from './values.ts'

interface Place {
  name: string
  className: string
  item: string
}

export interface Rejudged {
  /** Copies of the students, with all their other members. */
  next: (Fields & { scores: Fields })[]
  changes: (Place & { from: unknown; to: number })[]
  /** Results that gave no score; the old score is emptied, so the total waits. */
  unresolved: (Place & { raw: unknown; issue: string })[]
  converted: number
  /** Results left alone because the teacher entered the score directly. */
  locked: number
}

/** Scores every stored raw result again by today's items. Scores without a raw result stay. */
export function rejudge(items: unknown, students: unknown): Rejudged {
  const standards = mapsIn(items).map(normalizeItem)
  const outcome: Rejudged = { next: [], changes: [], unresolved: [], converted: 0, locked: 0 }
  for (const student of listOf(students)) rejudgeStudent(fieldsOf(student), standards, outcome)
  return outcome
}

function rejudgeStudent(student: Fields, items: readonly FinalItem[], outcome: Rejudged): void {
  const name = trimmed(student['name'])
  const className = trimmed(student['className'])
  const raws = fieldsOf(student['raws'])
  const sources = fieldsOf(student['scoreSource'])
  // A Map holds only the student's own entries, so an item named "constructor" finds no inherited
  // member.
  const scores = new Map(Object.entries(fieldsOf(student['scores'])))
  for (const item of items) {
    const raw = entryOf(raws, item.name)
    // This comes before the lock check, so a direct score without a raw result is not counted as
    // locked.
    if (isBlank(raw)) continue
    if (entryOf(sources, item.name) === 'direct') {
      outcome.locked++
      continue
    }
    const judged = judge(item, student['gender'], raw)
    if (!judged.ok) {
      outcome.unresolved.push({ name, className, item: item.name, raw, issue: judged.issue })
      // Written even when there was no score before, so the item then appears with an empty one.
      scores.set(item.name, '')
      continue
    }
    outcome.converted++
    const old = scores.get(item.name)
    // Compared as numbers: an old '90' equals 90, so the text stays and no change is listed,
    // though the result has counted as converted.
    if (numberOf(old) === judged.score) continue
    const from = isBlank(old) ? '（空）' : old
    outcome.changes.push({ name, className, item: item.name, from, to: judged.score })
    scores.set(item.name, judged.score)
  }
  // `scores` comes after the spread to replace the old one. The other members are still shared
  // with the input.
  outcome.next.push({ ...student, scores: Object.fromEntries(scores) })
}

function judge(item: FinalItem, gender: unknown, raw: unknown): Conversion {
  if (item.criterion === 'graded') return convertUnder(item, gender, normGradeText(raw))
  const value = parseRaw(raw, item.unit)
  if (item.criterion === 'measure') {
    return value === null
      ? { ok: false, issue: `原始成绩无法解析（${raw}）` }
      : convertUnder(item, gender, value)
  }
  // Under the remaining criterion the raw number is itself the score: 18分 on an item out of 20
  // gives 18, and 21 is refused.
  return value !== null && isInRange(value, item)
    ? { ok: true, score: value }
    : { ok: false, issue: '分数超出范围或无法解析' }
}
