/** Something that the teacher should know about a row; `row` is null when it is about the whole sheet. */
export interface Remark {
  row: number | null
  msg: string
}

/** From here on a spreadsheet's numbers have lost their last digits. */
const INEXACT_FROM = 1e15

/** A warning when a long student number was kept as a number. */
export function numericIdWarnings(cell: unknown, row: number): Remark[] {
  if (typeof cell !== 'number' || Math.abs(cell) < INEXACT_FROM) return []
  return [{ row, msg: `学籍号被 Excel 存成了数字（${cell}），末几位已失真——请把该列设为文本格式后重新导入` }]
}
