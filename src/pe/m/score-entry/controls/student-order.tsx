import { useEffect, useState } from 'preact/hooks'
import { PE_PINYIN } from '../pinyin/pinyin.ts'
import type { StudentSort } from './entry-picker.ts'

const SORTS: readonly [sort: StudentSort, label: string][] = [
  ['number', '按学号'],
  ['name', '按姓名'],
  ['initial', '按首字母'],
]

interface Props {
  id?: string | undefined
  sort: StudentSort
  onSort(sort: StudentSort): void
}

/** The choice of the order in which a class is listed. */
export const SortSelect = ({ id, sort, onSort }: Props) => (
  <select
    id={id}
    class="m-input"
    aria-label="学生排序"
    value={sort}
    onChange={(event) => onSort(SORTS[event.currentTarget.selectedIndex]?.[0] ?? 'number')}
  >
    {SORTS.map(([value, label]) => (
      <option key={value} value={value}>
        {label}
      </option>
    ))}
  </select>
)

/**
 * Draws again once the pinyin table has come, where the list depends on it. Without the table, names and numbers
 * still find everybody.
 */
export function usePinyinFor(query: string, sort: StudentSort): void {
  const [, setReady] = useState(PE_PINYIN.isReady())
  const isNeeded = query.trim() !== '' || sort === 'initial'
  useEffect(() => {
    PE_PINYIN.load().then(
      () => isNeeded && setReady(true),
      () => undefined,
    )
  }, [isNeeded])
}
