import type { Round } from '../../../timing/run-roster/round.ts'
import type { Pupil } from './pupils.ts'
import {
  followsDay,
  rowKey,
  type Sheet,
  type Submission,
  type TermEndScoreRow,
  turnedBack,
  withGiven,
} from './sheet.ts'

/** What becomes of a sheet that an earlier visit has left. */
export interface CarriedOver {
  sheet: Sheet
  /** The class is no longer the one that its results were taken in. */
  rosterChanged: boolean
  /** While there is such work the draft stays as it is, and `sheet` is empty. */
  outdated?: OutdatedWork | undefined
}

/** What was done under other rules of the task, and never left the phone. */
export interface OutdatedWork {
  laps: Round
  results: readonly TermEndScoreRow[]
  /** The sheet without it, as the page can go on with it. */
  rest: Sheet
}

/**
 * Brings a stored sheet to the class and task of `fresh`. Pending rows stay whoever has left: they are still to be
 * handed over. `isGiven`: the outbox has this record.
 */
export function carryOver(
  stored: Sheet,
  fresh: Sheet,
  pupils: readonly Pupil[],
  isGiven: (record: Submission) => boolean,
): CarriedOver {
  const { ids, taskRevision, taskRuleFingerprint } = fresh
  const sameRules = stored.taskRevision === taskRevision && stored.taskRuleFingerprint === taskRuleFingerprint
  const { laps, results, rest } = partedWork(stored, isGiven)
  if (!sameRules && laps.length + results.length > 0) {
    const outdated = { laps, results, rest: carryOver(rest, fresh, pupils, isGiven).sheet }
    return { sheet: fresh, rosterChanged: false, outdated }
  }

  const isListed = (key: string) => ids.includes(key)
  const isKnown = ids.filter((key) => key === stored.current).length === 1
  const { date, dateChosen } = followsDay(stored) || !stored.date ? fresh : stored
  const hasResults = stored.pending.length + stored.recorded.length + stored.laps.length > 0
  const sheet: Sheet = {
    ...stored,
    taskRevision,
    taskRuleFingerprint,
    ids,
    date,
    dateChosen,
    recorded: stored.recorded.filter((row) => isListed(rowKey(row))),
    laps: stored.laps.filter(({ key }) => !key || isListed(key)),
    current: isKnown ? stored.current : '',
  }
  return {
    sheet: turnedBack(sheet, pupils),
    rosterChanged: hasResults && JSON.stringify(stored.ids) !== JSON.stringify(ids),
  }
}

function partedWork(stored: Sheet, isGiven: (record: Submission) => boolean): OutdatedWork {
  const { laps, pending: results, ...given } = stored.unsent.filter(isGiven).reduce(withGiven, stored)
  const isShown = given.rawValue !== null && results.some((row) => rowKey(row) === given.current)
  const field = isShown ? { rawValue: null, input: '' } : {}
  return { laps, results, rest: { ...given, ...field, laps: [], pending: [], unsent: [] } }
}
