/*
 * Defines the stored form of a stopwatch round with its laps, and decides whether a value read
 * back can be used. `isRoundOf` first tests the shape with valibot, then whether the parts agree:
 * names with roster, laps with roster, and each submission with its lap and round. The types are
 * inferred from the forms, so a change to a form changes both the check and the type.
 */
import * as v from 'valibot'

/**
 * A round with more laps fails `isRoundOf` when it is read, so whoever adds laps has to stop here.
 */
export const MOST_LAPS = 200

const filled = v.pipe(v.string(), v.nonEmpty())
const milliseconds = v.pipe(v.number(), v.finite(), v.minValue(0))

const lapForm = v.object({
  /** Also its operation id in the outbox. */
  id: filled,
  ms: milliseconds,
  date: milliseconds,
  athleteId: v.optional(v.string()),
  saveState: v.optional(v.picklist(['pending', 'saving', 'saved', 'failed', 'unknown'])),
  submission: v.optional(
    v.object({
      athleteId: v.string(),
      event: v.string(),
      date: v.number(),
      score: v.number(),
      groupId: v.nullish(v.string()),
    }),
  ),
  saved: v.optional(v.boolean()),
  recordId: v.optional(v.pipe(v.number(), v.safeInteger(), v.minValue(1))),
})

const roundForm = v.object({
  version: v.literal(1),
  id: v.pipe(v.string(), v.startsWith('sw-')),
  running: v.boolean(),
  /** The instant from which a running clock counts. */
  base: milliseconds,
  /** What a stopped clock shows. */
  time: milliseconds,
  event: v.string(),
  groupId: v.nullable(v.string()),
  rosterIds: v.array(filled),
  mode: v.picklist(['arrival', 'direct']),
  laps: v.pipe(v.array(lapForm), v.maxLength(MOST_LAPS)),
  /** The names, for timing without the cloud. */
  prepared: v.optional(
    v.object({
      teamId: v.nullable(v.string()),
      teamName: v.string(),
      eventLabel: v.string(),
      roster: v.array(
        v.object({ id: v.string(), name: v.pipe(v.string(), v.regex(/\S/)), className: v.string() }),
      ),
    }),
  ),
})

export type StopwatchLap = v.InferOutput<typeof lapForm>
export type StopwatchRound = v.InferOutput<typeof roundForm>

/** Whether a stored value is a round of this team in which everything agrees. */
export function isRoundOf(teamId: unknown, round: unknown): round is StopwatchRound {
  // Everything below relies on this shape. Fields that the form does not know are neither refused
  // nor removed.
  if (!v.is(roundForm, round)) return false
  const { rosterIds, laps, prepared } = round
  // The names must list the same ids in the same order as `rosterIds`. A round without names does
  // not say whose team it is, so it passes for any `teamId`.
  const namesFit =
    !prepared ||
    (prepared.teamId === teamId &&
      prepared.roster.length === rosterIds.length &&
      prepared.roster.every(({ id }, at) => id === rosterIds[at]))
  return (
    namesFit &&
    allDiffer(rosterIds) &&
    allDiffer(laps.map(({ id }) => id)) &&
    laps.every((lap) => fits(lap, round))
  )
}

/** Seconds to the hundredth, halves up. */
export function stopwatchScore(ms: number): number {
  // 1005 ms gives 100.5, then 101, then 1.01. Dividing by 1000 first and using `toFixed(2)` would
  // give 1.00.
  return Math.round(ms / 10) / 100
}

/**
 * A lap without an athlete has nothing to confirm. Either mark is enough, because a receipt
 * without a usable record id sets only `saveState`.
 */
export function lapUnconfirmed({ athleteId, saved, saveState }: StopwatchLap): boolean {
  return Boolean(athleteId) && !saved && saveState !== 'saved'
}

function fits(lap: StopwatchLap, round: StopwatchRound): boolean {
  const { athleteId, saveState = 'pending', submission } = lap
  if (athleteId !== undefined && !round.rosterIds.includes(athleteId)) return false
  // A lap marked as saved must name its athlete and its record.
  if (lap.saved && (!athleteId || !lap.recordId)) return false
  // Without a submission a lap can only be pending, which is also what a missing state means.
  if (!submission) return saveState === 'pending'
  // Earlier versions rounded the binary fraction, which puts some halves down.
  const scores = [stopwatchScore(lap.ms), Number((lap.ms / 1000).toFixed(2))]
  // The submission repeats values of the lap and the round. Changing the event, group, athlete or
  // date in one place only makes the whole round unreadable.
  return (
    submission.athleteId === athleteId &&
    submission.event === round.event &&
    submission.date === lap.date &&
    (submission.groupId ?? null) === round.groupId &&
    scores.includes(submission.score)
  )
}

function allDiffer(ids: readonly string[]): boolean {
  return new Set(ids).size === ids.length
}
