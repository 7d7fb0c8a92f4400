/*
 * Gathers all parts of the school into one new object for a given moment. The same `students`
 * array goes into the result and into the teams, tests, points groups and duties, so these are
 * built from one roster.
 */
import { classProgress, duties, pointsGroups, pointsRules, teams, todos } from './classroom.ts'
import { finalBatches, fitnessBatches, fitnessTasks, testTasks } from './exams.ts'
import { meetTasks } from './meets.ts'
import { allClasses, allPeClasses, allStudents } from './roster.ts'
import { makeTimetable } from './timetable.ts'

export type School = ReturnType<typeof makeSchool>

/** What the teacher has set up on the computer, as plain data that may be changed at any time. */
export function makeSchool(now: Date) {
  const students = allStudents()
  // The teams have to exist before the test tasks, which take their members.
  const squads = teams(now, students)
  // `pointsRules` is an imported constant, so it is cloned; otherwise a change in one school would
  // show in the next.
  return {
    students,
    classes: allClasses(),
    peClasses: allPeClasses(),
    removedPeClasses: [] as ReturnType<typeof allPeClasses>,
    classProgress: classProgress(),
    ...makeTimetable(now),
    fitnessBatches: fitnessBatches(now),
    fitnessTasks: fitnessTasks(now),
    finalBatches: finalBatches(now),
    entrance: { settings: { province: '330000', region: '330100', cohort: 2026 }, customStandards: {} },
    testTasks: testTasks(now, students, squads.members),
    pointsRules: structuredClone(pointsRules),
    pointsGroups: pointsGroups(students),
    teams: squads,
    meetTasks: meetTasks(now),
    duties: duties(now, students),
    todos: todos(now),
  }
}
