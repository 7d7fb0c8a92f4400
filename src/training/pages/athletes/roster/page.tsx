/*
 * Joins the roster's session to the page's life: it loads on arrival, reloads on a later show or a
 * pull down, and draws the screen that `view.mode` names. The screens get the same `roster`, so
 * the form, the search and the notices share one state. The invite sheet lies beside the screen,
 * outside the modes.
 */
import { useLayoutEffect } from 'preact/hooks'
import { useTrainingBackup } from '../../../page-kit/backup/use-training-backup.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useSession } from '../../../page-kit/use/session.ts'
import { APP_TITLE } from '../../../routes/routes.ts'
import { useLaterShow, usePageShare, usePullDown, useRouteQuery } from '../../../runtime/page/life.ts'
import { useTrainingStore } from '../../../use-training.ts'
import { BatchScreen } from './batch/screen.tsx'
import { WizardScreen } from './faces/screen.tsx'
import { FormScreen } from './form/screen.tsx'
import { InviteSheet } from './invite/sheet.tsx'
import { ListScreen } from './list/screen.tsx'
import { createRosterSession } from './session.ts'
import './roster.css'

const SCREENS = {
  list: ListScreen,
  manual: FormScreen,
  edit: FormScreen,
  batch: BatchScreen,
  faceWizard: WizardScreen,
}

export function Roster() {
  useRequireAuth()
  const { athletes } = useTrainingStore()
  const query = useRouteQuery()
  const roster = useSession(useSchoolScope(), [], createRosterSession)
  const backups = useTrainingBackup()

  // `subscribe` calls back at once with the present list, which gives `compare` the list that
  // later ones are measured against. Its return value ends the subscription when the session
  // changes or the page goes.
  useLayoutEffect(() => {
    void roster.load()
    return athletes.subscribe(roster.notices.compare)
  }, [roster, athletes])
  useLayoutEffect(() => {
    // Depends on `roster` alone, so `add=1` opens the add form once for a session and does not
    // pull the coach back to it on later draws.
    if (query.get('add') === '1') roster.show('manual')
  }, [roster])
  // Not after the camera: the read that follows a new photo would join this older one, which lacks it.
  useLaterShow((cause) => cause === 'page' && roster.reload())
  usePullDown(roster.reload)
  usePageShare(() => ({ title: APP_TITLE, route: '/pages/roster/index' }))

  const Screen = SCREENS[roster.view.value.mode]
  return (
    <div class="m-main">
      <Screen roster={roster} backups={backups} />
      <InviteSheet invite={roster.invite} />
    </div>
  )
}
