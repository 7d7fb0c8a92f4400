/*
 * Turns typed or dictated text into a student and a mark. The text lives in the session, so that a
 * pick, which empties it, also clears the box and takes the candidates away. Candidates has
 * findSpoken part the text into a name and a word, matches the name against the session's pupils
 * and offers the best hits as chips. Nothing is marked until a chip is pressed.
 */
import { Chip } from '../../../../../kit/ui/controls/chip.tsx'
import { SearchBox } from '../../../../../kit/ui/controls/search-box.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { PE_PINYIN } from '../../../score-entry/pinyin/pinyin.ts'
import { usePinyin } from '../../../score-entry/pinyin/search.ts'
import type { RollCallSession } from '../session.ts'
import type { Pupil } from './marks.ts'
import { findSpoken, SURE } from './names.ts'

/**
 * Limits the chips only: of 9 hits the status line still says 9, and a twin beyond the sixth still
 * brings out the numbers.
 */
const MOST_CANDIDATES = 6
/** Less than this is a guess at what was heard. */
const CERTAIN = 70

/** Finds a student by a typed or dictated name; what is said after it becomes the mark. */
export function NameSearch({ session }: { session: RollCallSession }) {
  const text = session.typed.value
  const locked = session.locked.value
  const table = usePinyin(text !== '')
  const hint = table === 'missing' ? '拼音库加载失败，仅支持整名精确匹配' : '搜索学生姓名'
  const search = (next: string) => {
    session.typed.value = next
  }
  return (
    <fieldset class="rollcall-names m-grow" disabled={locked}>
      <SearchBox label="语音或手输学生姓名" hint={hint} value={text} onSearch={search}>
        <button
          type="button"
          aria-label="使用语音搜索"
          onClick={({ currentTarget }) => currentTarget.parentElement?.querySelector('input')?.focus()}
        >
          <Icon name="mic" />
        </button>
      </SearchBox>
      {text && !locked && <Candidates session={session} text={text} />}
    </fieldset>
  )
}

/** The students whom the text may mean. */
function Candidates({ session, text }: { session: RollCallSession; text: string }) {
  // The matcher knows a row by its refKey. The pupil's own fields go along, so a hit's student can
  // be handed to pick as it is.
  const rows = session.pupils.map((pupil) => ({ ...pupil, refKey: pupil.key }))
  const { hits, word } = findSpoken(text, (said) => PE_PINYIN.match(said, rows))
  // The best hit decides for the whole list. A best score of 75 is certain although no chip looks
  // chosen, which takes SURE, 88. At 60 a word such as 迟到 marks nobody: pick asks for name and
  // word together instead.
  const certain = (hits[0]?.score ?? 0) >= CERTAIN
  if (hits.length === 0) return null
  return (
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
  )
}

/** Two of one name: only their numbers tell them apart. */
const isTwin = (one: Pupil, other: Pupil) => one.name === other.name && one.key !== other.key
