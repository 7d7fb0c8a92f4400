import { rowKey, type Sheet, type Submission, unnumbered } from './sheet.ts'

/** What becomes of a sheet that an earlier visit has left. */
export interface CarriedOver {
  sheet: Sheet
  /** The class is no longer the one that its results were taken in. */
  rosterChanged: boolean
  /** It holds work that was done under other rules of the task: it stays as it is, and nothing is added. */
  blocked: boolean
}

/**
 * Brings a stored sheet to the class and task of `fresh`. Pending rows stay whoever has left: they are still to be
 * handed over. `isGiven`: the outbox has this record.
 */
export function carryOver(
  stored: Sheet,
  fresh: Sheet,
  isGiven: (record: Submission) => boolean,
): CarriedOver {
  const { ids, taskRevision, taskRuleFingerprint } = fresh
  const sameRules = stored.taskRevision === taskRevision && stored.taskRuleFingerprint === taskRuleFingerprint
  const hasOpenWork = stored.laps.length > 0 || unnumbered(stored).length > 0 || !stored.unsent.every(isGiven)
  if (!sameRules && hasOpenWork) return { sheet: fresh, rosterChanged: false, blocked: true }

  const isListed = (key: string) => ids.includes(key)
  const isKnown = ids.filter((key) => key === stored.currentRef).length === 1
  const nobody = stored.input.trim() ? '' : fresh.currentRef
  const hasResults = stored.pending.length + stored.recorded.length + stored.laps.length > 0
  return {
    sheet: {
      ...stored,
      taskRevision,
      taskRuleFingerprint,
      ids,
      date: stored.date || fresh.date,
      recorded: stored.recorded.filter((row) => isListed(rowKey(row))),
      laps: stored.laps.filter(({ key }) => !key || isListed(key)),
      currentRef: isKnown ? stored.currentRef : nobody,
    },
    rosterChanged: hasResults && JSON.stringify(stored.ids) !== JSON.stringify(ids),
    blocked: false,
  }
}
