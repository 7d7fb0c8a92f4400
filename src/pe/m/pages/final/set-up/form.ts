import { fieldsOf, listOf, textOf } from '../../../../../kit/plain-data.ts'

/** What the teacher has filled in on the card. */
export interface SetUpForm {
  name: string
  date: string
  /** Names of common projects. */
  selected: readonly string[]
  customName: string
  customKind: 'raw' | 'score'
  customUnit: string
  /** As typed. */
  customMaxScore: string
  customOpen?: boolean
}

export const COMMON_PROJECTS = [
  { name: '50米', unit: 's' },
  { name: '跳绳', unit: 'count' },
  { name: '立定跳远', unit: 'cm' },
  { name: '坐位体前屈', unit: 'cm' },
  { name: '仰卧起坐', unit: 'count' },
] as const

/** What an exam is called until the teacher gives it a name. */
export const FIRST_NAME = '手机期末成绩'

/** The stored form; whatever it lacks is as in a new one. */
export function formOf(stored: unknown, today: string): SetUpForm {
  const { name = FIRST_NAME, date = today, customOpen, ...given } = fieldsOf(stored)
  return {
    name: textOf(name),
    date: textOf(date),
    selected: listOf(given['selected']).map(textOf),
    customName: textOf(given['customName']),
    customKind: given['customKind'] === 'score' ? 'score' : 'raw',
    customUnit: textOf(given['customUnit']),
    customMaxScore: textOf(given['customMaxScore']),
    ...(typeof customOpen === 'boolean' && { customOpen }),
  }
}

/** The projects that the form asks for, not yet checked. */
export function syncItems({
  selected,
  customName,
  customKind,
  customUnit,
  customMaxScore,
}: SetUpForm): object[] {
  const common = COMMON_PROJECTS.filter(({ name }) => selected.includes(name)).map((one) => ({
    ...one,
    kind: 'raw',
  }))
  const measure = customKind === 'score' ? { unit: '', maxScore: customMaxScore } : { unit: customUnit }
  return customName.trim() ? [...common, { name: customName, kind: customKind, ...measure }] : common
}
