/*
 * Checks a standard's formal rules before a total is computed from them. The checks are generators
 * that yield one message per problem, and `validate` gathers the messages in that order.
 * `indexProjects` and `readSlots` also return what they learned on the way, which `problemsOf`
 * needs for its closing checks: active projects must be named by a slot, and the slots' shares
 * must add up to the full score. An unsupported version or type ends the checking at once, while
 * other problems let it go on, so one pass reports as much as possible.
 */
import { type Fields, fieldsOf, isSet, listOf, textOf } from '../../../kit/plain-data.ts'
import type { OpenPoint } from '../standard.ts'
import { ROUNDING_MODES } from './rounding.ts'

export interface EntranceRuleCheck {
  ok: boolean
  errors: string[]
}

const RULE_FIELDS = ['version', 'type', 'components', 'rounding', 'evidence_refs', 'unresolved']
const ROUNDING_FIELDS = ['stage', 'decimals', 'mode']
const SLOT_FIELDS = ['id', 'project_ids', 'contribution_max', 'evidence_ref']
/**
 * Decimal shares add up inexactly, as 0.1 + 0.2 gives 0.30000000000000004, so the sum may differ
 * from the full score by this much.
 */
const SHARE_TOLERANCE = 1e-8

/** Everything that keeps a standard's formal rules from being applied, in the order found. Takes any content. */
export function validate(standard: unknown): EntranceRuleCheck {
  const errors = [...problemsOf(fieldsOf(standard))]
  return { ok: errors.length === 0, errors }
}

/** The points that the source left open, outside the rules and then inside them. */
export function unresolvedOf(standard: unknown): OpenPoint[] {
  const { unresolved, calculation_rules } = fieldsOf(standard)
  // `flat` lets either place hold a list or a single entry: a list is merged in, a lone text
  // counts as one open point.
  return [unresolved, fieldsOf(calculation_rules)['unresolved']].flat().filter(isSet) as OpenPoint[]
}

/** How rules read a number: stricter than what a teacher may type, so no full-width digits. */
export function ruleNumber(value: unknown): number | null {
  // Blank text must not reach `Number`, which would read it as 0. `null` and booleans are kept out
  // for the same reason; '12.5' gives 12.5.
  const number = typeof value === 'number' || isReference(value) ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : null
}

function* problemsOf(standard: Fields): Generator<string> {
  const rules = fieldsOf(standard['calculation_rules'])
  const { version, type, evidence_refs, rounding, components } = rules
  // The version must be the number 1; the text '1' is refused. The checks below presume this shape
  // of rules, so nothing else is reported without it.
  if (version !== 1 || type !== 'sum_components') {
    yield '缺少受支持的正式总分计算规则'
    return
  }
  for (const name of strangeFields(rules, RULE_FIELDS)) yield `不支持的总分规则字段「${name}」`
  if (unresolvedOf(standard).length > 0) yield '原文件仍有未解决的计分、免测或加分规则'
  if (!positive(standard['max_score'])) yield '原文件没有可核对的考试总分'
  const references = listOf(evidence_refs)
  if (references.length === 0 || !references.every(isReference)) yield '总分规则缺少原文依据'
  yield* roundingProblems(fieldsOf(rounding))

  const slots = listOf(components)
  if (slots.length === 0) yield '没有可计算的计分槽'
  // `yield*` passes the messages on and evaluates to the generator's return value, here the
  // projects by id.
  const projects = yield* indexProjects(listOf(standard['projects']))
  const { named, shares } = yield* readSlots(slots, projects)
  // A project is active unless the field is exactly `false`. One that no slot names would silently
  // be left out of the total.
  for (const [id, project] of projects) {
    if (project['active'] !== false && !named.has(id)) yield `项目「${id}」未归入计分槽`
  }
  const fullScore = ruleNumber(standard['max_score'])
  // An unreadable full score was already reported above, so it is not compared again.
  if (fullScore !== null && Math.abs(shares - fullScore) > SHARE_TOLERANCE) {
    yield '计分槽满分合计与考试总分不一致'
  }
}

