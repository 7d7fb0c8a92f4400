/*
 * Parses a pasted list against the given athletes. Each line that isn't blank ends as either a
 * score or a problem text, and both keep the order of the lines.
 */
import { isBlank } from '../../../../../kit/plain-data.ts'
import { parseScoreInput } from '../../../../catalogue/scores.ts'
import type { InputType } from '../../../../catalogue/sub-events.ts'
import type { Athlete } from '../../../../store/state.ts'

interface PastedScore {
  athleteId: string
  name: string
  score: number
}

/** Reads lines of a name and a score; each line that cannot be taken is a problem, in words for the coach. */
export function readPastedList(
  text: string,
  athletes: readonly Pick<Athlete, 'id' | 'name'>[],
  inputType: InputType,
): { scores: PastedScore[]; problems: string[] } {
  const met = new Set<string>()

  function readLine(line: string): PastedScore | string {
    const tokens = line.split(/[\s,，]+/).filter(Boolean)
    if (tokens.length < 2) return line
    // The last token is the score and the rest is the name, so "张 三，13.5" gives 张三 and 13.5.
    const name = tokens.slice(0, -1).join('')
    const [athlete, namesake] = athletes.filter((one) => one.name === name)
    if (namesake) return `${name}（同名，请逐行录入）`
    if (!athlete) return `${name}（当前名单查无此人）`
    if (met.has(athlete.id)) return `${name}（重复行）`
    // Marked before the score is read, so a second line for the same athlete is a duplicate even
    // if the first score was invalid.
    met.add(athlete.id)
    const score = parseScoreInput(tokens.at(-1), inputType)
    return score === null ? `${name}（成绩无效）` : { athleteId: athlete.id, name, score }
  }

  const lines = text.split(/[\r\n]+/).flatMap((line) => (isBlank(line) ? [] : readLine(line.trim())))
  return {
    scores: lines.filter((line) => typeof line !== 'string'),
    problems: lines.filter((line) => typeof line === 'string'),
  }
}
