/*
 * Shows one page of users in the admin console: the total from the summary, then a row for each
 * user with the phone number put through `maskPhone`. The page number belongs to the parent, which
 * passes `page` in and hears of a turn through `onTurn`. A failed or unfinished load ends in
 * `NotLoaded`.
 */
import { fieldsOf } from '../../../../kit/plain-data.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import type { Console } from './console.ts'
import { NotLoaded, useLoad } from './loading.tsx'

/**
 * A page with fewer users than this counts as the last: 14 rows disable the next button, 15 leave
 * it enabled.
 */
const PAGE_SIZE = 15

interface UsersProps {
  admin: Console
  /** From 0. */
  page: number
  onTurn: (page: number) => void
}

export function Users({ admin, page, onTurn }: UsersProps) {
  const { dash } = admin
  // The second argument counts users, not pages: page 2 asks from 2 * 15 = 30.
  const result = useLoad(admin, () => dash.fetchUsers(PAGE_SIZE, page * PAGE_SIZE), page)
  if (!result?.ok) {
    // Stays false for other failures and while there is no result yet.
    const missing =
      result?.code === 'not_found' && '用户总览接口尚未部署（服务端并行开发中）——部署后自动可用。'
    return <NotLoaded failure={result} warning={missing} />
  }
  const { summary, users } = result.data
  return (
    <>
      <dl class="m-counts">
        <div>
          <dt>总用户</dt>
          <dd>{summary.total_users}</dd>
        </div>
      </dl>
      {users.length === 0 ? (
        <EmptyState icon="group" title="这一页没有用户数据。" />
      ) : (
        <>
          <div class="m-lanes admin-users">
            {users.map((user, at) => (
              <ListRow key={at} icon="person" title={dash.maskPhone(fieldsOf(user)['phone'])} />
            ))}
          </div>
          <div class="admin-spread">
            <Button look="small ghost" disabled={page === 0} onPress={() => onTurn(page - 1)}>
              ← 上一页
            </Button>
            <span class="m-muted">
              第 {page + 1} 页 · {users.length} 人
            </span>
            <Button look="small ghost" disabled={users.length < PAGE_SIZE} onPress={() => onTurn(page + 1)}>
              下一页 →
            </Button>
          </div>
        </>
      )}
    </>
  )
}
