import { useEffect, useState } from 'preact/hooks'
import { Chip } from '../../../../../kit/ui/chip.tsx'
import { PE_PINYIN } from '../../../score-entry/pinyin/pinyin.ts'
import type { RollCallSession } from '../session.ts'
import type { Pupil } from './marks.ts'
import { readSpoken } from './names.ts'

const MOST_CANDIDATES = 6
const SURE = 88
/** Less than this is a guess at what was heard. */
const CERTAIN = 70

interface Props {
  session: RollCallSession
  /** Told whether names must be typed as they are written. */
  onExact(exact: boolean): void
}

/** The students whom the typed name may mean. */
export function NameHits({ session, onExact }: Props) {
  // What was typed before the table came is looked for once more when it is there.
  const [, setHere] = useState(false)
  useEffect(() => {
    PE_PINYIN.load().then(
      () => setHere(true),
      () => onExact(true),
    )
  }, [onExact])

  const text = session.typed.value
  const { name, word } = readSpoken(text)
  const rows = session.pupils.map((pupil) => ({ ...pupil, refKey: pupil.key }))
  const hits = text ? PE_PINYIN.match(name, rows) : []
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
