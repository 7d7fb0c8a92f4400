/*
 * Sets a score between two team names, with a stand-by name where one is missing or empty.
 */
import './score-line.css'

interface ScoreLineProps {
  nameA: string | undefined
  nameB: string | undefined
  score: readonly [a: number, b: number]
}

export const ScoreLine = ({ nameA, nameB, score }: ScoreLineProps) => (
  <span class="games-score">
    <b>{nameA || 'A队'}</b>
    <span class="m-num">{score.join(' : ')}</span>
    <b>{nameB || 'B队'}</b>
  </span>
)
