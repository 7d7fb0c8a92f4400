/*
 * Draws the class list with its search box and letter index. Each entry gets a letter, a row and a
 * search result, held in arrays of the same order, and the rows left are picked by position. The
 * pinyin table may arrive late, so letters are worked out again when its state changes.
 */
import { useMemo } from 'preact/hooks'
import { Avatar } from '../../../../kit/ui/avatar.tsx'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { SearchBox } from '../../../../kit/ui/controls/search-box.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import type { StudentPhoto } from '../../recording/class/student-photo.ts'
import { PE_PINYIN } from '../../score-entry/pinyin/pinyin.ts'
import { namesLike, usePinyin } from '../../score-entry/pinyin/search.ts'
import { type Entry, indexOf, letterOf, mayHaveIndex } from './entries.ts'
import type { RosterSession } from './session.ts'

/** The search, the index, and the students whom they leave. */
export function StudentList({ session }: { session: RosterSession }) {
  const entries = session.entries.value
  const query = session.query.value
  const photos = session.photos.shown.value
  const table = usePinyin(query !== '')
  // Until the table is here the reading is empty and letterOf falls back on the name itself. A
  // class of 20 Chinese names then gets '#' twenty times, which is one distinct letter, too few
  // for an index.
  const letters = useMemo(
    () =>
      entries.map(({ name }) => letterOf(name, table === 'here' ? PE_PINYIN.pinyinVariants(name)[0] : '')),
    [entries, table],
  )
  const index = indexOf(letters)
  // A chosen letter that the index does not hold, as after a change of class, counts as none;
  // otherwise it would hide every student with no chip to show why.
  const letter = index.includes(session.letter.value) ? session.letter.value : ''
  // Rows that stay the same objects are not drawn again with each key.
  const rows = useMemo(
    () =>
      entries.map((entry, at) => (
        <Row
          key={`${entry.key} ${at}`}
          entry={entry}
          held={photos.get(entry.key)}
          onOpen={session.openStudent}
        />
      )),
    [entries, photos, session],
  )
  const passes = searchFor(query, entries)
  // `rows`, `letters` and `passes` all follow the order of `entries`, so none of them may be
  // sorted or filtered on its own before this line.
  const shown = rows.filter((_, at) => (!letter || letters[at] === letter) && passes[at])
  // The index keeps its place while the table comes, or the list would jump under the finger.
  const hasIndex = index.length > 0 || (table === 'coming' && mayHaveIndex(entries))

  return (
    <>
      <SearchBox label="搜索学生名册" hint="姓名 / 学号 / 拼音" value={query} onSearch={session.search} />
      {hasIndex && !query && (
        <div class="roster-index">
          <ChipRail label="按拼音首字母筛选">
            {index.map((each) => (
              <Chip key={each} chosen={each === letter} onPress={() => session.chooseLetter(each)}>
                {each}
              </Chip>
            ))}
          </ChipRail>
        </div>
      )}
      <div class="m-lanes roster-list" hidden={shown.length === 0}>
        {shown}
      </div>
      {shown.length === 0 && (
        <>
          <EmptyState
            icon="search"
            title="当前筛选没有匹配的学生"
            hint="本班名单仍在。请清除姓名或字母筛选，再核对学生。"
          />
          <Button look="ghost" onPress={() => session.search('')}>
            清除筛选
          </Button>
        </>
      )}
    </>
  )
}

function searchFor(query: string, entries: readonly Entry[]): boolean[] {
  // Haystacks are stored in lower case, so the query has to be too: "A12" is looked for as "a12".
  // An empty query is part of every haystack and lets all students through.
  const text = query.toLowerCase()
  const alike = namesLike(
    query,
    entries.map(({ name }) => name),
  )
  // Likeness is looked up by name, so students of the same name pass or fail that test together.
  return entries.map(({ haystack, name }) => haystack.includes(text) || alike.has(name))
}

interface RowProps {
  entry: Entry
  held: StudentPhoto | undefined
  onOpen(key: string): void
}

const Row = ({ entry: { key, name, number, note }, held, onOpen }: RowProps) => (
  <button type="button" aria-label={`查看 ${name} 的详情`} onClick={() => onOpen(key)}>
    <Avatar name={name || '?'} picture={held?.photo} />
    <span class="m-grow">
      {number && <span class="m-num">{number}</span>} <b>{name}</b>
      {held?.conflict && <small>{held.conflict}</small>}
      {note && <small>{note}</small>}
    </span>
    <span aria-hidden="true">›</span>
  </button>
)
