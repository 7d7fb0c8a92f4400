import { browserEnv } from '../../kit/env/browser-env.ts'
import { publish, published } from '../../kit/publish.ts'
import { createWorkbench, type MyWorkbench } from './create-workbench.ts'
import { decorateNavigation } from './navigation.ts'

/** The one way from a page to the desktop workbench around it. Loaded twice, it stays the first one. */
export const PE_MY_WORKBENCH = published<MyWorkbench>('PE_MY_WORKBENCH') ?? start()

function start(): MyWorkbench {
  const { local, page } = browserEnv()
  const workbench = publish('PE_MY_WORKBENCH', Object.freeze(createWorkbench(window, local)))
  decorateNavigation(workbench, page)
  return workbench
}
