/*
 * Draws the top bar for the route on top, where title, back button and exit each have their own
 * condition. With nothing to show, the header is hidden but stays in the document, because
 * `useHeaderHeight` looks for its element only once, on mounting.
 */
import { Icon } from '../../kit/ui/icon.tsx'
import { leaveTraining, TRAINING_MENU } from '../page-kit/navigation/leave.ts'
import { isShellExempt, trainingReturnAllowed } from '../routes/route-classes.ts'
import { isTabPage, pageTitle, settingsOf } from '../routes/routes.ts'
import { useTraining } from '../use-training.ts'
import { useHeaderHeight } from './header-height.ts'

/** The route's title and the way back, where no chrome is drawn. `leadsOut`: with the way to the training menu. */
export function PlainBar({ leadsOut }: { leadsOut: boolean }) {
  const services = useTraining()
  const { router, navigation } = services
  const bar = useHeaderHeight()
  const { path } = router.top.value
  const titled = !settingsOf(path).ownBar
  // A page that was opened directly has a stack of one, yet gets the back button unless it is a
  // tab page or exempt from the shell.
  const leadsBack = router.pages.value.stack.length > 1 || !(isTabPage(path) || isShellExempt(path))
  // Does not depend on the title, so a page with its own bar can still show the exit.
  const showsExit = leadsOut && trainingReturnAllowed(path)
  const leave = () => leaveTraining(services, TRAINING_MENU)

  return (
    <header class="m-top training-plain-bar" hidden={!titled && !showsExit} ref={bar}>
      {titled && leadsBack && (
        <button type="button" class="m-back" aria-label="返回" onClick={navigation.navigateBack}>
          <Icon name="chevron_left" />
        </button>
      )}
      {titled && <h1 class="m-title">{pageTitle(path)}</h1>}
      {showsExit && (
        <button type="button" class="m-link h5-training-return" onClick={leave}>
          ‹ 返回训练中心
        </button>
      )}
    </header>
  )
}
