/*
 * Turns a model's reply into a draft of rows and structure pairs, collecting problems as messages.
 * The reply is unwrapped first; then its facts, projects and structure are read, each adding
 * complaints to shared arrays, so these reads must finish before the arrays are spread into the
 * notes. A partial draft ends there, while a full one also goes through parseCustomStandard and
 * the rule checker. Laying policy pairs over a finished table draft is a separate step.
 */
import { isSet, listOf } from '../../../../kit/plain-data.ts'
import { asList, cellText, numberOf, type StructurePair } from '../cells.ts'
import { NO_PROJECTS, parseCustomStandard } from '../custom/custom-standard.ts'
import { NO_EXAM_TOTAL } from '../custom/structure.ts'
import type { DraftFacts, RuleChecker, StandardDraft } from '../draft.ts'
import { rowsOfProjects } from './project-rows.ts'
import { type AiStandardReply, factsOf, standardInReply, structureOf } from './reply.ts'

export interface AiDraftOptions {
  /** The reply covers a part of a standard, and will be merged with others. */
  partial?: boolean
  /** A standard of the older kind, without formal-total rules. */
  allowLegacy?: boolean
}

const UNREADABLE = '项目 JSON 格式无效'

/** A model's reply, as text or parsed, as a draft. Nothing that it leaves open is guessed, and nothing throws. */
export function parseAiStandardDraft(
  input: unknown,
  options?: AiDraftOptions,
  rule?: RuleChecker,
): StandardDraft {
  const reply = standardInReply(input)
  if (!reply) {
    return {
      ok: false,
      rows: [],
      structure: [],
      notes: [UNREADABLE],
      mergeErrors: [UNREADABLE],
      ai_draft: true,
    }
  }
  const { partial = false, allowLegacy = false } = options ?? {}
  // Two lists keep messages on rules apart from those on projects, so that the gaps can stand
  // between them in the notes.
  const ofRules: string[] = []
  const ofProjects: string[] = []
  const facts = factsOf(reply, ofRules)
  const rows = rowsOfProjects(reply['projects'], partial, ofProjects)
  const structure = structureOf(reply, ofProjects)
  const malformed = [...ofRules, ...ofProjects]
  const read = { rows, structure, ...facts, ai_draft: true }
  if (partial) {
    // A part may lack things, so only malformed content makes it fail here.
    return {
      ok: malformed.length === 0,
      ...read,
      notes: malformed,
      warnings: [],
      mergeErrors: [...malformed],
    }
  }

  // Only the errors and warnings of this parse are used. The draft keeps the rows as read, not the
  // parsed projects.
  const parsed = parseCustomStandard(rows, structure, { strictAi: !allowLegacy })
  const notes = [
    ...ofRules,
    ...gapsIn(reply, facts, allowLegacy),
    ...ofProjects,
    ...ruleErrors(reply, facts, rule),
    ...(rows.length === 0 ? ['没有可识别的项目 JSON'] : []),
    ...parsed.errors,
  ]
  // Another file can still bring the projects or the total, so these two errors block this draft
  // but not a merge. They are recognised by their exact text.
  const incurable = parsed.errors.filter((error) => error !== NO_PROJECTS && error !== NO_EXAM_TOTAL)
  return {
    ok: notes.length === 0,
    ...read,
    notes,
    warnings: parsed.warnings,
    mergeErrors: [...malformed, ...incurable],
  }
}

/** The draft of the scoring tables with the facts of the policy text laid over it: the text wins. */
export function mergeAiDrafts<Draft extends StandardDraft | null | undefined>(
  tableDraft: Draft,
  policyPairs?: readonly (StructurePair | null | undefined)[] | null,
): Draft | StandardDraft {
  // A missing or failed draft goes back as it is, with its own messages.
  if (!tableDraft?.ok) return tableDraft
  const structure = [...tableDraft.structure]
  for (const [key, value] of listOf(policyPairs).map(listOf)) {
    if (!cellText(key) || !isSet(value)) continue
    // The first row with exactly this key is replaced in place. If the table holds 考试总分 100 at
    // index 0, a policy value of 60 takes index 0, while a key not yet held is appended.
    const at = structure.findIndex(([held]) => held === key)
    structure[at < 0 ? structure.length : at] = [key, value]
  }
  return {
    ok: true,
    rows: tableDraft.rows,
    structure,
    notes: [...tableDraft.notes],
    calculation_rules: tableDraft.calculation_rules ?? null,
    unresolved: [...(tableDraft.unresolved ?? [])],
    evidence: tableDraft.evidence ?? null,
    mergeErrors: [...(tableDraft.mergeErrors ?? [])],
    ai_draft: Boolean(tableDraft.ai_draft),
    region_name: tableDraft.region_name ?? '',
    cohort_year: tableDraft.cohort_year ?? '',
  }
}

/** What the reply lacks, and another file of the same standard may bring. */
function gapsIn(reply: AiStandardReply, facts: DraftFacts, allowLegacy: boolean): string[] {
  const gaps: string[] = []
  if (facts.unresolved.length > 0) gaps.push('AI 声明存在未能落实的规则（unresolved），正式总分暂停计算')
  if (allowLegacy) return gaps
  // The negated comparison also catches NaN, which numberOf gives for blank or non-numeric text,
  // besides 0 and negatives.
  if (!(numberOf(reply['max_score']) > 0)) gaps.push('原文考试总分未确认，不能推断为100分或各项相加')
  if (!facts.calculation_rules) gaps.push('AI 新导入缺少 calculation_rules，不能按旧标准默认求和')
  return gaps
}

function ruleErrors(
  reply: AiStandardReply,
  facts: DraftFacts,
  rule: RuleChecker | undefined,
): readonly string[] {
  const { calculation_rules, unresolved } = facts
  // For a new import gapsIn already reports missing rules, so nothing is added here.
  if (!rule || !calculation_rules) return []
  const projects = asList(reply['projects'])
  return rule.validate({ projects, max_score: reply['max_score'], calculation_rules, unresolved }).errors
}
