import { publish } from '../../kit/publish.ts'
import * as classroom from './content/classroom.ts'
import * as lessons from './content/lessons.ts'
import * as operators from './content/operators.ts'
import * as results from './content/results.ts'
import * as sport from './content/sport.ts'
import * as workbench from './content/workbench.ts'
import type { TourTable } from './definition.ts'

/** What the guided tours say, by page key. */
export const PE_TOUR_CONTENT = publish<TourTable>('PE_TOUR_CONTENT', {
  'sports-meet': sport.sportsMeet,
  home: workbench.home,
  fitness: results.fitness,
  class: lessons.lessons,
  team: sport.team,
  meet: sport.meet,
  'entrance-v2': results.entrance,
  listen: lessons.observation,
  finals: results.finals,
  classroom: classroom.classroom,
  'classroom-today': classroom.today,
  'classroom-roster': classroom.roster,
  'classroom-daily': classroom.daily,
  'classroom-contacts': classroom.contacts,
  'classroom-notices': classroom.notices,
  'classroom-growth': classroom.growth,
  'classroom-analytics': classroom.analytics,
  evalpub: lessons.openLesson,
  profile: workbench.profile,
  helper: lessons.helper,
  export: workbench.exportCentre,
  points: lessons.points,
  pet: lessons.pet,
  settings: workbench.settings,
  'standard-admin': operators.standardReview,
  admin: operators.operatorConsole,
})
