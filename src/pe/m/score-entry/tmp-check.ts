/*
 * Calls three functions of score entry once each with fixed sample arguments and gives back their
 * results as an array.
 */
import type { MHub } from '../hub/mhub-api.ts'
import type { HubConfig } from '../hub/records.ts'
import { PE_ENTRY_PICKER } from './entry-picker.ts'
import { resolveScope } from './pe-class-scope-resolve.ts'
export const f = (c: HubConfig, h: MHub) => [
  resolveScope(c, { peClassId: 'x' }),
  PE_ENTRY_PICKER.filterCandidates(c.students ?? [], [], ''),
  PE_ENTRY_PICKER.confirmStudentSwitch(h.sheet, true),
]
