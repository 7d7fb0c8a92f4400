import { leaveMark, type Mark } from './marks.ts'

/** What a teacher says or types after a name; the first one found counts. */
const LEAVE_WORDS = ['病假', '事假', '见习', '请假'] as const

export type LeaveWord = (typeof LEAVE_WORDS)[number]

export interface Spoken {
  /** What is left to look for in the list. */
  name: string
  word: LeaveWord | undefined
}

/** Parts "李丽病假" into the name and what is said of it. */
export function readSpoken(text: string): Spoken {
  const word = LEAVE_WORDS.find((known) => text.includes(known))
  return { name: (word ? text.replaceAll(word, ' ') : text).trim(), word }
}

/** The mark that the word stands for; without a word the student is present. */
export function markFor(word: LeaveWord | undefined): Mark | undefined {
  return word && leaveMark(word === '见习' ? '见习' : '请假', word)
}
