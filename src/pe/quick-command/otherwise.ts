import { FAMILY_NAMES } from './family-names.ts'
import { NAME } from './mentions.ts'
import type { Sentence } from './sentences.ts'
import { NUMBERED, OTHER_DAY } from './surroundings.ts'

type About = Exclude<Sentence, { form: 'timer' }>

/** Beside a name these deny the rest, or tell of another person: 甲不能, 甲差点, 甲和乙, 甲妈妈, 甲的同学. */
const DENIAL_OR_PERSON = /[不没未别除和跟与妈爸]|取消|差一?点|险些|同桌|的\s+$/
const UNWELL = /不太?(?:舒服|好)|不适/g

/** Nobody gives a reason for being there: other words than these tell of something else, as in 快到了 or 奶奶来了. */
const BESIDE_PRESENT = new RegExp(
  `${NAME}|${NUMBERED}|已经?|刚|也|都|又|回|终于|后来|病好了?|[按准]时|提前|正常|全勤|[签报]|第.个|最后(?:一个)?|[的，,\\s]`,
  'g',
)

/** A date behind other words. Right before a name it is the student's number. */
const DATE = new RegExp(`[^一二两三四五六七八九十\\d\\s].*${NUMBERED}(?!\\s*${NAME})`)
/** A leave of some days begins on a date. */
const FIRST_DAY = new RegExp(`${NUMBERED}.*${NAME}|${NAME}.*${NUMBERED}`)

/** What joins a second student to the first: 甲和乙, 甲加2分，给乙. */
const JOINED_BY = [
  '[，,、；;。和与及]|还有|加上',
  '[加减扣]了?[一二两三四五六七八九十\\d]+分',
  '(?:进步|提高|退步|下降|下滑)了?',
].join('|')
const SECOND_STUDENT = new RegExp(
  [
    `${NAME}(?:.*(?:${JOINED_BY}))?\\s*[再也]?给?${NAME}`,
    // 甲跟乙打架 is a reason.
    `${NAME}.*[跟给]${NAME}[各都也]?\\s*$`,
  ].join('|'),
)
/** 甲和赵六, who is on no roster. */
const STRANGER = new RegExp(`${NAME}(?:[、和与及跟]|还有)(?:${FAMILY_NAMES.join('|')})[^${NAME}]{1,2}$`)
/** Progress is made by both: 甲跟乙跳远. */
const BOTH_PROGRESS = new RegExp(`跟${NAME}(?!.*[学练比])`)

/**
 * The patterns take whatever stands around a name for a part of it: 王浩宇没到 would mark him present. So this looks
 * whether the words beside the names deny the rest, or tell of another day or person.
 */
export function meansOtherwise(sentence: About, beside: string): boolean {
  if (STRANGER.test(beside)) return true
  switch (sentence.form) {
    case 'points':
      // A reason may hold a denial, as in 不认真, but not end in one.
      return SECOND_STUDENT.test(beside) || /(?:没有?|未|不(?:能|要|用|该|应该|可以)?)$/.test(beside)
    case 'growth':
      // 没什么进步, 没有明显进步: here the denial does not stand last.
      // 有待提高 and 不再下降 tell of no change.
      return (
        SECOND_STUDENT.test(beside) ||
        BOTH_PROGRESS.test(beside) ||
        /[没未]|不(?:能|要|用|该|应该|可以)?$|有待|(?:需要?|继续|不再)(?:进一步|明显)?$/.test(beside)
      )
    case 'leave':
      if (FIRST_DAY.test(beside)) return true
      break
    case 'attendance':
      // Where nobody is named, the teacher is asked who is meant.
      if (sentence.status === '到' && beside.includes(NAME) && beside.replace(BESIDE_PRESENT, '')) return true
  }
  return (
    beside.search(OTHER_DAY) >= 0 || DATE.test(beside) || DENIAL_OR_PERSON.test(beside.replace(UNWELL, ''))
  )
}
