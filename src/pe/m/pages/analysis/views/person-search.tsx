/*
 * Finds people by what is typed, in characters or in pinyin. Only the typed text is kept as state;
 * the matches are worked out afresh on each draw, and pressing one hands that person to the
 * caller.
 */
import { useState } from 'preact/hooks'
import { SearchBox } from '../../../../../kit/ui/controls/search-box.tsx'
import { ListRow } from '../../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { namesLike, usePinyin } from '../../../score-entry/pinyin/search.ts'
import type { Person } from '../findings.ts'

/**
 * Limits the rows drawn, not the search: the line below the list still gives the full count.
 */
const MOST_FOUND = 12

export function PersonSearch({
  people,
  onOpen,
}: {
  people: readonly Person[]
  onOpen(person: Person): void
}) {
  const [typed, setTyped] = useState('')
  const asked = typed.trim()
  // A hook has to run on every draw, so an empty box is told to it by a flag instead of skipping
  // the call.
  const pinyin = usePinyin(asked !== '')
  const found = asked ? peopleLike(asked, people) : []
  return (
    <section class="m-block an-section">
      <SectionHead title="查一个学生" />
      <SearchBox label="查一个学生" hint="姓名、拼音或首字母" value={typed} onSearch={setTyped} />
      {found.length > 0 && (
        <div class="m-lanes">
          {found.slice(0, MOST_FOUND).map((person, at) => (
            <ListRow key={at} title={person.name} note={person.note} onPress={() => onOpen(person)} />
          ))}
        </div>
      )}
      {found.length > MOST_FOUND && <p class="m-muted">找到 {found.length} 条，多输入一个字可缩小范围。</p>}
      {asked && found.length === 0 && (
        <p class="m-muted" role="status">
          当前筛选范围内没有这名学生。{pinyin === 'missing' && '拼音表未能载入，请输入汉字。'}
        </p>
      )}
    </section>
  )
}

/**
 * Names that contain the typed text come first, then those that match only by `namesLike`, so
 * nobody is listed twice. People are filtered and not names, which keeps every namesake.
 */
function peopleLike(asked: string, people: readonly Person[]): Person[] {
  const names = people.map(({ name }) => name)
  const alike = namesLike(asked, names)
  const spelled = people.filter(({ name }) => name.includes(asked))
  return [...spelled, ...people.filter(({ name }) => alike.has(name) && !name.includes(asked))]
}
