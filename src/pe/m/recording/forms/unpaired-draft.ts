import { scalarText } from '../../../../kit/plain-data.ts'
import { normClass } from '../../../class-key.ts'
import { ownerOfFormScope } from '../../hub/account/owner-scope.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { HubConfig } from '../../hub/records.ts'
import type { FormDrafts } from '../../shell/drafts/store.ts'
import { classChoices } from '../class/choices.ts'
import type { DraftForm } from '../drafted-state.ts'

/** Where the same teacher's drafts lie while the phone has no computer. */
export const unpairedScope = (scope: string): string => JSON.stringify([ownerOfFormScope(scope), 'local'])

/**
 * The names under which the phone may have had the class while it had no computer: 五年级3班 may have been 五（3）班 in its own
 * roster. A name that another class of the computer has means that class.
 */
export function unpairedNames(
  hub: Pick<MHub, 'localRoster'>,
  config: HubConfig,
  className: string,
): string[] {
  const taken = classChoices(config).map(({ name }) => name)
  const alike = hub
    .localRoster()
    .map((row) => scalarText(row.className))
    .filter((name) => normClass(name) === normClass(className) && !taken.includes(name))
  return [...new Set([className, ...alike])]
}

/**
 * What the same teacher typed while the phone had no computer goes on in the form of the paired one, unless that holds
 * something already. `unpairedId`: where it lies; without a computer a class is known by its name alone.
 */
export function moveUnpairedDraft(
  drafts: FormDrafts,
  { kind, id, scope }: Pick<DraftForm<unknown>, 'kind' | 'id' | 'scope'>,
  unpairedId: string,
  isUsed: (draft: unknown) => boolean,
): void {
  const unpaired = unpairedScope(scope)
  const left = scope === unpaired ? null : drafts.read(kind, unpairedId, unpaired)
  if (!isUsed(left)) return
  const here = drafts.read(kind, id, scope)
  // The app may have ended between the two steps.
  const isMoved = JSON.stringify(here) === JSON.stringify(left)
  if (!isMoved && isUsed(here)) return
  try {
    if (!isMoved) drafts.write(kind, id, Object(left), scope)
    drafts.clear(kind, unpairedId, unpaired)
  } catch {
    // A full phone keeps it where it is, for a later visit.
  }
}
