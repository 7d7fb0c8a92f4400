import { fieldsOf, textOf } from '../../../../kit/plain-data.ts'

const SENTENCES = new Map([
  [
    'TRANSFER_ENDPOINT_INVALID',
    '电脑地址的格式不对。请照 http://192.168.1.50:8765 的样子填写，末尾不加斜杠。',
  ],
  ['QuotaExceededError', '手机存储空间不足，报告没有保存。请删除不用的历史报告后重试。'],
])

/** What the teacher is told of a failure. The modules' own messages are written for her already. */
export function failureText(failure: unknown): string {
  const { code, name, message } = fieldsOf(failure)
  const sentence = [code, name, message].map((word) => SENTENCES.get(textOf(word))).find(Boolean)
  return sentence ?? (textOf(message) || textOf(failure) || '操作没有完成，请重试。')
}
