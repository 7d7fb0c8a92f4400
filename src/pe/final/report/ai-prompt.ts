import { trimmed } from '../../../kit/plain-data.ts'
import type { FinalAnalysis } from '../scoring/analysis.ts'

/** What an AI service is asked for a written analysis. It holds summaries only, never a student. */
export function aiPrompt(result: FinalAnalysis, context?: unknown): string {
  const { scheme, summary, classStats, itemStats, items } = result
  return [
    '你是一名熟悉中小学体育课程评价的教研员。请根据下面的匿名汇总数据，写一份可供体育教师直接使用的期末成绩分析。',
    '要求：1. 先陈述数据口径；2. 识别总体特征、班级差异和项目短板；3. 不把相关性写成因果；4. 不编造学生特征或课堂原因；5. 将推测性原因标为“待教师核实”；6. 给出 3 至 5 条可执行干预，每条包含对象、动作、频次和复测方式；7. 用中文分段，不输出 Markdown 表格。',
    `教师补充背景：${trimmed(context) || '未填写班级背景'}`,
    `汇总数据：${JSON.stringify({ scheme, summary, classStats, itemStats, standards: items })}`,
  ].join('\n')
}
