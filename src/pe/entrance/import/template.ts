/*
 * Builds the cells of the blank workbook from the common projects and the structure keys. Both are
 * shared with the import, so a renamed key changes the template and its reader together.
 */
import { COMMON_PROJECT_LIB } from './project-library.ts'
import { STRUCTURE_KEYS } from './vocabulary.ts'

type Cells = (string | number)[]

/** The three sheets of the workbook in which a teacher writes down a standard of their own. */
export interface StandardTemplateSheets {
  /**
   * A header line, then one line for each common project in library order.
   */
  standard: Cells[]
  structure: Cells[]
  note: Cells[]
}

/**
 * Gives both the headers "10分" to "1分" and the blanks under them, so the two stay equally wide.
 */
const SCORE_LEVELS = [10, 9, 8, 7, 6, 5, 4, 3, 2, 1]

const INSTRUCTIONS = [
  '使用说明（空白标准模板）',
  '① 评分标准表：删掉不考的项目行；给要用的项目填各分档原始成绩（列可增删，表头保持"N分"格式）',
  '② 计时项目（单位=秒）可填纯秒（如220）或分秒（如3:40）；跳远填米（如2.4）、实心球填米、次数类填次',
  '②-2 单位为秒时，7.00、3.40均按小数秒读取；分秒请明确写3:40或将单位标为分.秒。',
  '③ 类别ID 常用：endurance耐力 / speed速度 / jump跳跃 / strength力量 / ball球类 / lottery抽考 / special自选 / flexibility柔韧 / daily日常',
  '④ 结构页填总分与必考/选考组合；不填结构页则按项目求和计分',
  '⑤ 填完在工作台点「导入自定义标准」选这个文件',
]

export function blankStandardSheets(): StandardTemplateSheets {
  const projects = COMMON_PROJECT_LIB.map(({ name, gender, group, unit, direction, manual_only }) => {
    // The first number is the project's full mark, 10 or 5. A hand-scored project has no rungs, so
    // its line ends there.
    const scoring = manual_only ? [5] : [10, ...SCORE_LEVELS.map(() => '')]
    return [name, gender, group, unit, direction, ...scoring]
  })
  return {
    standard: [
      [
        '项目名称',
        '性别',
        '类别ID',
        '单位',
        '计分方向',
        '项目满分',
        ...SCORE_LEVELS.map((score) => `${score}分`),
      ],
      ...projects,
    ],
    structure: [
      ['结构项', '填写值', '说明'],
      [STRUCTURE_KEYS.total, 30, '全部计入中考的体育总分'],
      [STRUCTURE_KEYS.required, 'endurance', '多个用分号分隔；留空=无必考组（按项目得分求和）'],
      [STRUCTURE_KEYS.optional, '', '多个用分号分隔，如 lottery;special'],
      [STRUCTURE_KEYS.optionalCount, 0, '考生在选考组里共选几类（每组取最好一项）'],
      [STRUCTURE_KEYS.scheme, '', '一句话描述计分结构（显示在状态条）'],
      [STRUCTURE_KEYS.title, '', '如：2026年××市体育中考（本机自定义）'],
    ],
    note: INSTRUCTIONS.map((line) => [line]),
  }
}
