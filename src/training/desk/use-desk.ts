/*
 * Builds the one object that the desk's views work with, and hands it to them through a context.
 * The team is settled first, because the growth item is picked from its sub-events and the reads
 * need both. State tied to a school or team is made anew when either changes, while `choices` is
 * handed in from outside and outlives such a change.
 */
import { type Signal, signal } from '@preact/signals'
import { createContext } from 'preact'
import { useContext, useEffect, useMemo } from 'preact/hooks'
import { failureText } from '../../kit/text/failure-text.ts'
import { todayStrUtc8 } from '../catalogue/utc8-dates.ts'
import { type SchoolScope, useSchoolScope, useUntilReplaced } from '../page-kit/scope.ts'
import type { ScoreRecord } from '../records/records-api.ts'
import { useTraining } from '../use-training.ts'
import type { DeskChoices, DeskToast } from './choices.ts'
import { createEntryForm, type EntryForm } from './entry/form.ts'
import { followWorkbench } from './follow-workbench.ts'
import type { ViewKey } from './frame/views.ts'
import { type DeskReads, useDeskReads } from './use-reads.ts'
import { type DeskTeam, useDeskTeam } from './use-team.ts'

/** What the five views share. */
export interface Desk extends DeskReads {
  scope: SchoolScope
  choices: DeskChoices
  team: DeskTeam
  /** YYYY-MM-DD. */
  today: string
  /** The item of the growth view: the chosen one where the team has it, else the team's primary one. */
  growthEvent: string
  selectedRecord: Signal<ScoreRecord | undefined>
  /** Empty: the top of the ranking. */
  growthAthlete: Signal<string>
  entry: EntryForm
  openEntry(): void
  openPage(view: ViewKey): void
  say(text: string, kind?: DeskToast['kind']): void
  sayFailure(error: unknown, otherwise: string): void
}

export const DeskContext = createContext<Desk | undefined>(undefined)

export function useDesk(): Desk {
  const desk = useContext(DeskContext)
  if (!desk) throw new Error('The view stands outside the desk')
  return desk
}

/** For the frame, which is drawn only while a teacher is linked and the vault is open. */
export function useNewDesk(choices: DeskChoices): Desk {
  const training = useTraining()
  const scope = useSchoolScope()
  const team = useDeskTeam(scope)
  const today = todayStrUtc8(training.env.clock.now())
  const primary = team.subEvents[0]?.key ?? ''
  // A choice kept from another team may name an item that this one lacks. With sub-events `a` and
  // `b`, a stored `b` stays, while a stored `c` becomes `a`.
  const growthEvent = team.subEvents.find(({ key }) => key === choices.growthEvent.value)?.key ?? primary
  const reads = useDeskReads(scope, team, today, growthEvent)

  // New signals for a new school or team, so that a record or athlete picked before is not carried
  // over.
  const ofThisTeam = useMemo(
    () => ({ selectedRecord: signal<ScoreRecord | undefined>(undefined), growthAthlete: signal('') }),
    [scope.identity, team.id],
  )

  function say(text: string, kind: DeskToast['kind'] = 'info'): void {
    choices.toast.value = { text, kind }
  }

  /** Where the reason stands on the page, it goes with its school. */
  const followAfter = (reason: string) => void followWorkbench(training, () => say(reason, 'error'))

  function sayFailure(error: unknown, otherwise: string): void {
    const reason = failureText(error, otherwise)
    say(reason, 'error')
    followAfter(reason)
  }

  const { plans, records, attendance, growth } = reads
  // The first failure in this order stands for the rest. The effect depends on its text, so a
  // redraw with the same text does not run it again.
  const unread = plans.error || records.error || attendance.error || growth.error
  useEffect(() => {
    if (unread) followAfter(unread)
  }, [unread])

  // The form keeps a check for later: it holds while the form is in use, the scope is current and
  // the store still has the team it was made for.
  const entry = useUntilReplaced(
    (inUse) =>
      createEntryForm(
        training,
        () => inUse() && scope.current() && training.store.currentTeamId.peek() === team.id,
        followAfter,
      ),
    [scope, team.id],
  )

  return {
    ...reads,
    ...ofThisTeam,
    scope,
    choices,
    team,
    today,
    growthEvent,
    entry,
    openEntry: () => entry.open(primary),
    openPage(view) {
      // The local queue is a snapshot, so it is read afresh as its view opens.
      if (view === 'sync') reads.queue.reload()
      choices.view.value = view
    },
    say,
    sayFailure,
  }
}
