import { isBlank } from '../../../../../kit/plain-data.ts'
import { parseScoreInput } from '../../../../catalogue/scores.ts'
import type { InputType } from '../../../../catalogue/sub-events.ts'
import type { Athlete } from '../../../../store/state.ts'
import { tsForDate } from '../../record-date.ts'
import type { Entry } from '../session.ts'

interface PastedScore {
  athleteId: string
  name: string
  score: number
}

const MOST_NAMED = 3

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
    const name = tokens.slice(0, -1).join('')
    const [athlete, namesake] = athletes.filter((one) => one.name === name)
    if (namesake) return `${name}（同名，请逐行录入）`
    if (!athlete) return `${name}（当前名单查无此人）`
    if (met.has(athlete.id)) return `${name}（重复行）`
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

/** Sends the pasted list, when all of it can be read and the coach confirms it. */
export function importPastedList({ services, place, draft, roster, saving }: Entry): Promise<void> {
  const { item } = place
  return saving.run(async (live) => {
    const text = draft.pasteText.peek()
    if (isBlank(text)) throw new Error('请先粘贴名单')
    const date = tsForDate(place.date)
    const { scores, problems } = readPastedList(text, roster.visible.peek(), item.inputType)
    if (problems.length > 0) throw new Error(`${problems.slice(0, MOST_NAMED).join('、')}；请修正后再录入`)
    if (scores.length === 0) throw new Error('未识别到有效行')

    const preview = scores.slice(0, MOST_NAMED).map(({ name, score }) => `${name} ${score}`)
    const confirmed = await services.overlays.confirm({
      title: '粘贴确认',
      content: `将录入 ${scores.length} 条 ${item.label} 成绩：${preview.join('、')}${scores.length > MOST_NAMED ? '…' : ''}`,
      confirmText: '确认录入',
    })
    if (!confirmed || !live()) return
    const rows = scores.map(({ athleteId, score }) => ({ athleteId, score, date, event: item.key }))
    await saving.sendScores(rows, live)
  })
}
