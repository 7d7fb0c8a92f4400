/*
 * Reads the settings of the whole exam from key and value pairs: the total, the required and
 * optional groups, the scheme and the title. The pairs are first folded into one map, and the
 * later steps read only from that map. Problems are pushed to the caller's error list while a
 * structure is still returned, so the list has to be checked before the result is used.
 */
import { isSet } from '../../../../kit/plain-data.ts'
import type { EntranceProject, SelectionRules } from '../../standard.ts'
import { cellText, numberOf, type StructurePair } from '../cells.ts'
import { groupIdsOf, STRUCTURE_KEYS } from '../vocabulary.ts'

export const NO_EXAM_TOTAL = '考试总分必须是正数'

const USUAL_TOTAL = 100

/** What the structure sheet says of the exam as a whole. */
export interface Structure {
  /** Null when a strict import gives none. */
  max_score: number | null
  /** Null: the total is the plain sum. */
  selection_rules: SelectionRules | null
  scheme: string
  title: string
}

export function readStructure(
  pairs: readonly StructurePair[],
  projects: readonly EntranceProject[],
  strict: boolean,
  errors: string[],
): Structure {
  const values = valuesOf(pairs, errors)
  const assumed = strict ? null : USUAL_TOTAL
  const total = values.has(STRUCTURE_KEYS.total) ? numberOf(values.get(STRUCTURE_KEYS.total)) : assumed
  // The negation also refuses NaN, which is what an unreadable total may become.
  if (total === null || !(total > 0)) errors.push(NO_EXAM_TOTAL)
  return {
    max_score: total,
    selection_rules: readSelection(values, projects, errors),
    scheme: values.get(STRUCTURE_KEYS.scheme) ?? '',
    title: values.get(STRUCTURE_KEYS.title) ?? '',
  }
}

/** The first value of each key. */
function valuesOf(pairs: readonly StructurePair[], errors: string[]): Map<string, string> {
  const values = new Map<string, string>()
  for (const pair of pairs) {
    if (!isSet(pair?.[0]) || !isSet(pair[1])) continue
    const key = cellText(pair[0])
    const value = cellText(pair[1])
    // Repeating a key with the same text is allowed. With 40 first and 60 later, 40 stays and the
    // conflict is reported.
    if (!values.has(key)) values.set(key, value)
    else if (values.get(key) !== value) errors.push(`结构项「${key}」在多个来源中冲突，请先统一`)
  }
  return values
}

function readSelection(
  values: ReadonlyMap<string, string>,
  projects: readonly EntranceProject[],
  errors: string[],
): SelectionRules | null {
  // Semicolons, commas, the mark 、 and white space all separate names, so "jump、skill" gives two
  // groups.
  const groupsUnder = (key: string) => groupIdsOf(values.get(key)?.match(/[^;；,，、\s]+/g) ?? [], errors)
  const required = groupsUnder(STRUCTURE_KEYS.required)
  const optional = groupsUnder(STRUCTURE_KEYS.optional)
  const count = numberOf(values.get(STRUCTURE_KEYS.optionalCount) || 0)
  const named = [...required, ...optional]
  // A count without any group is not treated as absent: 2 goes on to the range check below and
  // fails, being more than zero optional groups.
  if (named.length === 0 && count === 0) return null

  for (const group of named) {
    if (!projects.some((project) => project.group_id === group))
      errors.push(`必考/选考组「${group}」没有对应项目`)
  }
  if (!Number.isInteger(count) || count < 0 || count > optional.length)
    errors.push('选考组数与选考类别不一致')
  // Both lists are checked together, so a group that is required and also optional counts as
  // repeated.
  if (new Set(named).size < named.length) errors.push('必考/选考组不可重复')
  return { required_groups: required, optional_groups: optional, optional_group_count: count }
}
