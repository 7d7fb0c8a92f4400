/*
 * Turns the outcome of a print or save into the sentence for the status line. `hostWords` reads
 * the answer of a framing page, `bridgeWords` that of the native bridge. Both look for a completed
 * save first, then for known codes, and end in a general failure sentence, so an unknown code
 * still tells the teacher something.
 */
import { entryOf } from '../../../kit/plain-data.ts'
import type { OutputResult } from './host.ts'

type Format = 'HTML' | 'PDF'

export const CANCELLED = '已取消保存'

export const FAILED: Record<Format, string> = {
  HTML: '保存失败，报告内容仍在，请重试或改用打印存 PDF',
  PDF: '保存失败，报告内容仍在，请重试或使用打印',
}

const WORKSPACE_CHANGED = '账号或工作空间已切换，请返回重新打开报告后保存'
const PDF_FAILED = 'PDF 生成失败，报告内容仍在，请重试或使用打印'

const HOST_STATES = {
  opened: '已打开系统打印 / 存 PDF 面板；完成情况请查看系统提示',
  'browser-print': '已请求浏览器打开打印面板',
  'download-requested': '浏览器已开始下载 HTML 报告，请查看下载记录',
}

const HOST_ERRORS = {
  WORKSPACE_CHANGED,
  SAVE_UNCERTAIN: '保存未能确认，报告和备注仍保留，请检查所选文件或重试',
  INVALID_NOTES: '备注过长或格式无效，请缩短后重试；报告仍保留',
  SAVE_BUSY: '系统输出操作仍在进行，请先完成当前操作',
  OUTPUT_TIMEOUT: '系统输出尚未确认，报告和备注仍保留；请先检查系统面板',
}

/**
 * Codes whose sentence depends on the output. `hostWords` spreads them after HOST_ERRORS, so an
 * entry here wins over one of the same name there.
 */
const HOST_ERRORS_BY_OUTPUT = {
  print: {
    CANCELLED: '已取消打印',
    OUTPUT_UNSUPPORTED: '当前版本暂不能打开系统打印，请先保存 HTML 后用浏览器打开打印',
  },
  save: { CANCELLED, OUTPUT_UNSUPPORTED: '当前版本无法打开系统保存面板，请更新 APP 后重试' },
}

const BRIDGE_ERRORS: Record<Format, Record<string, string>> = {
  HTML: { WORKSPACE_CHANGED },
  PDF: {
    WORKSPACE_CHANGED,
    PDF_TIMEOUT: 'PDF 生成等待超时，报告内容仍在；生成结束前请勿重复保存',
    SAVE_BUSY: 'PDF 仍在生成或保存，请稍后再试',
    PDF_GENERATION_FAILED: PDF_FAILED,
    INVALID_PDF: PDF_FAILED,
  },
}

/** `edited`: the notes have changed since the tap, so the file lacks some. */
export function savedWords(format: Format, edited: boolean): string {
  return edited ? `${format} 报告已保存，新增说明请再次保存` : `${format} 报告已保存到所选位置`
}

export function hostWords(result: OutputResult, output: 'print' | 'save', edited: boolean): string {
  const { status = '', error = '', fileName } = result
  if (isSaved(result)) return savedWords('HTML', edited) + (fileName ? `；文件名：${fileName}` : '')
  // The status is tried before the error. SAVE_FAILED from `askHost` has no entry and ends in the
  // general sentence.
  return (
    entryOf(HOST_STATES, status) ??
    entryOf({ ...HOST_ERRORS, ...HOST_ERRORS_BY_OUTPUT[output] }, error) ??
    `${output === 'print' ? '打印失败' : '保存失败'}，报告和备注仍保留，请重试`
  )
}

export function bridgeWords(result: OutputResult, format: Format, edited: boolean): string {
  const { status, error = '', recoveryFileName } = result
  const recovery = recoveryFileName ? `；同一目录保留原文件恢复副本：${recoveryFileName}` : ''
  if (isSaved(result)) return savedWords(format, edited) + recovery
  // Here cancelling is a status, whereas the host's tables expect CANCELLED as an error.
  if (status === 'cancelled') return CANCELLED
  // Kept out of BRIDGE_ERRORS because this sentence also names the recovery copy.
  if (error === 'SAVE_UNCERTAIN') return `保存未能确认，请检查所选文件${recovery}`
  return entryOf(BRIDGE_ERRORS[format], error) ?? FAILED[format]
}

/**
 * A missing `bytes` counts as 0, so `{ status: 'saved' }` alone is not taken as saved and falls
 * through to a failure sentence.
 */
const isSaved = ({ status, bytes = 0 }: OutputResult) => status === 'saved' && bytes > 0
