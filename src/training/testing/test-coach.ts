/*
 * Gives tests a phone on which a coach is linked, the athletes are loaded and a team is chosen.
 * `launchCoach` does these steps in that order, then opens entry and athlete sessions on one
 * shared set of services, so their toasts land in the page's own list.
 */
import { findSubEvent, type SubEvent } from '../catalogue/sub-events.ts'
import { createNavigation } from '../page-kit/navigation/navigation.ts'
import { type AthleteTest, createAthleteTest } from '../pages/scores/athlete/session.ts'
import type { EntryPlace } from '../pages/scores/entry/place.ts'
import { createEntry, type Entry } from '../pages/scores/entry/session.ts'
import { resend } from '../pages/scores/pending/session.ts'
import { createOverlays } from '../runtime/overlays/overlays.ts'
import type { Router } from '../runtime/router/router.ts'
import { type TrainingPage, type TrainingPhone, trainingPhone } from './test-training.ts'

export const ATHLETES = [
  { id: 'a', name: '张三', className: '一班' },
  { id: 'b', name: '李四', className: '一班' },
  { id: 'c', name: '王五', className: '二班' },
]
export const SPRINT = findSubEvent('100m') as SubEvent

/** A page load of a coach whose team has three athletes, with the score pages as far as they need no screen. */
export interface CoachPage extends TrainingPage {
  openEntry(place?: Partial<EntryPlace>): Entry
  openAthlete(id: string): AthleteTest
  /** What 原样重试 does to each submission that waits; one that fails stays. */
  resendAll(): Promise<void>
}

export interface CoachPhone extends TrainingPhone {
  done<T>(work: Promise<T>): Promise<T>
  launchCoach(): Promise<CoachPage>
}

export function coachPhone(): CoachPhone {
  const world = trainingPhone()
  const done = <T>(work: Promise<T>) => world.phone.clock.until(work)
  // The cloud looks its routes up at each call, so a test may replace this one later, even after
  // the launch.
  world.cloud.routes['GET /athletes'] = () => ({ data: ATHLETES })

  return {
    ...world,
    done,
    async launchCoach() {
      const training = await world.launch()
      await done(training.store.fetchAthletes(true))
      // The team goes straight into the state, because the small cloud has no route for teams and
      // would answer 404. The ids must match `ATHLETES`.
      training.store.setState({ currentTeamId: 't', teamStatus: 'ready', teamMemberIds: ['a', 'b', 'c'] })
      const device = { scrollTop: () => 0, scrollTo() {} }
      const services = {
        ...training,
        navigation: createNavigation({ ...training, router: {} as Router, device }),
        overlays: {
          ...createOverlays(training.env.clock),
          toast: (text: string) => void training.toasts.push(text),
          // Each question is answered with yes and leaves no entry in `dialogs`.
          confirm: async () => true,
        },
      }
      // User and school match the account that the phone signs in.
      const usual = {
        userId: 'a1',
        schoolId: 's1',
        teamId: 't',
        teamOnly: true,
        date: '2024-05-06',
        group: 'sprint',
        item: SPRINT,
        current: () => true,
        shown: () => true,
      }
      return {
        ...training,
        // `place` wins over the usual values: `{ group: 'x' }` changes the group and keeps the
        // date, team and item.
        openEntry: (place) => createEntry(services, { ...usual, ...place }),
        openAthlete: (id) => createAthleteTest(services, id),
        async resendAll() {
          for (const intent of training.outbox.pendingRecordIntents()) {
            // Sent one after another; a swallowed failure lets the next submission have its turn.
            await resend(services, intent, () => true).catch(() => undefined)
          }
        },
      }
    },
  }
}
