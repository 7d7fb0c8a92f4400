import { DAY_MS } from '../../../src/kit/time/cloud-days.ts'
import { classNames } from '../../computer/school/names.ts'
import { defaultOwner } from '../../owners.ts'
import type { World } from '../ground/route.ts'
import { type SchoolDb, schoolDb } from '../ground/school-rows.ts'
import { addAthlete, type NewAthlete } from './athletes.ts'
import { type Athlete, athletes, records, teamMembers, teams } from './tables.ts'

/** The teams that the default owner's school has from the start. */
export const startTeams = { track: 'team-track', runners: 'team-runners', basketball: 'team-basketball' }

/** An item, the typical result of the term's first test, what a test later it has become, and the decimals. */
type Course = readonly [event: string, first: number, gain: number, decimals: number]

interface Squad extends Pick<NewAthlete, 'event' | 'initialScore'> {
  teamId: string
  className: keyof typeof classNames
  /** Which of the class's boys, and as many of its girls. */
  places: [from: number, to: number]
  courses: Course[]
}

const TESTS_A_TERM = 6
const TEST_EVERY_MS = 21 * DAY_MS

const SPRINTS: Course[] = [
  ['100m', 15.6, -0.14, 2],
  ['200m', 33.2, -0.3, 2],
]

const SQUADS: Squad[] = [
  {
    teamId: startTeams.track,
    className: '五年级3班',
    places: [0, 6],
    event: 'sprint',
    initialScore: 15.5,
    courses: SPRINTS,
  },
  {
    teamId: startTeams.runners,
    className: '七年级2班',
    places: [0, 6],
    event: 'distance',
    initialScore: 220,
    courses: [['800m', 218, -2.4, 1]],
  },
  {
    teamId: startTeams.track,
    className: '七年级2班',
    places: [6, 9],
    event: 'sprint',
    initialScore: 15.5,
    courses: SPRINTS,
  },
  {
    teamId: startTeams.track,
    className: '九年级1班',
    places: [6, 9],
    event: 'jump',
    initialScore: 4,
    courses: [['long_jump', 4.05, 0.06, 2]],
  },
  {
    teamId: startTeams.basketball,
    className: '九年级1班',
    places: [0, 6],
    event: 'basketball',
    initialScore: 250,
    courses: [
      ['bb_rim_touch', 252, 2, 0],
      ['bb_shooting_1min', 8, 1, 0],
    ],
  },
]

/** A track team of 24, twelve runners of whom one is injured and one has left, and a basketball team of 12. */
export function addStartTeams({ db, now }: World): void {
  const school = schoolDb(db, defaultOwner.workspaceId)
  school(teams).add({ id: startTeams.track, name: '田径队', sport: 'track', description: '' })
  school(teams).add({ id: startTeams.runners, name: '中长跑队', sport: 'track', description: '' })
  school(teams).add({ id: startTeams.basketball, name: '篮球队', sport: 'basketball', description: '' })

  for (const { teamId, className, places, event, initialScore, courses } of SQUADS) {
    const { boys, girls } = classNames[className]
    const names = [boys, girls].flatMap((some) => some.split(/\s+/).slice(...places))
    const squad = names.map((name) => addAthlete(school, now, { name, className, event, initialScore }))
    for (const [place, athlete] of squad.entries()) {
      school(teamMembers).add({ teamId, athleteId: athlete.id })
      for (const course of courses) addTermOfScores(school, now, athlete, place, course)
    }
    if (teamId !== startTeams.runners) continue
    const [injured, archived] = squad.slice(-2)
    if (injured) school(athletes).put({ ...injured, status: 'injured' })
    if (archived) school(athletes).put({ ...archived, status: 'archived' })
  }
}

/** The same on every start: most get better, each at their own pace, and every sixth falls back a little. */
function addTermOfScores(
  school: SchoolDb,
  now: number,
  athlete: Athlete,
  place: number,
  course: Course,
): void {
  const [event, first, gain, decimals] = course
  const pace = ((place * 5 + 4) % 6) / 3 - 0.25
  for (let test = 0; test < TESTS_A_TERM; test += 1) {
    const formOfTheDay = 0.6 * Math.sin(place * 3 + test * 2)
    const score = first + gain * (test * pace + formOfTheDay + 2 - place / 3)
    school(records).add({
      athleteId: athlete.id,
      event,
      score: Number(score.toFixed(decimals)),
      date: now - 3 * DAY_MS - (TESTS_A_TERM - 1 - test) * TEST_EVERY_MS,
      groupId: null,
      teacherId: defaultOwner.accountId,
      clientRecordId: null,
    })
  }
}
