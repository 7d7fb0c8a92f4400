import { signal } from '@preact/signals'
import type { SharedStore } from '../../../../kit/env/env.ts'
import { fieldsOf, listOf } from '../../../../kit/plain-data.ts'
import { scopeText } from '../../hub/account/owner-scope.ts'
import { ITEM_PREFIX } from '../../hub/outbox/storage/outbox-store.ts'
import type { OwnerIds } from '../../hub/records.ts'
import type { Account } from './account.ts'

/** Where earlier versions kept all waiting records in one list. */
const LIST_KEY = 'pe-m-queue'

export type SwitchCheck = ReturnType<typeof createSwitchCheck>

/** Before a teacher leaves account or school: a look at the records that will wait on the phone for them. */
export function createSwitchCheck(local: SharedStore, account: Account) {
  const asked = signal<{ note: string; next: () => void }>()
  return {
    asked,
    review(next: () => void): void {
      const owner = account.snapshot.value?.account
      if (owner?.role === 'teacher') asked.value = { note: noteOf(countRecords(local, owner)), next }
      else next()
    },
    confirm(): void {
      const next = asked.value?.next
      asked.value = undefined
      next?.()
    },
  }
}

/** Nothing when the storage, or one of them, cannot be read. */
function countRecords(local: SharedStore, owner: OwnerIds): number | undefined {
  if (local.denied?.()) return undefined
  const read = (key: string): unknown => JSON.parse(local.get(key) ?? 'null')
  try {
    const items = local.keys().filter((key) => key.startsWith(ITEM_PREFIX))
    const rows = [...listOf(read(LIST_KEY)), ...items.map(read)].map(fieldsOf)
    const scope = scopeText(owner)
    return new Set(rows.filter((row) => row['qid'] && row['ownerScope'] === scope).map(({ qid }) => qid)).size
  } catch {
    return undefined
  }
}

function noteOf(count: number | undefined): string {
  if (count === undefined) return '本机记录数量暂时无法核对。切换前请查看“手机里的登记”，确认待传与旧资料。'
  if (count === 0) return '切换前请核对连接页的待传记录和旧资料。'
  return `本机有 ${count} 条属于当前账号和学校的登记原件。切换前请在连接页核对待传状态，未完成的记录仍归原账号和学校。`
}
