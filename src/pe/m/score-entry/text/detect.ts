import { fold } from './numbers.ts'

const ROSTER = /(?:导入|新建|添加|加入)(?:学生)?(?:花名册|名册|名单)|姓名[\t,， ]+性别/
const OTHER_START =
  /^(?:今天|明天|昨天|后天|周[一二三四五六日]|星期|提醒|打开|倒计时|计时|第|调课|待办|请假|帮我把)/
const POINTS = /(?:加|减|扣|奖励|表扬|积分|迟到|缺勤|见习|第)\s*[+-]?\d/

const UNIT = '次|个|下|秒|分|米|厘米|毫升|千克|公斤'
const HAN = '[\\u3400-\\u9fff·]'
const WHO = `(?:${HAN}{2,8}|[a-z]{2,16}|(?:学号\\s*)?[\\d零〇一二两三四五六七八九十百]+\\s*号)`
const DECIMALS = '(?:\\.\\d+)?'
const VALUE = `[+-]?\\d{1,6}(?::\\d{1,2}${DECIMALS}|\\s*分\\s*\\d{1,2}${DECIMALS}\\s*秒?|\\.\\d+)?`
/** After the value the line ends or goes on, but not with 男 or 女: that is a line of a roster. */
const FIGURES = new RegExp(`^${WHO}\\s*:?\\s*${VALUE}\\s*(?:${UNIT}|cm|kg|ml|s|m)?(?=$|\\s+[^\\s男女])`, 'i')
const SPOKEN = new RegExp(`^${HAN}{2,8}\\s*[零〇一二两三四五六七八九十百千点]{2,}(?:${UNIT})$`)

/** Whether a sentence reads like names with results, and not like a roster or a command. */
export function looksLikeScore(text: string): boolean {
  const folded = fold(text)
  if (!folded || ROSTER.test(folded)) return false
  return folded
    .replace(/([\u3400-\u9fff·])[,，](?=\s*[+-]?\d)/g, '$1 ')
    .split(/[,，、;；。\r\n]+/)
    .map((line) => line.trim())
    .some(
      (line) => !OTHER_START.test(line) && !POINTS.test(line) && (FIGURES.test(line) || SPOKEN.test(line)),
    )
}
