import type { ComponentChildren } from 'preact'
import { useState } from 'preact/hooks'
import { publish } from '../../../../kit/publish.ts'
import { SearchBox } from '../../../../kit/ui/controls/search-box.tsx'
import './entry-controls.css'
import { PE_PINYIN } from '../pinyin/pinyin.ts'
import { PE_ENTRY_PICKER, type PickerStudent, type StudentSort } from './entry-picker.ts'
import { SortSelect, usePinyinFor } from './student-order.tsx'

export interface EntryControlsProps<Student extends PickerStudent> {
  /** In the roster's order: who has no number keeps it. */
  students: readonly Student[]
  /** For a page that goes through the class in the same order: the one to begin with, and each new one. */
  order?: { sort: StudentSort; onSort(sort: StudentSort): void } | undefined
  /** Draws the grid of the students found, in the chosen order; cells are keyed by student. */
  children: (found: readonly Student[]) => ComponentChildren
}

/** A page's student grid with a choice of order and a search in front of it. */
export function EntryControls<Student extends PickerStudent>({
  students,
  order,
  children,
}: EntryControlsProps<Student>) {
  const [sort, setSort] = useState(order?.sort ?? 'number')
  const [query, setQuery] = useState('')
  usePinyinFor(query, sort)
  const onSort = (chosen: StudentSort) => {
    setSort(chosen)
    order?.onSort(chosen)
  }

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
        <div>
          <small aria-hidden="true">排序</small>
          <SortSelect sort={sort} onSort={onSort} />
        </div>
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
