/*
 * Offers sample workbooks by the name of their layout. The map holds functions, so a workbook is
 * built when its function is called, not on import. Three layouts are filled with generated
 * students, the fourth is typed in by hand.
 */
import { utils } from '@e965/xlsx'
import { FitCore } from '../../../../src/pe/fitness/fitness-core.ts'
import { testedStudents } from './students.ts'
import { districtWorkbook, fileOf, nationalWorkbook, rosterWorkbook } from './workbooks.ts'

export const primarySchool = () => testedStudents([1, 2, 3, 4, 5, 6], 400)

/** Workbooks of invented students in each layout; none is an official file. */
export const sampleWorkbooks: ReadonlyMap<string, () => Uint8Array> = new Map([
  ['district', () => districtWorkbook(FitCore, primarySchool())],
  ['national', () => nationalWorkbook(FitCore, testedStudents([3, 7], 40))],
  ['roster', () => rosterWorkbook(FitCore, testedStudents([3, 7, 11], 40))],
  ['handmade', handmadeWorkbook],
])

/** A colleague's own sheet, with all that happens to such sheets. */
function handmadeWorkbook(): Uint8Array {
  const sheet = utils.aoa_to_sheet([
    ['五年级体质测试成绩'],
    ['班级', '姓名', '性别', '学籍号', '50米跑(秒)', '坐位体前屈', '一分钟跳绳', '50米×8往返跑'],
    ['五(1)班', '王浩宇', '男', 'G9050001', 8.9, 6, 120, 1.39],
    [null, '李欣怡', '女', 990_000_201_501_010_000, 9.4, 14, 135, '1′52″'],
    [null, null, '男', null, 9.1, 3, 98, 1.5],
    ['五(2)班', '张子轩', '男', 'G9050003', 8.6, 9, 151, 105],
    [null, '刘诗涵', '女', 'G9050004', 9.9, 17, 110, '2:01'],
    [null, '平均', null, null, 9.2, 9.8, 123],
  ])
  // The title spans all eight columns, and each class name spans its pupils: rows 3 to 5 and rows
  // 6 to 7. Only the top cell of a span holds the name, which is why the rows below start with
  // null.
  sheet['!merges'] = ['A1:H1', 'A3:A5', 'A6:A7'].map(utils.decode_range)
  return fileOf({ 五年级成绩: sheet })
}
