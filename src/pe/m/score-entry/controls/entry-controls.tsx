import type { ComponentChildren } from 'preact'
import { useEffect, useState } from 'preact/hooks'
import { publish } from '../../../../kit/publish.ts'
import { SearchBox } from '../../../../kit/ui/search-box.tsx'
import './entry-controls.css'
import { PE_PINYIN } from '../pinyin/pinyin.ts'
import { PE_ENTRY_PICKER, type PickerStudent, type StudentSort } from './entry-picker.ts'

export interface EntryControlsProps<Student extends PickerStudent> {
  /** In the roster's order: who has no number keeps it. */
  students: readonly Student[]
  /** For a page that goes through the class in the same order: the one to begin with, and each new one. */
  order?: { sort: StudentSort; onSort(sort: StudentSort): void } | undefined
  /** Draws the grid of the students found, in the chosen order; cells are keyed by student. */
  children: (found: readonly Student[]) => ComponentChildren
}

const sorts: readonly [sort: StudentSort, label: string][] = [
  ['number', '按学号'],
  ['name', '按姓名'],
  ['initial', '按首字母'],
]

/** A page's student grid with a choice of order and a search in front of it. */
export function EntryControls<Student extends PickerStudent>({
  students,
  order,
  children,
}: EntryControlsProps<Student>) {
  const [sort, setSort] = useState(order?.sort ?? 'number')
  const [query, setQuery] = useState('')
  const [, setLoaded] = useState(PE_PINYIN.isReady())
  useEffect(() => {
    // Without the table numbers and names still find everybody; the note says so.
    PE_PINYIN.load().then(
      () => setLoaded(true),
      () => {},
    )
  }, [])

  const found = PE_ENTRY_PICKER.filterCandidates(students, [], query, { sort })
  const note =
    query.trim() && !found.length
      ? '没有找到学生，请调整搜索内容'
      : sort === 'initial' && !PE_PINYIN.isReady()
        ? '首字母暂不可用，可按学号或姓名查找'
        : ''
  return (
    <>
      <div class="se-find">
        <label>
          <small>排序</small>
          <select
            class="m-input"
            aria-label="学生排序"
            value={sort}
            onChange={(event) => {
              const chosen = sorts[event.currentTarget.selectedIndex]?.[0] ?? 'number'
              setSort(chosen)
              order?.onSort(chosen)
            }}
          >
            {sorts.map(([value, label]) => (
              <option key={value} value={value}>
                {label}
              </option>
            ))}
          </select>
        </label>
        <div>
          <small aria-hidden="true">查找</small>
          <SearchBox label="查找学生" hint="学号、姓名或首字母" value={query} onSearch={setQuery} />
        </div>
      </div>
      <p class="m-muted" role="status" hidden={!note}>
        {note}
      </p>
      {children(found)}
    </>
  )
}

export const PE_ENTRY_CONTROLS = publish('PE_ENTRY_CONTROLS', EntryControls)
