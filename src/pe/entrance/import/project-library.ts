import type { Direction } from '../standard.ts'
import { cellText } from './cells.ts'

/** What a well-known project is, for the rows that leave it out. */
export interface ProjectPreset {
  name: string
  gender: string
  group: string
  unit: string
  direction: Direction
  capability: string
  manual_only?: true
}

/** Its order decides ties in matching, and is that of the blank template. */
export const COMMON_PROJECT_LIB: readonly ProjectPreset[] = [
  preset('1000米跑', '男', 'endurance', '秒', 'endurance'),
  preset('800米跑', '女', 'endurance', '秒', 'endurance'),
  preset('100米游泳', '不限', 'endurance', '秒', 'endurance'),
  preset('50米跑', '不限', 'speed', '秒', 'speed'),
  preset('立定跳远', '不限', 'jump', '米', 'power'),
  preset('1分钟跳绳', '不限', 'jump', '次', 'coordination'),
  preset('实心球', '不限', 'strength', '米', 'strength'),
  preset('引体向上', '男', 'strength', '次', 'strength'),
  preset('1分钟仰卧起坐', '女', 'strength', '次', 'strength'),
  preset('坐位体前屈', '不限', 'flexibility', '厘米', 'flexibility'),
  preset('篮球运球投篮', '不限', 'ball', '秒', 'coordination'),
  preset('排球垫球', '不限', 'ball', '次', 'coordination'),
  preset('足球运球绕杆', '不限', 'ball', '秒', 'coordination'),
  { ...preset('日常考核', '不限', 'daily', '分', ''), manual_only: true },
]

export const SEX_WORDS = /男子|女子|男生|女生/g

/** The form in which the many ways of writing one project's name are equal. */
export function normProjName(name: unknown): string {
  return cellText(name)
    .replace(/\s/g, '')
    .replace(SEX_WORDS, '')
    .replace(/[（）()]/g, '')
    .replaceAll('一分钟', '1分钟')
    .replaceAll('掷', '')
    .replaceAll('跑篮', '运球投篮')
    .replaceAll('对墙', '')
    .replaceAll('足球绕杆', '足球运球绕杆')
}

/** Whether one of two normal forms contains the other. The empty one fits nothing. */
export function namesOverlap(one: string, other: string): boolean {
  return one !== '' && other !== '' && (one.includes(other) || other.includes(one))
}

export function matchProjectLib(name: unknown): ProjectPreset | null {
  const form = normProjName(name)
  return (
    COMMON_PROJECT_LIB.find((entry) => normProjName(entry.name) === form) ??
    COMMON_PROJECT_LIB.find((entry) => namesOverlap(normProjName(entry.name), form)) ??
    null
  )
}

function preset(
  name: string,
  gender: string,
  group: string,
  unit: string,
  capability: string,
): ProjectPreset {
  const direction = unit === '秒' ? 'lower_is_better' : 'higher_is_better'
  return { name, gender, group, unit, direction, capability }
}
