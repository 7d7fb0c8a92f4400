/** What stands beside the results of a score sheet and is no item of its own, as name keys. */
export const REMARK_HEADERS: readonly string[] = [
  '备注',
  '序号',
  '排名',
  '名次',
  '总评',
  '平均分',
  '评语',
  '签名',
  '日期',
  '考试日期',
  '班级排名',
  '年级排名',
]
