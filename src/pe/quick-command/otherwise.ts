import { FAMILY_NAMES } from './family-names.ts'
import type { Sentence } from './sentences.ts'
import { NAME, NUMBERED, NUMERAL, OTHER_DAY } from './surroundings.ts'

type About = Exclude<Sentence, { form: 'timer' }>

/** Before the name stands at most when or where it was, or who says so. */
const OPENING = new RegExp(
  `^(?:[^${NAME}]*[，,前后操赛时候上里说])?[\\s的]*(?:${NUMBERED}|表扬|批评|奖励|还有|另外)?\\s*(?=${NAME})`,
)
/** 小胖给甲起外号 and 小胖把球传给甲 are about another student than 表现好，给甲加2分. */
const GIVEN_TO_NAME = new RegExp(`^\\s*给${NAME}|^(?:.*[，,。；;])?[^，,。；;把借传让递送]*给${NAME}\\s*$`)

/** Behind other words the student may not be the one who gets the points: 推王浩宇扣2分. */
export function beginsWithName(beside: string): boolean {
  return OPENING.test(beside) || GIVEN_TO_NAME.test(beside)
}

/** Beside a name these deny the rest, or tell of another person: 甲不能, 甲差点, 甲和乙, 甲妈妈, 甲的同学. */
const DENIAL_OR_PERSON = /[不没未别除和跟与妈爸]|取消|差一?点|同桌|(?:的\s|[弟哥姐妹爷奶长])\s*$/
const UNWELL = /不太?(?:舒服|好)|不适/g

/** Nobody gives a reason for being there: other words than these tell of something else, as in 快到了 or 奶奶来了. */
const BESIDE_PRESENT = new RegExp(
  `[${NAME}刚也都又回的签报第个点半分号\\s，,：:]|${NUMERAL}|终于|病好了?|[按准]时|提前|正常|最后|后来|全勤`,
  'g',
)

/** A date behind other words. Right before a name it is the student's number, unless a leave begins on it. */
const DATE = new RegExp(`(?!${NUMERAL})\\S.*${NUMBERED}(?!\\s*${NAME})`)
const FIRST_DAY = new RegExp(`${NUMBERED}.*${NAME}`)

/** Whatever follows behind a comma is a second matter: 甲加2分，纪律差扣1分. */
const JUDGED = `(?:[加减扣]了?${NUMERAL}+分|(?:进步|提高|退步|下降|下滑)了?)`
/** What joins a second student to the first: 甲和乙, 甲加2分，给乙. */
const JOINED_BY = `(?:[，,、；;。和与及]|还有|加上|然后|${JUDGED}|(?:迟到|请假|[来到]了)了?)\\s*[再也]?给?`
const SECOND_STUDENT = new RegExp(
  [
    `${NAME}(?:.*${JOINED_BY})?\\s*${NAME}`,
    // 甲跟乙打架 is a reason.
    `${NAME}.*[跟给]${NAME}(?:.*(?:[各都也]|[一每]人))?\\s*$`,
  ].join('|'),
)
/** Somebody who is on no roster. */
const STRANGER = `(?:${FAMILY_NAMES.join('|')})[^${NAME}\\s，,、；;。]{1,2}`
const LEFT = '左(?:[脚手足腿膝臂肩肘踝腕眼耳脸额颈胸肋腰臀髋侧边]|胳膊|.[指骨臂腿])'
/** Behind a comma these go on about the first student, though they begin like a family name. 安静怡 is one. */
const NO_STRANGER = `[，,](?:${LEFT}|高烧|成绩|纪律|游泳|单杠|(?:安静|文明)[了多些好]?$)`
const WITH_STRANGER = new RegExp(
  [
    `${NAME}.*(?:${JUDGED}[，,]|(?!${NO_STRANGER})(?:${JOINED_BY}|跟))${STRANGER}[各都也]?$`,
    `^\\s*${STRANGER}(?:${JOINED_BY})+${NAME}`,
  ].join('|'),
)

/**
 * The patterns take whatever stands around a name for a part of it: 王浩宇没到 would mark him present. So this looks
 * whether the words beside the names deny the rest, or tell of another day or person.
 */
export function meansOtherwise(sentence: About, beside: string): boolean {
  if (WITH_STRANGER.test(beside)) return true
  switch (sentence.form) {
    case 'points':
      // A reason may hold a denial, as in 不认真, but not end in one.
      return SECOND_STUDENT.test(beside) || /(?:没有?|未|不(?:能|要|用|该|应该|可以)?)$/.test(beside)
    case 'growth':
      // 没什么进步, 没有明显进步: here the denial does not stand last.
      // 有待提高 and 不再下降 tell of no change.
      return (
        SECOND_STUDENT.test(beside) ||
        beside.includes(`跟${NAME}`) ||
        /[没未]|不(?:能|要|用|该|应该|可以)?$|有待|(?:需要?|继续|不再)(?:进一步|明显)?$/.test(beside)
      )
    case 'leave':
      if (FIRST_DAY.test(beside)) return true
      break
    case 'attendance':
      // Where nobody is named, the teacher is asked who is meant.
      if (sentence.status === '到' && beside.includes(NAME)) {
        if (beside.replace(OPENING, '').replace(BESIDE_PRESENT, '')) return true
      }
  }
  return (
    beside.search(OTHER_DAY) >= 0 || DATE.test(beside) || DENIAL_OR_PERSON.test(beside.replace(UNWELL, ''))
  )
}
