/** The typed texts, by athlete id. */
export type Inputs = ReadonlyMap<string, string>

export interface EntryTeam {
  roster: readonly { id: string; name: string }[]
  subEvents: readonly { key: string }[]
}

const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i

/** The scores in the roster's order, without the empty rows; or the first thing that stands in their way. */
export function readInputs(
  { roster, subEvents }: EntryTeam,
  subEvent: string,
  inputs: Inputs,
): { scores: { athleteId: string; score: number }[] } | { error: string } {
  if (!subEvents.some(({ key }) => key === subEvent)) return { error: '请先选择要录入的项目' }
  const filled = roster
    .map(({ id, name }) => ({ id, name, text: inputs.get(id)?.trim() ?? '' }))
    .filter(({ text }) => text)
  if (filled.length === 0) return { error: '还没有填写任何成绩' }
  const wrong = filled.find(({ text }) => !DECIMAL.test(text) || !Number.isFinite(Number(text)))
  if (wrong) return { error: `${wrong.name} 的成绩不是有效数字` }
  return { scores: filled.map(({ id, text }) => ({ athleteId: id, score: Number(text) })) }
}
