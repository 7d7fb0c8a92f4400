/*
 * Brings a student's record and a standard together into the analyzed record. The projects that
 * apply are scored first, then either the formal rules or the standard's own selection and sums
 * produce a `Calculation`, a common shape that hides which way was taken. An official total
 * outranks the calculated one, and under a reference standard the calculated one is reported only
 * as `referenceTotal`. The grade is derived last, from the total that finally stands.
 */
import { entryOf, listOf, setEntry } from '../../../kit/plain-data.ts'
import type { AnalyzedRecord, EntranceRecord, RawMap, ScoreMap, TotalSource, TraceStep } from '../record.ts'
import { gradeBandOf } from '../scoring/grade-bands.ts'
import { isReferenceStandard } from '../scoring/identity.ts'
import { numText } from '../scoring/numbers.ts'
import { scoreProject } from '../scoring/project-score.ts'
import { appliesTo, type EntranceStandard, hasFormalRules } from '../standard.ts'
import { abilitiesOf } from './abilities.ts'
import { rawMapOf } from './raw-map.ts'
import type { EntranceRuleResult, RuleInterpreter } from './rule-total.ts'
import { standardTotal } from './standard-total.ts'
import type { ScoredProject } from './tally.ts'

/**
 * Last resort of `fullTotalOf`, when record, standard and projects give no full score.
 */
const DEFAULT_FULL_TOTAL = 100

/**
 * What both ways of calculating return. `missing` holds whatever keeps the total open; under
 * formal rules this includes the `blocked` messages, and the other lists separate unscored
 * projects from open choices.
 */
interface Calculation {
  total: number | null
  fullTotal: number | null
  trace: readonly TraceStep[]
  missing: readonly string[]
  missingProjects: readonly string[]
  openChoices: readonly string[]
  blocked: readonly string[]
}

/**
 * One student's scores, total, grade and abilities under a standard. What is missing leaves the total pending.
 * Without the interpreter, a standard with formal rules gives no total.
 */
export function analyzeRecord(
  standard: EntranceStandard,
  record: EntranceRecord,
  interpreter?: RuleInterpreter | null,
): AnalyzedRecord {
  const raw = rawMapOf(record)
  const official = numText(record.official_score)
  const scored = scoreAll(standard, record, raw)
  // With no applicable project there is nothing to calculate, so the official total is passed on
  // with the abilities that the record already has. The test is against null because an official 0
  // counts.
  if (scored.length === 0 && official !== null) {
    return {
      ...record,
      raw,
      scores: {},
      missing: [],
      total: official,
      total_source: 'official_input',
      max_score: fullTotalOf(record, standard),
      capabilities: record.capabilities || {},
    }
  }

  const scores: ScoreMap = {}
  // `setEntry` rather than plain assignment, because an id such as `__proto__` would otherwise
  // change the prototype instead of storing a score.
  for (const { project, score } of scored) setEntry(scores, project.project_id, score)
  const calculation = hasFormalRules(standard)
    ? byFormalRules(standard, record, scores, interpreter)
    : byOwnRules(standard, record, scored, raw)
  const reference = isReferenceStandard(standard)
  // The official total wins even under a reference standard; without it, such a standard leaves
  // the total null.
  const total = official ?? (reference ? null : calculation.total)
  const band = gradeBandOf(standard, total)
  return {
    ...record,
    raw,
    scores,
    project_missing: calculation.missingProjects,
    missing: official === null ? calculation.missing : [],
    rule_blocked: calculation.blocked,
    rule_pending: calculation.openChoices,
    calculation_total: calculation.total,
    referenceTotal: reference ? calculation.total : null,
    scoring_trace: calculation.trace,
    total,
    grade_label: band?.label ?? null,
    grade_band: band,
    total_source: sourceOf(official, reference),
    max_score: calculation.fullTotal,
    capabilities: abilitiesOf(scored),
  }
}

/** What a record's total is out of: its own word, else the standard's, else what the projects add up to. */
export function fullTotalOf(
  record: EntranceRecord,
  standard: EntranceStandard | null | undefined,
  addedUp = 0,
): number {
  // `||` also passes over 0, which cannot serve as a full score.
  return numText(record.max_score) || numText(standard?.max_score) || addedUp || DEFAULT_FULL_TOTAL
}

/** A typed score outranks the raw result. */
function scoreAll(standard: EntranceStandard, record: EntranceRecord, raw: RawMap): ScoredProject[] {
  return listOf(standard.projects)
    .filter((project) => appliesTo(project, record.gender))
    .map((project) => {
      const typed = numText(entryOf(record.scores, project.project_id))
      // `??` keeps a typed 0. Only a typed score that cannot be read, such as a blank, gives way
      // to the raw result.
      return { project, score: typed ?? scoreProject(project, entryOf(raw, project.project_id)) }
    })
}

function byOwnRules(
  standard: EntranceStandard,
  record: EntranceRecord,
  scored: readonly ScoredProject[],
  raw: RawMap,
): Calculation {
  const { total, missing, trace, fullScore } = standardTotal(standard, scored, raw)
  // The sum over projects or groups is used only if neither record nor standard states a full
  // score.
  const fullTotal = fullTotalOf(record, standard, fullScore)
  return { total, fullTotal, trace, missing, missingProjects: missing, openChoices: [], blocked: [] }
}

function byFormalRules(
  standard: EntranceStandard,
  record: EntranceRecord,
  scores: ScoreMap,
  interpreter: RuleInterpreter | null | undefined,
): Calculation {
  // Without an interpreter the refusal is entered as blocked, so the record shows why its total is
  // null.
  const { total, missing, blocked, trace }: EntranceRuleResult =
    interpreter && standard.calculation_rules
      ? interpreter.calculate(standard, record, scores)
      : { total: null, missing: [], blocked: ['正式总分规则未能完整确认'] }
  // `missing` mixes project ids with messages about undecided slots. `scores` has a key for each
  // applicable project, even one scored null, so an entry found there is a project and any other
  // is an open choice. `Object.hasOwn` keeps inherited names from matching. Unlike under own
  // rules, the full total can stay null here, with no default of 100.
  return {
    total,
    fullTotal: numText(record.max_score) || numText(standard.max_score),
    trace: trace ?? [],
    missing: [...missing, ...blocked],
    missingProjects: missing.filter((entry) => Object.hasOwn(scores, entry)),
    openChoices: missing.filter((entry) => !Object.hasOwn(scores, entry)),
    blocked,
  }
}

function sourceOf(official: number | null, reference: boolean): TotalSource {
  // Checked first, so an official total under a reference standard is still marked as official.
  if (official !== null) return 'official_input'
  return reference ? 'reference_calculated' : 'rule_calculated'
}
