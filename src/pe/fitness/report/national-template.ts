/*
 * Makes an empty sheet to fill in for one school stage, and holds the stage names and the timing
 * tip that the roster shares. The header decides the columns, and the tips quote its length, so
 * the two agree.
 */
import { nationalHeader } from '../sheets/national-columns.ts'

export interface NationalTemplate {
  seg: string
  segName: string
  header: string[]
  /** Rows of one text each, for a sheet of their own. */
  tips: string[][]
  fileName: string
}

export const STAGE_NAMES: ReadonlyMap<string, string> = new Map([
  ['primary', '小学'],
  ['jh', '初中'],
  ['sh', '高中'],
  ['uni', '大学'],
  ['mix', '混合学段'],
])

export const TIMES_TIP = `计时项目三种写法都认：1'39"（分秒符号）= 1分39秒 · 1.39（分.秒数字）= 1分39秒 · 99（纯秒数）= 99 秒`

/**
 * `mix` has a stage name but no entry here, which is why `buildNationalTemplate` returns null for
 * it.
 */
const GRADE_CODE_TIPS: ReadonlyMap<string, string> = new Map([
  ['primary', '小一~小六=11~16'],
  ['jh', '初一~初三=17~19'],
  ['sh', '以本校在国家平台的往年编号为准（本机导入按31~33识别）'],
  ['uni', '大一~大四=41~44；本系统按大一大二/大三大四两档判分，本机导出默认 41（大一大二）/43（大三大四）'],
])

/** An empty sheet in the national layout for one school stage; null for anything else. */
export function buildNationalTemplate(seg: string): NationalTemplate | null {
  const segName = STAGE_NAMES.get(seg)
  const gradeCodes = GRADE_CODE_TIPS.get(seg)
  if (!segName || !gradeCodes) return null
  const header = nationalHeader(seg)
  const tips = [
    `《国家版式本机填写模板》填写说明（${segName}）——本表共 ${header.length} 列；实际报送前请核对当期官方模板`,
    '',
    '1. 只填原始成绩（裁判读数），得分/等级不用填；每行一名学生；本机导入后自动判分并推导总评',
    '2. 「性别」填 1=男、2=女；初中及以上男生填「引体向上+1000米跑」，女生填「一分钟仰卧起坐+800米跑」，另一侧留空',
    `3. 「年级编号」对照：${gradeCodes}；「民族代码」汉族填 1`,
    '4. 「出生日期」建议从学籍系统导出后整列粘贴（Excel 日期或序列号都可识别）；拿不到可先留空（不影响本机判分）',
    `5. ${TIMES_TIP}`,
    '6. 免测/缺测学生留空该格即可（按「待补测」处理，绝不算不及格）',
  ]
  // Each tip is wrapped as a row of one cell, and the empty text becomes a blank row after the
  // title.
  return {
    seg,
    segName,
    header,
    tips: tips.map((tip) => [tip]),
    fileName: `体质健康国家上报模板_${segName}.xlsx`,
  }
}
