export interface AiInputCheck {
  ok: boolean
  /** All that would be sent, never shortened. */
  text: string
  errors: string[]
}

const DEFAULT_LIMIT = 4000
const PERSONAL_WORDS = /姓名|学号|学籍|身份证|家长|监护人|联系电话|手机号码/
const IDENTITY_NUMBER = /\b\d{17}[\dXx]\b/
const MOBILE_NUMBER = /\b1[3-9]\d{9}\b/

/** Whether a file may go to AI recognition: it says something, names no student, and fits whole. */
export function checkAiInput(source: { text: string }, prompt?: string, maxChars?: number): AiInputCheck {
  const text = `${(prompt ?? '').trim()}\n\n${source.text}`
  const limit = maxChars || DEFAULT_LIMIT
  const errors: string[] = []
  if (!source.text.trim()) errors.push('标准内容为空')
  if ([PERSONAL_WORDS, IDENTITY_NUMBER, MOBILE_NUMBER].some((sign) => sign.test(text))) {
    errors.push('文件可能含学生身份或联系信息，请先删除后再识别')
  }
  if (text.length > limit) {
    errors.push(
      `完整内容共 ${text.length} 字符，超过 ${limit} 字符；请按完整项目或男女表拆分后分别核对，不能截断识别`,
    )
  }
  return { ok: errors.length === 0, text, errors }
}
