import { type Block, cellText, type KeyNumber, rateText, type Story } from '../findings.ts'

/** The body of a saved report: first what limits the numbers, then the numbers as the screen has them. */
export function reportText({ keyNumbers, sections }: Story, notes: readonly string[]): string {
  const paragraphs = [
    notes,
    keyNumbers.map((number) => `${labelOf(number)}：${number.value}`),
    ...sections.map(({ title, note, blocks }) => {
      const lines = blocks.flatMap(linesOf)
      return lines.length > 0 ? [`【${title}】`, ...(note ? [note] : []), ...lines] : []
    }),
  ]
  return paragraphs
    .filter((lines) => lines.length > 0)
    .map((lines) => lines.join('\n'))
    .join('\n\n')
}

/** A key number's name with its denominator, for where it stands alone. */
export const labelOf = ({ label, basis }: KeyNumber): string => (basis ? `${label}（${basis}）` : label)

function linesOf(block: Block): string[] {
  switch (block.kind) {
    case 'text':
      return [block.text]
    case 'rates':
      return block.rates.map(({ label, num, den }) => `${label}：${rateText(num, den)}`)
    case 'chart':
      return block.bars.map(({ label, text }) => `${label}：${text}`)
    case 'entries':
      return block.entries.map(({ title, text }) => (text ? `${title}：${text}` : title))
    case 'table':
      return block.rows.map((row) => {
        const [first, ...cells] = row.map(cellText)
        return `${first}：${cells.map((cell, at) => `${block.columns[at + 1]} ${cell}`).join('，')}`
      })
    case 'fold':
      return []
  }
}
