import { useEffect, useState } from 'preact/hooks'
import type { ItemProps } from '../item-test.ts'

const SEEN_KEY = 'pe-longpress-hint-seen.v1'
const SHOWN_MS = 6000

/** Tells of the student menu once for each phone, when there is first something to delete. */
export function LongPressHint({ item: { desk, sheet } }: ItemProps) {
  const { env, hub, life, news } = desk
  const [seen, setSeen] = useState(() => env.local.get(SEEN_KEY) === '1')
  if (!seen) news.value
  const isShown = !seen && life.holds() && hub.submittedFitnessStudents(sheet.batch.id).length > 0
  useEffect(() => {
    if (!isShown) return undefined
    return env.clock.after(SHOWN_MS, () => {
      setSeen(true)
      try {
        env.local.set(SEEN_KEY, '1')
      } catch {
        // It is then shown once more.
      }
    })
  }, [isShown, env])
  return (
    <p class="fitness-note" id="pe-longpress-hint" hidden={!isShown}>
      长按学生名字可以做更多：看记录 / 补测 / 删除已提交成绩
    </p>
  )
}
