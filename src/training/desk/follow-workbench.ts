import type { PageServices } from '../page-kit/services.ts'

type Services = Pick<PageServices, 'desktop' | 'host' | 'identity' | 'session'>

/**
 * The workbench tells nobody that it has another teacher or school now, so any failure is a reason to look. The
 * desk then goes there too, once the work of the school on the screen is saved.
 */
export async function followWorkbench(
  { desktop, host, identity, session }: Services,
  onChange: () => void,
): Promise<void> {
  const workbench = desktop.desktopTrainingHost()
  const teacher = identity.linkedTeacher()
  if (!workbench || !teacher) return
  const isStillLinked = identity.watch()
  const { userId, schoolId } = teacher
  const same = desktop.assertDesktopTrainingAccount(workbench, userId, schoolId, isStillLinked)
  if ((await succeeds(same)) || !isStillLinked()) return
  onChange()
  if (!(await host.prepareTrainingExit()) || !isStillLinked()) return
  session.clearAppSession()
  await host.linkFromHost(true)
}

const succeeds = (work: Promise<void>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  )
