/*
 * Joins the drafts of several sources into one draft and collects their disagreements. Rules,
 * region, cohort, rows and total are each brought together by their own step, all writing to one
 * error list in the order of the steps. The joined rows are then parsed as a standard, and the
 * rule interpreter sees that parsed result. Errors do not stop the merge, so a blocked draft still
 * has rows to show.
 */
import { isMap, isSet } from '../../../../kit/plain-data.ts'
import { asList, cellText, numberOf, type StructurePair } from '../cells.ts'
import { parseCustomStandard } from '../custom/custom-standard.ts'
import type { DraftRules, RuleChecker, StandardDraft } from '../draft.ts'
import { STRUCTURE_KEYS } from '../vocabulary.ts'
import { combineRows } from './rows.ts'
import { mergeRules } from './rules.ts'

export type MergedDraft = Required<Omit<StandardDraft, 'mergeErrors' | 'source'>>

const UNRECOGNIZED = '有文件未能识别'

/** The drafts of several files and AI replies as one. Whatever they disagree on blocks it. */
export function mergeStandardDrafts(drafts: readonly StandardDraft[], rule?: RuleChecker): MergedDraft {
  const errors: string[] = []
  // A single AI draft makes the whole merge strict, also for rows that came from plain files.
  const fromAi = drafts.some((draft) => draft.ai_draft)
  const rules = mergeRules(drafts.map((draft) => draft.calculation_rules).filter(isMap), errors)
  const region = agreedText(
    drafts.map((draft) => draft.region_name),
    '多文件适用地区冲突',
    errors,
  )
  const cohort = agreedText(
    drafts.map((draft) => draft.cohort_year),
    '多文件适用届别冲突',
    errors,
  )
  errors.push(...drafts.flatMap(errorsBroughtBy))
  const rows = combineRows(
    drafts.flatMap((draft) => draft.rows ?? []),
    errors,
  )
  const structure = drafts.flatMap((draft) => draft.structure ?? [])
  const total = agreedTotal(structure, errors)
  const declared = { rules, unresolved: drafts.flatMap((draft) => draft.unresolved ?? []) }
  const { rules: calculation_rules, unresolved } = total === undefined ? declared : withTotalSettled(declared)

  const parsed = parseCustomStandard(rows, structure, { strictAi: fromAi })
  if (fromAi && total === undefined) errors.push('合并后仍缺原文考试总分')
  if (fromAi && !calculation_rules) errors.push('合并后仍缺正式总分计算规则')
  // The interpreter gets the projects of all drafts together, so a slot may name a project that
  // another file brought.
  if (fromAi && calculation_rules && rule) {
    errors.push(
      ...rule.validate({ projects: parsed.projects, max_score: total, calculation_rules, unresolved }).errors,
    )
  }
  // The parser's errors are not in the local list, so its own verdict has to be asked as well.
  return {
    ok: errors.length === 0 && parsed.ok,
    rows,
    structure,
    notes: drafts.flatMap((draft) => draft.notes ?? []),
    errors: [...errors, ...parsed.errors],
    warnings: [...drafts.flatMap((draft) => draft.warnings ?? []), ...parsed.warnings],
    sources: drafts.flatMap((draft) => draft.sources ?? []),
    sheetReport: drafts.flatMap((draft) => draft.sheetReport ?? []),
    calculation_rules,
    unresolved,
    evidence: drafts.map((draft) => draft.evidence).filter(isSet),
    ai_draft: fromAi,
    region_name: region,
    cohort_year: cohort,
  }
}

function agreedText(values: readonly unknown[], conflict: string, errors: string[]): string {
  // Empty texts are no opinion and cannot conflict. Each later text that differs from the first
  // adds one error.
  const [first = '', ...later] = values.map(cellText).filter(Boolean)
  errors.push(...later.filter((text) => text !== first).map(() => conflict))
  return first
}

function agreedTotal(structure: readonly StructurePair[], errors: string[]): number | undefined {
  const totals = structure
    .filter(([key, value]) => cellText(key) === STRUCTURE_KEYS.total && isSet(value))
    .map(([, value]) => numberOf(value))
  // Totals are compared as numbers, so 40 and "40" agree.
  if (new Set(totals).size > 1) errors.push('多文件考试总分冲突')
  return totals[0]
}

/** An AI draft that only lacks what another file may supply brings none. */
function errorsBroughtBy(draft: StandardDraft): string[] {
  if (draft.ok) return []
  // An empty mergeErrors list stays empty here, and only a missing one becomes the general
  // message.
  if (draft.ai_draft) return draft.mergeErrors ?? [UNRECOGNIZED]
  // A failed file without errors is represented by its notes, or else by the general message, so
  // its failure cannot get lost in the merge.
  return [draft.errors, draft.notes].find((messages) => messages?.length) ?? [UNRECOGNIZED]
}

/** Once any file gives the exam's total, a reply's doubt about it is answered. */
function withTotalSettled({ rules, unresolved }: { rules: DraftRules | null; unresolved: unknown[] }) {
  const stillOpen = (points: unknown) =>
    asList(points).filter((point) => !(isMap(point) && point['kind'] === 'max_score'))
  // Open points can stand in the rules as well as beside them, so both lists are filtered. The
  // rules are spread into a new object instead of being changed.
  return {
    rules: rules?.['unresolved'] ? { ...rules, unresolved: stillOpen(rules['unresolved']) } : rules,
    unresolved: stillOpen(unresolved),
  }
}
