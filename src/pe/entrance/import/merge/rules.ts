/*
 * Folds the formal-total rules of several drafts into one set, from left to right. Single members
 * come from the earlier draft and are filled from the later one, while references, slots and open
 * points are joined as lists. Disagreements are reported and the earlier value stays, so the
 * result may be used only when no error was added.
 */
import { entryOf, type Fields, isMap, isSet } from '../../../../kit/plain-data.ts'
import { asList, cellText, numberOf } from '../cells.ts'
import type { DraftRules } from '../draft.ts'

/** The formal-total rules of several drafts as one, a copy; null when none has any. */
export function mergeRules(all: readonly DraftRules[], errors: string[]): DraftRules | null {
  // The round trip through JSON copies every level, so the joined rules share no list or slot with
  // the drafts.
  const [first, ...later]: DraftRules[] = JSON.parse(JSON.stringify(all))
  return first ? later.reduce((held, next) => joinRules(held, next, errors), first) : null
}

function joinRules(held: DraftRules, later: DraftRules, errors: string[]): DraftRules {
  if (held['version'] !== later['version'] || held['type'] !== later['type'])
    errors.push('多文件计算规则类型冲突')
  // Rounding that only one side gives is no conflict, and the result takes it over.
  if (held['rounding'] && later['rounding'] && cellText(held['rounding']) !== cellText(later['rounding'])) {
    errors.push('多文件舍入规则冲突')
  }
  // The lists must follow the spread, or the earlier draft's own lists would replace the joined
  // ones.
  return {
    ...filledFrom(held, later),
    evidence_refs: union(held['evidence_refs'], later['evidence_refs']),
    components: joinSlots(asList(held['components']), asList(later['components']), errors),
    unresolved: [...asList(held['unresolved']), ...asList(later['unresolved'])],
  }
}

function joinSlots(held: readonly unknown[], later: readonly unknown[], errors: string[]): unknown[] {
  const slots = [...held]
  for (const slot of later) {
    // Without a match the index is -1 and the lookup gives undefined, so the slot is appended, as
    // is anything that is not an object.
    const at = slots.findIndex((other) => isMap(other) && isMap(slot) && other['id'] === slot['id'])
    const known = slots[at]
    if (isMap(known) && isMap(slot)) slots[at] = joinSlot(known, slot, errors)
    else slots.push(slot)
  }
  return slots
}

function joinSlot(held: Fields, later: Fields, errors: string[]): Fields {
  if (numberOf(held['contribution_max']) !== numberOf(later['contribution_max'])) {
    errors.push(`计分槽「${cellText(held['id'])}」贡献满分冲突`)
  }
  const places = [held['evidence_ref'], later['evidence_ref']].filter(
    (place) => typeof place === 'string' && place,
  )
  return {
    ...filledFrom(held, later),
    evidence_ref: [...new Set(places)].join('；'),
    project_ids: union(held['project_ids'], later['project_ids']),
  }
}

/** Also a member that nobody knows is taken along: the interpreter must see it, to refuse it. */
function filledFrom(held: Fields, later: Fields): Fields {
  const holds = (name: string) => isSet(entryOf(held, name))
  return { ...held, ...Object.fromEntries(Object.entries(later).filter(([name]) => !holds(name))) }
}

function union(first: unknown, second: unknown): unknown[] {
  // A Set keeps first occurrences in order: "jump" joined with "jump" and "rope" gives "jump",
  // "rope".
  return [...new Set([...asList(first), ...asList(second)])]
}
