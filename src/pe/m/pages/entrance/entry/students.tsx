/*
 * Lists the class as buttons, with a search box and a choice of order above them. The query is
 * local to the component, but the order is written to `entry.sort`, which also decides who comes
 * next after a save. A tap only asks `entry.pick`; the pressed button follows `entry.selected`, so
 * it does not move when the pick is refused.
 */
import '../../../../../kit/ui/scores/student.css'
import '../../../score-entry/controls/entry-controls.css'
import { useState } from 'preact/hooks'
import { textOf } from '../../../../../kit/plain-data.ts'
import { Avatar } from '../../../../../kit/ui/avatar.tsx'
import { SearchBox } from '../../../../../kit/ui/controls/search-box.tsx'
import { PE_ENTRY_PICKER, type StudentSort } from '../../../score-entry/controls/entry-picker.ts'
import { SortSelect, usePinyinFor } from '../../../score-entry/controls/student-order.tsx'
import { PE_PINYIN } from '../../../score-entry/pinyin/pinyin.ts'
import type { EntranceSession } from '../session.ts'
import type { Pupil } from '../work/pupils.ts'

/** The class, to pick from. It scrolls by itself, so that the records below stay within reach. */
export function Students({ session: { exam, entry, standing } }: { session: EntranceSession }) {
  const [query, setQuery] = useState('')
  usePinyinFor(query, entry.sort.value)
  const onSort = (sort: StudentSort) => {
    entry.sort.value = sort
  }
  // Trimmed only for the search; the box keeps the spaces that were typed.
  const found = candidates(exam.pupils.all, query.trim(), entry.sort.value)
  return (
    <>
      <div class="se-find">
        <SortSelect id="student-sort" sort={entry.sort.value} onSort={onSort} />
        <SearchBox id="q" label="搜索学生姓名或学号" hint="姓名或学号" value={query} onSearch={setQuery} />
      </div>
      <div class="m-stus" id="cands">
        {found.map(({ pupil, way }) => {
          // Undefined for whoever has no record on the phone; such a button gets neither the
          // `done` class nor a count.
          const count = standing.byPupil.value.get(pupil.refKey)?.length
          // `way`, set only for a match by sound, shows where the student has no number. Empty
          // parts are filtered out before joining, so no stray dot is left.
          const words = [pupil.number || way, textOf(pupil.gender), count && `已录入 ${count} 次`]
          return (
            <button
              key={pupil}
              type="button"
              class={count ? 'm-stu done' : 'm-stu'}
              aria-pressed={pupil === entry.selected.value}
              onClick={() => void entry.pick(pupil)}
            >
              <Avatar name={pupil.name} />
              <b>{pupil.name}</b>
              <small>{words.filter(Boolean).join(' · ')}</small>
            </button>
          )
        })}
      </div>
      {found.length === 0 && <p class="m-muted">没有找到学生，请调整学号或姓名</p>}
    </>
  )
}

/** By name, number or initials; only where that finds nobody, by sound. */
function candidates(
  pupils: readonly Pupil[],
  query: string,
  sort: StudentSort,
): { pupil: Pupil; way?: string }[] {
  // The search by sound is a fallback: a single ordinary match keeps it out, and until its data is
  // ready an empty result simply stays empty.
  const found = PE_ENTRY_PICKER.filterCandidates(pupils, [], query, { sort })
  if (found.length > 0 || !PE_PINYIN.isReady()) return found.map((pupil) => ({ pupil }))
  return PE_PINYIN.match(query, pupils).map(({ student, way }) => ({ pupil: student, way }))
}
