/*
 * Chooses the title and route of a shared page from the school, the invite code and the button
 * that started the share.
 */
import { withQuery } from '../../../api/paths.ts'
import type { SchoolEntry } from '../../../identity/people.ts'
import { APP_TITLE } from '../../../routes/routes.ts'
import type { PageShare } from '../../../runtime/router/router.ts'

/** What is meant for parents never carries the code that lets a colleague in. */
export function shareOf(school: SchoolEntry | undefined, invite: string, from?: string): PageShare {
  if (!school) return { title: APP_TITLE }
  // Tested before the code is looked at, so parents get their link even when no code has been made
  // yet.
  if (from === 'parent-instructions') {
    return {
      title: `${school.name} - 查看孩子的训练考勤与成绩`,
      route: withQuery('/packages/parent/index', { school: school.schoolId }),
    }
  }
  if (!invite) return { title: APP_TITLE, route: '/pages/home/index' }
  return {
    title: `${school.name} - 邀请你加入青禾练伴`,
    route: withQuery('/packages/school/index', { invite, sid: school.schoolId }),
  }
}
