import { publish } from '../../kit/publish.ts'
import { attachStudent } from './confirm-card.ts'
import { HINT_LINES, PRESETS } from './examples.ts'
import { splitStudent } from './mentions.ts'
import { resolveStudent } from './names.ts'
import { cnNumber, normClass } from './numerals.ts'
import { parse } from './parse.ts'
import { filterScoped, scopedKey, scopeTag, tagScoped } from './scopes.ts'
import { undoPlan } from './undo-plan.ts'
import { buildWrites } from './writes.ts'

/** One short sentence of the teacher: what it means, what it writes once confirmed, and how that is taken back. */
export const QUICK_CMD = publish('QUICK_CMD', {
  parse,
  resolveStudent,
  splitStudent,
  attachStudent,
  cnNumber,
  normClass,
  buildWrites,
  undoPlan,
  scopeTag,
  scopedKey,
  tagScoped,
  filterScoped,
  PRESETS,
  HINT_LINES,
})
