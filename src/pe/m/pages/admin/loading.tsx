import { useEffect, useState } from 'preact/hooks'
import { Notice, Wait } from '../../../../kit/ui/status/notice.tsx'
import type { AdminFailure, AdminResult } from '../../../admin/requests.ts'
import type { Console } from './console.ts'

/** The answer to `load`, asked for at first and whenever `page` is another; nothing while it is out. */
export function useLoad<Data>({ authFail }: Console, load: () => Promise<AdminResult<Data>>, page = 0) {
  const [answer, setAnswer] = useState<{ page: number; result: AdminResult<Data> }>()
  useEffect(() => {
    let wanted = true
    void load().then((result) => {
      if (!authFail(result) && wanted) setAnswer({ page, result })
    })
    return () => {
      wanted = false
    }
  }, [page])
  return answer?.page === page ? answer.result : undefined
}

/** What stands in a panel in place of its list. `warning` words a failure that is nobody's fault. */
export function NotLoaded({
  failure,
  warning,
}: {
  failure?: AdminFailure | undefined
  warning?: string | false | undefined
}) {
  if (!failure) return <Wait>加载中…</Wait>
  return <Notice tone={warning ? 'warn' : 'bad'}>{warning || failure.message || '加载失败'}</Notice>
}
