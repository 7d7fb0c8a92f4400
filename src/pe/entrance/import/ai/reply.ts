/*
 * Reads what a model's reply says besides its projects. The standard is unwrapped first, and its
 * facts and structure pairs are then taken from the object found. Rules and group lists of the
 * wrong type add a message to the caller's array, which the caller uses to fail the draft.
 */
import { type Fields, fieldsOf, isMap, isSet, parseJson } from '../../../../kit/plain-data.ts'
import { asList, cellText, type StructurePair } from '../cells.ts'
import type { DraftFacts, DraftRules } from '../draft.ts'
import { groupIdsOf, STRUCTURE_KEYS } from '../vocabulary.ts'

/** A standard as a model describes it. Any member may be missing, or be something else than it should. */
export type AiStandardReply = Fields

/** The standard in a reply, which may be wrapped in prose; nothing when there is none. */
export function standardInReply(input: unknown): AiStandardReply | undefined {
  const reply = typeof input === 'string' ? jsonIn(input) : input
  if (!isMap(reply)) return undefined
  // The standard may sit under its own key or be the reply itself. Missing projects are accepted,
  // but projects of another type reject the whole reply.
  const standard = reply['standard'] ?? reply
  return isMap(standard) && Array.isArray(standard['projects'] ?? []) ? standard : undefined
}

export function factsOf(reply: AiStandardReply, errors: string[]): DraftFacts {
  return {
    calculation_rules: rulesOf(reply['calculation_rules'], errors),
    unresolved: asList(reply['unresolved']).filter(isSet),
    evidence: reply['evidence'] ?? null,
    region_name: cellText(reply['region_name']),
    cohort_year: cellText(reply['cohort_year']),
  }
}

/** The rows of the structure sheet that the reply fills. */
export function structureOf(reply: AiStandardReply, errors: string[]): StructurePair[] {
  const selection = fieldsOf(reply['structure'] ?? reply['selection_rules'])
  const groupsPair = (key: string, groups: unknown) => {
    if (Array.isArray(groups)) return [key, groupIdsOf(groups, errors).join(';')]
    if (isSet(groups)) errors.push(`${key}必须是数组`)
    // A pair without a value is dropped by the filter below, so an absent or malformed list leaves
    // no row.
    return [key]
  }
  return [
    [STRUCTURE_KEYS.total, reply['max_score']],
    groupsPair(STRUCTURE_KEYS.required, selection['required_groups']),
    groupsPair(STRUCTURE_KEYS.optional, selection['optional_groups']),
    [STRUCTURE_KEYS.optionalCount, selection['optional_group_count']],
    [STRUCTURE_KEYS.scheme, reply['scheme']],
    [STRUCTURE_KEYS.title, reply['title']],
  ].filter(([, value]) => isSet(value))
}

function jsonIn(text: string): unknown {
  // Cutting from the first { to the last } removes prose on both sides. Without braces the call is
  // slice(-1, 0), which gives empty text.
  return parseJson(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1))
}

function rulesOf(rules: unknown, errors: string[]): DraftRules | null {
  if (rules === undefined || rules === null) return null
  if (!isMap(rules)) {
    errors.push('calculation_rules 必须是规则对象')
    return null
  }
  // A malformed member is reported, yet the rules are still returned as they came. The defaults
  // let absent members pass.
  if (!Array.isArray(rules['components'] ?? [])) errors.push('components 必须是计分槽数组')
  if (!Array.isArray(rules['evidence_refs'] ?? [])) errors.push('evidence_refs 必须是原文位置数组')
  if (!isMap(rules['rounding'] ?? {})) errors.push('rounding 必须是舍入规则对象')
  return rules
}