function* roundingProblems(rounding: Fields): Generator<string> {
  for (const name of strangeFields(rounding, ROUNDING_FIELDS)) yield `不支持的舍入规则字段「${name}」`
  const { stage, mode, decimals } = rounding
  // Without rounding, a mode or number of decimals would contradict the stage, so both must be
  // absent.
  if (stage === 'none') {
    if (decimals != null || mode != null) yield '不取整规则不能同时声明位数或舍入方式'
  } else if (
    (stage !== 'total' && stage !== 'component') ||
    !ROUNDING_MODES.some((known) => known === mode)
  ) {
    yield '舍入阶段或方式未明确'
  } else if (mode === 'half_step') {
    // The step is fixed at 0.5, so decimals may only be absent or 0, and single components cannot
    // use it.
    if (stage !== 'total' || (decimals ?? 0) !== 0) yield 'half_step 只能用于总分且不允许自定义位数'
  } else if (![0, 1, 2, 3].some((allowed) => allowed === decimals)) {
    // The comparison is strict: a missing value or the text '1' fails, as does 4.
    yield '舍入位数未明确'
  }
}

/** Yields the problems of the projects and returns them by id; of two with one id the first. */
function* indexProjects(projects: readonly unknown[]): Generator<string, Map<string, Fields>> {
  const byId = new Map<string, Fields>()
  for (const entry of projects) {
    const project = fieldsOf(entry)
    const { project_id, name, source, evidence_ref } = project
    // Later entries with a known id are reported but do not replace the first, so the slots are
    // checked against one fixed project.
    if (isReference(project_id) && !byId.has(project_id)) byId.set(project_id, project)
    else yield '项目 ID 缺失或重复'
    if (entry && !isReference(source) && !isReference(evidence_ref)) {
      yield `项目「${textOf(project_id || name)}」缺少原文位置`
    }
  }
  return byId
}

/** Yields the problems of the slots and returns which projects they name and what their shares add up to. */
function* readSlots(
  slots: readonly unknown[],
  projects: ReadonlyMap<string, Fields>,
): Generator<string, { named: Set<string>; shares: number }> {
  const slotIds = new Set<string>()
  const named = new Set<string>()
  let shares = 0
  for (const slot of slots.map(fieldsOf)) {
    const { id, project_ids, contribution_max, evidence_ref } = slot
    // A slot without an id of its own is skipped entirely. Its share and projects then count for
    // nothing, so messages about the sum or about unnamed projects can follow.
    if (!isReference(id) || slotIds.has(id)) {
      yield '计分槽 ID 缺失或重复'
      continue
    }
    slotIds.add(id)
    for (const name of strangeFields(slot, SLOT_FIELDS)) yield `计分槽「${id}」含不支持字段「${name}」`
    if (positive(contribution_max)) shares += Number(contribution_max)
    else yield `计分槽「${id}」贡献满分无效`
    if (!isReference(evidence_ref)) yield `计分槽「${id}」缺少原文依据`

    const candidates = listOf(project_ids)
    // The set drops repeats, so a smaller size means that an id is listed twice.
    if (candidates.length === 0 || new Set(candidates).size < candidates.length) {
      yield `计分槽「${id}」候选项目无效`
    }
    for (const candidate of candidates) {
      if (isReference(candidate)) {
        // Unknown ids are added too; this does no harm, because the set is only asked about
        // projects that exist.
        named.add(candidate)
        yield* candidateProblems(candidate, projects.get(candidate))
      } else {
        yield `计分槽「${id}」含无效项目 ID`
      }
    }
  }
  return { named, shares }
}

function* candidateProblems(id: string, project: Fields | undefined): Generator<string> {
  if (!project) {
    yield `计分槽引用未知项目 ${id}`
    return
  }
  const { max_score, manual_only, thresholds } = project
  // `stepOf` in the rule total divides by this maximum, so 0 must not pass.
  if (!positive(max_score)) yield `项目「${id}」满分无效`
  if (manual_only && listOf(thresholds).length > 0) yield `手工分项目「${id}」不应有自动分档`
}

function strangeFields(fields: Fields, known: readonly string[]): string[] {
  // An unknown field is tolerated while it holds nothing; only one with content could change the
  // meaning of the rules.
  return Object.keys(fields).filter((name) => !known.includes(name) && isSet(fields[name]))
}

function isReference(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== ''
}

function positive(value: unknown): boolean {
  // An unreadable number counts as 0 and so fails like 0 itself.
  return (ruleNumber(value) ?? 0) > 0
}
