import { useEffect, useState } from 'preact/hooks'
import { PE_PINYIN } from './pinyin.ts'

/** Below this, a name only sounds nearly like the text. */
const LEAST_SCORE = 60

/** Fetches the table right after the first drawing, and asks again with each search while it is missing. */
export function usePinyin(searching: boolean): 'coming' | 'here' | 'missing' {
  const [table, setTable] = useState<'coming' | 'here' | 'missing'>('coming')
  const again = searching && table === 'missing'
  useEffect(() => {
    if (table !== 'coming' && !again) return
    PE_PINYIN.load().then(
      () => setTable('here'),
      () => setTable('missing'),
    )
  }, [table, again])
  return table
}

/** Those of the names that a search text means by sound, initials or beginning; none without the table. */
export function namesLike(text: string, names: readonly string[]): Set<string> {
  const rows = PE_PINYIN.isReady() ? names.map((name) => ({ name, refKey: name })) : []
  const hits = PE_PINYIN.match(text, rows).filter(({ score }) => score >= LEAST_SCORE)
  return new Set(hits.map(({ student }) => student.name))
}
