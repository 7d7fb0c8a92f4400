/*
 * Holds the form's rules as pure functions: a cloud row becomes typed text, the text is checked,
 * and what differs from the row becomes a patch. `patchOf` does not check the score itself, so
 * `refusalOf` has to pass first. The rest words a conflict and the score's placeholder.
 */
import { textOf } from '../../../../../kit/plain-data.ts'
import { type AthleteDto, type AthletePatch, classPatch } from '../../../../api/endpoints/athletes.ts'
import type { SchoolClass } from '../../../../api/endpoints/classes.ts'
import { classLabel } from '../../../../catalogue/class-labels.ts'
import { eventLabel } from '../../../../catalogue/sub-events.ts'

/** An athlete as typed. */
export interface AthleteFields {
  className: string
  name: string
  event: string
  initialScore: string
}

export const EMPTY_FIELDS: AthleteFields = { className: '', name: '', event: 'sprint', initialScore: '' }

export const fieldsOfRow = ({ className, name, event, initialScore }: AthleteDto): AthleteFields => ({
  className: className ?? '',
  name,
  event,
  initialScore: textOf(initialScore),
})

/** Why the fields cannot be saved; nothing when they can. */
export function refusalOf({ name, initialScore }: AthleteFields): string | undefined {
  if (!name.trim()) return '请填写姓名'
  const score = Number(initialScore)
  // `Number` turns blank text into 0, so without the `trim` test an unfilled score would pass as
  // zero. A typed 0 is accepted; -1, abc and Infinity are refused.
  return initialScore.trim() && Number.isFinite(score) && score >= 0 ? undefined : '请输入有效的初始成绩'
}

/** Only what the coach has changed, so that the rest stays as another device may have set it. */
export function patchOf(
  row: AthleteDto,
  typed: AthleteFields,
  classes: readonly SchoolClass[],
): AthletePatch {
  const name = typed.name.trim()
  // Compared as numbers, so 13.50 typed over a stored 13.5 is no change.
  const initialScore = Number(typed.initialScore)
  // A missing class and a blank one count as equal, and outer spaces do not make a change.
  const sameClass = typed.className.trim() === (row.className ?? '').trim()
  return {
    ...(name !== row.name && { name }),
    ...(typed.event !== row.event && { event: typed.event }),
    ...(initialScore !== Number(row.initialScore) && { initialScore }),
    ...(!sameClass && classPatch(row, typed.className, classes)),
  }
}

export const conflictLines = (typed: AthleteFields, theirs: AthleteDto): string[] => [
  `姓名：我填「${typed.name.trim()}」 · 云端现为「${theirs.name}」`,
  `班级：我填「${classLabel({ className: typed.className.trim() })}」 · 云端现为「${classLabel(theirs)}」`,
  `主项：我选「${eventLabel(typed.event)}」 · 云端现为「${eventLabel(theirs.event)}」`,
  `初始成绩：我填「${typed.initialScore}」 · 云端现为「${theirs.initialScore}」`,
]

export function scoreExample(event: string): string {
  if (event === 'jump' || event === 'throw') return '例如: 4.5（米）'
  return event === 'distance' ? '例如: 220（秒，1分05秒填 65）' : '例如: 13.5（秒）'
}
