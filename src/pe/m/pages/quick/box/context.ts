import type { NameMatcher, QuickContext } from '../../../../quick-command/roster.ts'
import { uidOf } from '../../../../quick-command/roster.ts'
import type { Pinyin } from '../../../score-entry/pinyin/pinyin.ts'
import { classNamesOf } from '../classes.ts'
import type { School } from '../school.ts'

/** What a sentence is read against at this moment. Until the pinyin table has come, names must be exact. */
export function contextOf(
  school: School,
  pinyin: Pick<Pinyin, 'isReady' | 'match'>,
  now: number,
): QuickContext {
  const students = school.roster.value
  return {
    students,
    classes: classNamesOf(students),
    activeClassId: school.active.value?.id ?? '',
    matcher: pinyin.isReady() ? bySound(pinyin) : undefined,
    now,
  }
}

/** Every student has a key of their own, so that namesakes stay two equal hits and neither is guessed. */
function bySound(pinyin: Pick<Pinyin, 'match'>): NameMatcher {
  return (token, roster) => {
    const rows = roster.map((ref, at) => ({ name: ref.name, ref, refKey: uidOf(ref) || `idx:${at}` }))
    return { hits: pinyin.match(token, rows).map(({ student, score }) => ({ student: student.ref, score })) }
  }
}
