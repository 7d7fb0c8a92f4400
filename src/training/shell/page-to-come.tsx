import { EmptyState } from '../../kit/ui/empty-state.tsx'
import { useRequireAuth } from '../page-kit/use-require-auth.ts'
import { isShellExempt, OFFLINE_ROUTE } from '../routes/route-classes.ts'
import type { RoutePath } from '../routes/routes.ts'

/** Stands in for a page that this build does not have, and is guarded as that page would be. */
export const PageToCome = ({ path }: { path: RoutePath }) => (
  <div class="m-main">
    {!isShellExempt(path) && <Guard allowOffline={path === OFFLINE_ROUTE} />}
    <EmptyState icon="hourglass_top" title="这个页面还没有开放" hint="已有的训练记录不受影响。" />
  </div>
)

function Guard({ allowOffline }: { allowOffline: boolean }) {
  useRequireAuth(allowOffline)
  return null
}
