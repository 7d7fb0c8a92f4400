import { sameData } from '../../../../../kit/text/canonical-text.ts'
import { memberById, type Team } from '../opening/teams.ts'
import type { SentCall, TeamWork } from './state.ts'

/** As many as a coach may still correct. */
const KEPT = 8

const isOf =
  ({ date, sessionId }: TeamWork) =>
  (call: SentCall): boolean =>
    call.date === date && call.sessionId === sessionId

/** What to remember once the work is sent: for the computer each attendance takes the place of the one before. */
export function sentCallsWith(work: TeamWork): readonly SentCall[] {
  if (work.tab !== 'attend') return work.sentCalls
  const { date, sessionId, marks } = work
  const others = work.sentCalls.filter((call) => !isOf(work)(call))
  return marks.size > 0 ? [...others, { date, sessionId, marks, carried: false }].slice(-KEPT) : others
}

/** The marks that the computer has for the shown day and session, as far as this phone has sent them. */
export function sentMarks(work: TeamWork, team: Team): TeamWork['marks'] {
  const marks = work.sentCalls.find(isOf(work))?.marks ?? new Map()
  return new Map([...marks].filter(([id]) => memberById(team, id)))
}

/** The work that the next mark is made on. Only the first one after sending brings the sent marks back. */
export function withSentMarks(work: TeamWork, team: Team): TeamWork {
  const call = work.sentCalls.find(isOf(work))
  if (!call || call.carried) return work
  return {
    ...work,
    marks: new Map([...sentMarks(work, team), ...work.marks]),
    sentCalls: work.sentCalls.map((one) => (one === call ? { ...one, carried: true } : one)),
  }
}

/** The work in another session of its day, whose sent marks have yet to be brought in. */
export function inSession(work: TeamWork, sessionId: string): TeamWork {
  const isThere = isOf({ ...work, sessionId })
  const sentCalls = work.sentCalls.map((call) => (isThere(call) ? { ...call, carried: false } : call))
  return { ...work, sessionId, sentCalls }
}

/** The work without its own marks of members for whom one was sent. */
export function yieldingToSent(work: TeamWork, team: Team): TeamWork {
  const sent = sentMarks(work, team)
  return { ...work, marks: new Map([...work.marks].filter(([id]) => !sent.has(id))) }
}

/** The work without marks that are just those that were sent: there is nothing to submit. */
export function withoutSentMarks(work: TeamWork, team: Team): TeamWork {
  const call = work.sentCalls.find(isOf(work))
  if (!call || !sameData(Object.fromEntries(work.marks), Object.fromEntries(sentMarks(work, team))))
    return work
  return {
    ...work,
    marks: new Map(),
    sentCalls: work.sentCalls.map((one) => (one === call ? { ...one, carried: false } : one)),
  }
}
