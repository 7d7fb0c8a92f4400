/*
 * Opens the draft for a team, or for a team within a task, and returns the sheet that the page
 * works on. The stored draft is read, fitted to the present task and roster by `restore`, and
 * given its opening date and event by `arrive`; only then is the live draft opened on the result.
 * Work passes through `channel.settle` before it is kept or shown. The stamp is shared by the
 * draft's writer and `carryOver`, which replaces it when the team changes.
 */
import type { Env } from '../../../../../kit/env/env.ts'
import { sameData } from '../../../../../kit/text/canonical-text.ts'
import { openDraft, putAside } from '../../../recording/drafted-state.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import type { Channel } from '../channel.ts'
import type { Place } from '../opening/place.ts'
import { type Stopwatch, timedEvent } from '../scores/race.ts'
import { readRecentEvents } from '../scores/recent-events.ts'
import { arrive } from './arrival.ts'
import { DRAFT_KIND, type DraftStamp, readDraft, writeDraft } from './draft.ts'
import { restore } from './restore.ts'
import type { Sheet } from './sheet.ts'
import type { TeamWork } from './state.ts'

export interface SheetDeps {
  env: Pick<Env, 'local' | 'clock'>
  drafts: FormDrafts
  life: Pick<PageLife, 'binding'>
  channel: Channel
  stopwatch: Pick<Stopwatch, 'isOpen'>
}

export function openSheet({ env, drafts, life, channel, stopwatch }: SheetDeps, place: Place): Sheet {
  const { team, task } = place
  // Not a constant: `write` below reads it at each call, so later writes carry the roster that
  // `carryOver` has set.
  let stamp = stampOf(place)
  const scope = life.binding.formScope
  const plainId = `team:${team.id}${channel.draftTag}${task ? `:t:${task.task_id}` : ''}`
  // Earlier versions went on under an id of its own when the roster had changed.
  const rosterId = `${plainId}:roster:${encodeURIComponent(JSON.stringify(stamp.ids))}`
  // The id alone is not enough: the draft found under it must also carry the same ids in its
  // stamp, otherwise the plain id is used.
  const hasRosterDraft = sameData(readDraft(drafts.read(DRAFT_KIND, rosterId, scope))?.stamp.ids, stamp.ids)
  const form = { kind: DRAFT_KIND, id: hasRosterDraft ? rosterId : plainId, scope }

  const stored = drafts.read(form.kind, form.id, scope)
  const found = readDraft(stored)
  const restored = found && restore(found, stamp, place)
  if (restored?.leftBehind) putAside(drafts, form, stored, env.clock.now())

  const settled = (work: TeamWork) => channel.settle(work, team)
  const { work, notice } = arrive(restored?.work && settled(restored.work), place, {
    now: env.clock.now(),
    channel,
    recentEvents: readRecentEvents(env),
    timedEvent: timedEvent({ env, stopwatch }, place),
  })
  const draft = openDraft(env, drafts, {
    ...form,
    // Gives the work as `arrive` left it, not as it was stored, and nothing if no readable draft
    // was found.
    read: () => found && settled(work),
    write: (next) => writeDraft({ stamp, work: next }),
    fresh: settled(work),
  })
  // Or the next opening would put the same draft aside once more.
  if (restored?.notice) draft.add(settled(work))

  return {
    ...place,
    opened: draft.now.peek(),
    openedAt: env.clock.now(),
    events: channel.events.filter((event) => !task || task.projects.some(({ key }) => key === event)),
    notice: restored?.notice || notice,
    work: draft.now,
    trouble: draft.trouble,
    stored: () => env.local.get(drafts.key(form.kind, form.id, scope)),
    keep: (next) => draft.change(settled(next)),
    show: (next) => draft.add(settled(next)),
    carryOver(team) {
      const now = { ...place, team }
      // Taken before the stamp is replaced, so that the copy put aside still names the roster it
      // was made for. The carried work is added only afterwards, under the new stamp.
      const left = { stamp, work: draft.now.peek() }
      const { work, leftBehind, notice } = restore(left, stampOf(now), now)
      if (leftBehind) putAside(drafts, form, writeDraft(left), env.clock.now())
      stamp = stampOf(now)
      if (notice) draft.add(settled(work))
      return notice
    },
  }
}

/**
 * Sorting keeps a mere change in the members' order from looking like a new roster. Null stands
 * for no task, matching what `readDraft` fills in.
 */
const stampOf = ({ team, task }: Place): DraftStamp => ({
  taskRevision: task?.revision ?? null,
  taskRuleFingerprint: task?.ruleFingerprint ?? null,
  ids: team.members.map(({ member_id }) => member_id).sort(),
})
