/** What is still needed before a region's standard can be built. The texts never stand for values. */
export interface RequiredMaterials {
  region_name: string
  /** Who issues the documents. */
  department: string
  documents: readonly string[]
  /** What has to be taken from them. */
  fields: readonly string[]
}

const CHENGDU: RequiredMaterials = {
  region_name: '成都市',
  department: '成都市教育局（发布当年考试实施方案）；考试细则以成都市招生考试部门当年的通知为准',
  documents: [
    '当年体育与健康考试实施方案的正式文件（考试项目和分值结构）',
    '实施方案所附的评分标准（各项目每个分档的原始成绩）',
    '项目规则与考试办法（测试方法、器材、计分方向、单位）',
    '统一考试以外部分的计分办法（过程性评价、平时或体育课成绩是否计入、占多少分、由谁评定）',
    '免考、选项、缓考及伤病残考生的规定（例外分如何折算）',
  ],
  fields: [
    '考试总分及其构成（必考与选考结构、每类限选数量、是否取最好一次成绩）',
    '各项目的满分、单位（秒、分.秒、米、厘米、次、分）和计分方向',
    '各项目每个分档的原始成绩，男女分列、完整无缺，含最低档和例外分',
    '当年选考或抽考项目的范围及其折算办法',
    '过程性评价或平时成绩的分值、构成和录入方式',
    '总分的合成方式（逐项折算后相加，或相加后取整），以及保留位数和舍入方向',
    '文号、发布日期和适用届别（用于记录标准的版本和来源）',
  ],
}

const PENDING_MATERIALS = new Map([['510100', CHENGDU]])

export function requiredMaterials(regionCode: string | number): RequiredMaterials | null {
  return PENDING_MATERIALS.get(String(regionCode)) ?? null
}
