/*
 * Puts together everything that one test item needs on screen. The sheet comes first, the standing
 * is derived from it, and the commits use both; these three form the `work` that the other pieces
 * share. Pieces that depend on one another are handed the same instances, so the order of creation
 * in `openItem` follows those dependencies.
 */
import { computed, type ReadonlySignal } from '@preact/signals'
import { type Assigning, createAssigning } from './assign/assigning.ts'
import { createStudentMenu, type StudentMenu } from './assign/student-menu.ts'
import type { Desk } from './desk.ts'
import { type Groups, groupsOf } from './groups/groups.ts'
import { createPlanning, type Planning } from './groups/planning.ts'
import type { Batch } from './opening/batches.ts'
import type { FitnessProject } from './opening/projects.ts'
import { type StudentLine, studentLines } from './overview/student-rows.ts'
import { createEntry, type Entry } from './single/entry.ts'
import { createFinishOrder, type FinishOrder } from './timed/finish-order.ts'
import { createLanes, type Lanes } from './timed/lanes.ts'
import { createRound, type TimedRound } from './timed/round.ts'
import { commitsOf } from './work/commit.ts'
import type { ItemWork } from './work/item.ts'
import { openSheet } from './work/sheet.ts'
import { standingIn } from './work/standing.ts'

/** One item of one batch, with every way of recording it. Another item or batch is another one of these. */
export interface ItemTest extends ItemWork {
  readonly desk: Desk
  readonly lines: ReadonlySignal<readonly StudentLine[]>
  readonly entry: Entry
  readonly assigning: Assigning
  readonly menu: StudentMenu
  readonly groups: Groups
  readonly planning: Planning
  readonly lanes: Lanes
  readonly round: TimedRound
  readonly finishOrder: FinishOrder
}

/** What each piece of the screen is handed. */
export interface ItemProps {
  item: ItemTest
}

export function openItem(desk: Desk, batch: Batch, project: FitnessProject): ItemTest {
  const sheet = openSheet(desk, batch, project)
  const standing = standingIn(desk, sheet)
  // One object for all pieces: a second sheet for the same item would split its state.
  const work: ItemWork = { sheet, standing, commits: commitsOf(desk, sheet, standing) }
  const entry = createEntry(desk, work)
  const assigning = createAssigning(desk, work)
  // The menu gets the `entry` that is also returned, so both act on the same one.
  const menu = createStudentMenu(desk, work, entry)
  const groups = groupsOf(work)
  const planning = createPlanning(desk, work, groups)
  const lanes = createLanes(desk, work, groups)
  // `lines` is computed again only after a signal read by `studentLines` has changed. The round
  // shares `lanes` with the screen, and the finish order builds on four of the pieces made above.
  return {
    ...work,
    desk,
    lines: computed(() => studentLines(desk, work)),
    entry,
    assigning,
    menu,
    groups,
    planning,
    lanes,
    round: createRound(desk, work, lanes),
    finishOrder: createFinishOrder(desk, work, { groups, planning, assigning, menu }),
  }
}
