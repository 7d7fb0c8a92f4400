import type { NamedRow, PinyinMatch } from '../../../score-entry/pinyin/match.ts'
import { leaveMark, type Mark, simpleMark } from './marks.ts'

/** From this score on a text names a student for sure. */
export const SURE = 88

/** What a teacher says or types after a name; the first one found counts. */
const WORDS = ['病假', '事假', '见习', '请假', '没来', '没到', '缺勤', '缺席', '旷课', '迟到'] as const

export type AwayWord = (typeof WORDS)[number]

/** "没迟到" says that the student was there in time. */
const DENIED = /(没|不是)(缺勤|缺席|旷课|迟到)/g

export interface Spoken {
  /** What is left to look for in the list. */
  name: string
  word: AwayWord | undefined
}

/** Parts "李丽病假" into the name and what is said of it. */
export function readSpoken(text: string): Spoken {
  const said = text.replaceAll('没有', '没').replace(DENIED, ' ')
  const word = WORDS.find((known) => said.includes(known))
  return { name: WORDS.reduce((name, known) => name.replaceAll(known, ' '), said).trim(), word }
}

/** Whom the text may mean, best first, and what it says of them. */
export function findSpoken<Row extends NamedRow>(
  text: string,
  match: (text: string) => PinyinMatch<Row>[],
): { hits: PinyinMatch<Row>[]; word: AwayWord | undefined } {
  const { name, word } = readSpoken(text)
  const isSure = ([best]: PinyinMatch<Row>[]) => best !== undefined && best.score >= SURE
  const inRest = match(name)
  // Of "李丽又迟到了" more than the name is left. A whole sentence is searched piece by piece.
  const inAll = isSure(inRest) ? inRest : match(text)
  return { hits: isSure(inAll) ? inAll : inRest, word }
}

/** The mark that the word stands for; without a word the student is present. */
export function markFor(word: AwayWord | undefined): Mark | undefined {
  switch (word) {
    case undefined:
      return undefined
    case '迟到':
      return simpleMark('迟到')
    case '病假':
    case '事假':
    case '请假':
      return leaveMark('请假', word)
    case '见习':
      return leaveMark('见习', word)
    default:
      return simpleMark('缺勤')
  }
}
