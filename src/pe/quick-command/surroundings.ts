/** Stands for a student in a text whose names are known. */
export const NAME = '●'

/** A character of a number. */
export const NUMERAL = '[一二两三四五六七八九十\\d]'
const WEEKDAY = '(?:周|星期|礼拜)[一二三四五六日天末\\d]'

const CLASS = '[初高]?[一二三四五六七八九十\\d年级()（）]+班(?![长委])'
/** 点名后来到了 is late, so there it stays in the text. */
const LESSON = `(?:第${NUMERAL}+节课?|[本这]节课?|大?课间操?|(?:体育|[上下])?课[上前后]?|早(?:晨|操|读|自习)|晨[跑练]|训练|集合|点名|放学前?)时?(?!后来)`
const PEOPLE = '同学|小朋友|[男女]生|老师|[班组队]长|体委'

/** Where, when and as what students are spoken of: nobody's name, whatever it sounds like with the words beside it. */
export const SURROUNDINGS = wordsOf(
  `${CLASS}|(?:我们?|咱们?|[本全这])个?班(?![长委])`,
  `(?:${WEEKDAY})?今[天日](?:是?${WEEKDAY})?|今[早晚]|[早晚]上|[上中下]午|午休|现在|刚[才刚]|已经?|一直`,
  `(?:的(?!${LESSON}(?:${PEOPLE})))?${LESSON}`,
  `${PEOPLE}|家[里中]|第?${NUMERAL}组`,
  // A temperature would pass for a date.
  '[34]\\d\\.\\d',
)

/** A day or lesson other than the present one. */
export const OTHER_DAY = wordsOf(
  `昨|明[早晚晨儿]|[明前后每改那天][天日]|(?:${NUMERAL}|[几半])个?[天日周]|${WEEKDAY}`,
  '[上下前]+[一两几]?个?(?:周|星期|礼拜|月|学期|[节堂次回])',
  `${NUMERAL}月|月[初底末]|\\d[./-]\\d(?!\\d*[米公千])`,
  '国庆|中秋|元旦|端午|清明|除夕|[春动童师]节|节[前后]|[寒暑放]假|假期|开学|五一|十一(?=$|[放假长回出去])',
)

/** The number of a student, or a day of the month, but no lane or hall. */
export const NUMBERED = `${NUMERAL}+号(?![跑道场楼门])`

/** The class that was named last. */
export function classIn(text: string): string | undefined {
  return text.match(new RegExp(CLASS, 'g'))?.at(-1)
}

function wordsOf(...kinds: string[]): RegExp {
  return new RegExp(kinds.join('|'), 'g')
}
