const FAILED = '标准导入失败：'

const TEXTS = new Map([
  ['cancel-import', '已取消：当前批次未改动。'],
  ['no-items', `${FAILED}没有读到项目行——请使用本页模板或旧三列模板。`],
  ['invalid-table', `${FAILED}对照表里有得分超过满分。`],
  ['weight-total', `${FAILED}权重合计必须为 100%。`],
  ['invalid-scheme', '计分方式无效，请重新选择。'],
  ['invalid-max-total', '总评满分须为正数。'],
  ['invalid-bands', '等级线须在总评满分内，且逐档更严格；同分值可用“超过”与“达到”区分。'],
])

/** What the teacher reads for a code word. The two codes about one item may have its name behind them. */
export function standardErrorText(code: unknown): string {
  const word = String(code ?? '')
  const [, fault, name] = /^(invalid-item|duplicate-item)：?(.*)$/s.exec(word) ?? []
  if (fault === 'invalid-item') {
    const whose = name ? `项目「${name}」的` : '有项目的'
    return `${FAILED}${whose}名称/满分/权重无效——名称要有，满分和权重须为大于 0 的数字。`
  }
  if (fault === 'duplicate-item') {
    return `${FAILED}${name ? `项目名「${name}」重复` : '有项目名重复'}，同名项目请合并或改名。`
  }
  return TEXTS.get(word) ?? `${FAILED}请检查模板列和数值。`
}
