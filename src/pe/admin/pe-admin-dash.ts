import { browserEnv } from '../../kit/env/browser-env.ts'
import { publish, published } from '../../kit/publish.ts'
import type { MyWorkbench } from '../workbench-host/create-workbench.ts'
import { createAdminDash } from './create-admin-dash.ts'
import type { AdminWorld } from './requests.ts'

/** While the page's body lacks this class, it shows nothing but its access notice. */
export const ALLOWED_MARK = 'pe-owner-allowed'

const pageGate: AdminWorld['gate'] = {
  allowed: () => published<MyWorkbench>('PE_MY_WORKBENCH')?.adminAllowed(),
  lock() {
    document.body?.classList.remove(ALLOWED_MARK)
    document
      .getElementById('owner-access-message')
      ?.replaceChildren('当前账号没有管理员访问权限，请重新登录指定账号。')
  },
}

const env = browserEnv()

/** The operator's requests to the cloud. They never reject: each gives a record of what came of it. */
export const PE_ADMIN_DASH = publish(
  'PE_ADMIN_DASH',
  createAdminDash({
    clock: env.clock,
    session: env.session,
    fetch: typeof fetch === 'function' ? env.fetch : undefined,
    gate: typeof window === 'undefined' ? undefined : pageGate,
  }),
)
