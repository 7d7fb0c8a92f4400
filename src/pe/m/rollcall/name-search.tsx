import { useEffect, useState } from 'preact/hooks'
import { Chip } from '../../../kit/ui/chip.tsx'
import { Icon } from '../../../kit/ui/icon.tsx'
import { SearchBox } from '../../../kit/ui/search-box.tsx'
import { PE_PINYIN } from '../score-entry/pinyin.ts'
import type { Pupil } from './marks.ts'
import { readSpoken } from './names.ts'
import type { RollCallSession } from './session.ts'

const MOST_CANDIDATES = 6
const SURE = 88
/** Less than this is a guess at what was heard. */
const CERTAIN = 70

/** Finds a student by a typed or dictated name; what is said after it becomes the mark. */
export function NameSearch({ session }: { session: RollCallSession }) {
  // What was typed before the table came is looked for once more when it is there.
  const [table, setTable] = useState<'coming' | 'here' | 'missing'>('coming')
  useEffect(() => {
    PE_PINYIN.load().then(
      () => setTable('here'),
      () => setTable('missing'),
    )
  }, [])
  const hint = table === 'missing' ? '拼音库加载失败，仅支持整名精确匹配' : '搜索学生姓名'

  const text = session.typed.value
  const search = (next: string) => {
    session.typed.value = next
  }
  const { name, word } = readSpoken(text)
  const rows = session.pupils.map((pupil) => ({ ...pupil, refKey: pupil.key }))
  const hits = text ? PE_PINYIN.match(name, rows) : []
  const certain = (hits[0]?.score ?? 0) >= CERTAIN
  return (
    <div class="rollcall-names m-grow">
      <SearchBox label="语音或手输学生姓名" hint={hint} value={text} onSearch={search}>
        <button
          type="button"
          aria-label="使用语音搜索"
          onClick={({ currentTarget }) => currentTarget.parentElement?.querySelector('input')?.focus()}
        >
          <Icon name="mic" />
        </button>
      </SearchBox>
      {hits.length > 0 && (
        <div class="rollcall-hits">
          <p class="m-muted" role="status">
            匹配到 {hits.length} 人，点选候选确认{word ?? '到齐'}
          </p>
          {hits.slice(0, MOST_CANDIDATES).map(({ student, score, way }) => (
            <Chip
              key={student.refKey}
              chosen={score >= SURE}
              onPress={() => session.pick(student, word, certain)}
            >
              {hits.some((hit) => isTwin(hit.student, student)) && `${student.number} `}
              {student.name}（{way} {score}）
            </Chip>
          ))}
        </div>
      )}
    </div>
  )
}

/** Two of one name: only their numbers tell them apart. */
const isTwin = (one: Pupil, other: Pupil) => one.name === other.name && one.key !== other.key
