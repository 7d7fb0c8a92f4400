import type { UnitCode } from '../../standard-file/words.ts'
import type { Direction } from '../standard.ts'
import { cellText } from './cells.ts'

/** The units that a standard can use, with the word that its projects keep. Times become seconds. */
export const UNIT_LABEL: ReadonlyMap<UnitCode | null, string> = new Map([
  ['s', '秒'],
  ['minsec', '秒'],
  ['m', '米'],
  ['cm', '厘米'],
  ['count', '次'],
  ['score', '分'],
])

export const AI_DIR_OK: ReadonlySet<unknown> = new Set<Direction>(['lower_is_better', 'higher_is_better'])

/** The only groups that an imported standard can use. Each is also known by its id. */
const AI_GROUP_CN: Record<string, readonly string[]> = {
  endurance: ['耐力', '耐力类'],
  speed: ['速度', '速度类'],
  jump: ['跳跃', '跳跃类'],
  strength: ['力量', '力量类'],
  ball: ['球类'],
  lottery: ['抽考', '抽考类'],
  special: ['自选', '自选类', '特色'],
  flexibility: ['柔韧', '柔韧类'],
  skill: ['技能', '技能类'],
  daily: ['日常', '日常考核'],
  custom: [],
}

/** The keys of the structure sheet, in the order of the blank template. */
export const STRUCTURE_KEYS = {
  total: '考试总分',
  required: '必考组类别ID',
  optional: '选考组类别ID',
  optionalCount: '选考组数',
  scheme: '方案说明',
  title: '标准名称',
} as const

/** The id of the group that a word stands for; nothing for any other word. */
export function groupIdOf(word: string): string | undefined {
  return Object.entries(AI_GROUP_CN).find(([id, words]) => word === id || words.includes(word))?.[0]
}

/** The ids of a list of groups. A word that names none stays as written and is reported. */
export function groupIdsOf(words: readonly unknown[], errors: string[]): string[] {
  return words.map(cellText).map((word) => {
    const id = groupIdOf(word)
    if (!id) errors.push(`未知类别：${word}`)
    return id ?? word
  })
}
